/*
 * Offers speech recognition over HTTP: its status, the transcription of a recording, the key for
 * the cloud and the local installation. All handlers share the one `Speech` object made when the
 * routes are built.
 */
import { SpeechBackendId, SpeechCloudKeyInput } from '@orvenix/model/speech'
import { Hono } from 'hono'
import * as z from 'zod'
import type { Core } from '../core.ts'
import { AUDIO_LIMIT, checked, type Env, formParts, jsonBody } from '../base/request.ts'
import { Speech } from '../engines/speech.ts'

/**
 * A `file` that arrives as a text field fails the check, so `transcribe` gets a real file.
 */
const Recording = z.object({
  file: z.instanceof(File),
  language: z.string().optional(),
  provider: SpeechBackendId.optional(),
})

export function speechRoutes(core: Pick<Core, 'home' | 'settings'>) {
  const speech = new Speech(core)
  return new Hono<Env>()
    .get('/v1/speech/status', (c) => c.json(speech.status()))
    .post('/v1/speech/transcribe', async (c) => {
      const { file, language, provider } = checked(await formParts(c, AUDIO_LIMIT), Recording)
      return c.json(await speech.transcribe(file, language, provider))
    })
    .put('/v1/speech/cloud', async (c) => {
      speech.setCloud(await jsonBody(c, SpeechCloudKeyInput))
      return c.body(null, 204)
    })
    .delete('/v1/speech/cloud', (c) => {
      // Removing goes through the same method as setting, with `null` in place of the key.
      speech.setCloud(null)
      return c.body(null, 204)
    })
    .post('/v1/speech/local/install', async (c) => {
      // The answer waits until the installation has finished or failed.
      await speech.install()
      return c.body(null, 204)
    })
}

import { createHash } from 'node:crypto'
import { mkdir, readdir, stat, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { delimiter, join } from 'node:path'
import { expect, vi } from 'vitest'
import { test, type TestApp } from '../../../../tests/served-routes.ts'
import { startTranscription } from '../../../../tests/neighbours/transcription.ts'

function speak({ ask }: TestApp, fields: Record<string, string> = {}) {
  const body = new FormData()
  body.set('file', new File(['sound'], 'speech.webm', { type: 'audio/webm' }))
  for (const [name, value] of Object.entries(fields)) body.set(name, value)
  return ask('/v1/speech/transcribe', { method: 'POST', body })
}

test("speech goes to the service of the user's key, which no answer tells", async ({ app, onTestFinished }) => {
  const service = await startTranscription('secret-key', ' Move U1. ')
  onTestFinished(service.stop)
  expect((await speak(app)).status).toBe(409)

  const save = (apiKey: string, baseUrl = service.url) =>
    app.ask('/v1/speech/cloud', { method: 'PUT', json: { apiKey, baseUrl } })
  expect((await save('key', 'file:///etc')).status).toBe(400)
  for (const answer of [await save('secret\nkey'), await save('key', 'https://ada:secret@speech.example')]) {
    expect([answer.status, await answer.text()]).toEqual([400, expect.not.stringContaining('secret')])
  }
  await save('wrong')
  const refused = await speak(app)
  expect([refused.status, await refused.json()]).toMatchObject([
    502,
    { error: { message: expect.stringMatching(/answered 401: Incorrect API key$/) as string } },
  ])

  await save('secret-key', `${service.url}/`)
  const status = await app.read('/v1/speech/status')
  expect(status).toMatchObject({ active: 'cloud', cloudConfigured: true, cloudBaseUrl: `${service.url}/` })
  expect(JSON.stringify(status)).not.toContain('secret')
  if (process.platform !== 'win32') expect((await stat(join(app.core.home, 'speech.json'))).mode & 0o777).toBe(0o600)
  expect(await (await speak(app, { language: 'de-AT' })).json()).toEqual({
    text: 'Move U1.',
    language: 'de-AT',
    backend: 'cloud',
  })
  const { path, form } = service.asked.at(-1) ?? {}
  expect([path, form?.get('language')]).toEqual(['/v1/audio/transcriptions', 'de'])
  expect(form?.get('file')).toMatchObject({ name: 'speech.webm' })

  await app.ask('/v1/speech/cloud', { method: 'DELETE' })
  expect(await app.read('/v1/speech/status')).toMatchObject({ active: null, cloudConfigured: false })
})

// Its programs are scripts of a shell that Windows lacks.
test.skipIf(process.platform === 'win32')(
  'the local program hears a converted recording, of which nothing is kept',
  async ({ app, onTestFinished }) => {
    const model = 'a model'
    const sha256 = createHash('sha256').update(model).digest('hex')
    let damaged = true
    const patience = new AbortController()
    const downloads = createServer(({ url, headers: { host } }, response) => {
      if (url !== '/model') response.end(JSON.stringify({ url: `http://${host}/model`, sha256 }))
      else if (damaged) response.end('half')
      else {
        // A slow one takes longer than anybody waits for an answer.
        response.write(model.slice(0, 2), () => {
          patience.abort()
          setImmediate(() => response.end(model.slice(2)))
        })
      }
    })
    await once(downloads.listen(0, '127.0.0.1'), 'listening')
    onTestFinished(() => void downloads.close())
    vi.stubEnv('ORVENIX_SPEECH_MODEL_URL', `http://127.0.0.1:${(downloads.address() as AddressInfo).port}/`)
    const script = (name: string, text: string) =>
      writeFile(join(app.core.projectsFolder, name), `#!/bin/sh\n${text}\n`, { mode: 0o755 })
    vi.stubEnv('PATH', app.core.projectsFolder + delimiter + process.env['PATH'])
    const temporary = join(app.core.projectsFolder, 'temporary')
    await mkdir(temporary)
    vi.stubEnv('TMPDIR', temporary)

    const local = async () => (await app.read('/v1/speech/status')).backends[2]
    expect(await local()).toEqual({
      id: 'local',
      ready: false,
      message: expect.stringContaining('whisper-cli') as string,
    })
    await script('ffmpeg', 'cp "$4" "$9"')
    await script('whisper-cli', 'echo " $(cat "$2") $(cat "$4")"; echo " in $6."')
    const install = () => app.ask('/v1/speech/local/install', { method: 'POST' })
    expect((await install()).status).toBe(502)
    expect(await local()).toMatchObject({ ready: false, message: expect.stringContaining('not installed') as string })
    damaged = false
    const limit = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(patience.signal)
    expect((await install()).status).toBe(204)
    limit.mockRestore()

    expect(await app.read('/v1/speech/status')).toMatchObject({ active: 'local', localInstalled: true })
    const answer = await speak(app, { provider: 'local', language: 'en' })
    expect(await answer.json()).toMatchObject({ text: 'a model sound in en.', backend: 'local' })
    expect(await readdir(temporary)).toEqual([])
  },
)

/*
 * Holds Alt and Space to dictate and checks that the transcript lands behind the text already
 * typed. A transcription service started by the test answers with a fixed sentence, and the core
 * service is told its address over HTTP. The keys are let go only after the page's recorder has
 * delivered some sound.
 */
import type { Page } from 'playwright'
import { expect } from 'vitest'
import { startTranscription } from '../neighbours/transcription.ts'
import { test } from './window.ts'

test('what is said while the shortcut is held becomes a message', async ({ window: page }) => {
  const service = await startTranscription('key', 'Move U1 to the left.')
  try {
    await page.getByRole('banner').waitFor()
    await page.evaluate(async (baseUrl) => {
      const core = await window.orvenix?.coreInfo()
      await fetch(`${core?.url}/v1/speech/cloud`, {
        method: 'PUT',
        headers: { authorization: `Bearer ${core?.token}`, 'content-type': 'application/json' },
        body: JSON.stringify({ apiKey: 'key', baseUrl }),
      })
    }, service.url)
    // The wait is set up before the reload, as the response could otherwise pass before anyone
    // listens.
    const knowsService = page.waitForResponse((response) => response.url().endsWith('/v1/speech/status'))
    await page.reload()
    await knowsService

    const message = page.getByRole('textbox', { name: 'Message' })
    await message.fill('Please:')
    // Comes after the reload, which would throw the replaced class away, and before the keys that
    // start a recording.
    const microphone = await watchMicrophone(page)
    await page.keyboard.down('Alt')
    await page.keyboard.down('Space')
    await page.getByText('Listening…').waitFor()
    await microphone.evaluate(({ firstSound }) => firstSound)
    await page.keyboard.up('Space')
    await page.keyboard.up('Alt')
    await page.getByText('Edit the transcript, then send.').waitFor()
    expect(await message.inputValue()).toBe('Please: Move U1 to the left.')
    expect(service.asked).toHaveLength(1)
  } finally {
    service.stop()
  }
})

/** Tells when something has been recorded: a busy computer takes its time to open the microphone. */
const watchMicrophone = (page: Page) =>
  page.evaluateHandle(() => {
    const firstSound = new Promise<void>((resolve) => {
      window.MediaRecorder = class extends MediaRecorder {
        constructor(stream: MediaStream, options?: MediaRecorderOptions) {
          super(stream, options)
          this.addEventListener('dataavailable', ({ data }) => data.size > 0 && resolve())
        }
      }
    })
    // Wrapped in an object because evaluateHandle waits for a promise that is returned directly,
    // and the keys would then never be pressed.
    return { firstSound }
  })

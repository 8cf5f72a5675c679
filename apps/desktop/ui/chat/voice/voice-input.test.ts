/*
 * Drives createVoiceInput without a microphone or a service. Each start adds a fake take to a
 * list, whose handlers the test calls as the capture would, and whose recording stays pending
 * until the test calls end. Text arrives only after several promise steps, so the tests poll for
 * it, or let a timer pass where nothing may arrive.
 */
import type { VoiceProvider } from '@orvenix/model/settings'
import type { SpeechStatus } from '@orvenix/model/speech'
import { expect, test, vi } from 'vitest'
import type { CoreClient } from '../../../data/connection/client.ts'
import type { createVoiceCapture, Recording } from './voice-capture.ts'
import { createVoiceInput } from './voice-input.ts'

interface Take {
  /** Whether the page's own recognition listens along. */
  recognises?: boolean
  /**
   * The callbacks that voice input handed to the capture. They stay callable after a cancel, which
   * is how late events are played.
   */
  handlers: Parameters<typeof createVoiceCapture>[0]
  cancelled: boolean
  /**
   * Settles the promise that stop returns. Fields left out stand for a webm recording with some
   * bytes in it and no text from the page.
   */
  end: (recording: Partial<Recording>) => void
}

/** Dictation with a cloud service that hears "Move U1.", and with takes that the test speaks into. */
function dictation(provider: VoiceProvider = 'cloud') {
  const takes: Take[] = []
  const said: string[] = []
  // The spaces around the text show that it is trimmed before it is delivered.
  const transcribe = vi.fn<CoreClient['transcribeSpeech']>(async () => ({ text: ' Move U1. ', backend: 'cloud' }))
  const input = createVoiceInput(
    {
      transcribeSpeech: transcribe,
      voice: { provider, language: 'de', pushToTalkMode: 'hold', pushToTalkShortcut: 'Alt+Space' },
      status: {
        active: 'cloud',
        backends: [
          { id: 'cloud', ready: true },
          { id: 'local', ready: true },
        ],
      } as SpeechStatus,
      onTranscript: (text) => said.push(text),
      native: { service: undefined, available: false, message: '' },
    },
    (handlers) => {
      // The empty end only satisfies the type: the promise runs its function at once, so the real
      // one is in place before the take is listed.
      const take: Take = { handlers, cancelled: false, end: () => {} }
      const recording = new Promise<Recording>((resolve) => {
        take.end = (part) => resolve({ blob: new Blob(['sound']), mime: 'audio/webm', onDeviceText: '', ...part })
      })
      takes.push(take)
      return {
        start: async (_language, recognises) => void (take.recognises = recognises),
        stop: () => recording,
        cancel: () => void (take.cancelled = true),
      }
    },
  )
  return { input, takes, said, transcribe, phase: () => input.store.getState().phase }
}

test('the core service transcribes what was said', async () => {
  const { input, takes, said, transcribe } = dictation()
  // The page's own guess differs from the service's text, so the result shows which of them was
  // taken.
  input.start()
  input.stop()
  takes[0]?.end({ onDeviceText: 'Moo you won' })
  await vi.waitFor(() => expect(said).toEqual(['Move U1.']))
  // The name follows from the mime type of the recording: "audio/webm" gives "speech.webm".
  expect(transcribe).toHaveBeenCalledWith(
    expect.objectContaining({ filename: 'speech.webm', language: 'de', provider: 'cloud' }),
  )
  expect(input.store.getState()).toMatchObject({ phase: 'editing', transcript: 'Move U1.' })
})

test('with the automatic choice, what the page has understood goes nowhere else', async () => {
  const { input, takes, said, transcribe } = dictation('auto')
  input.start()
  input.stop()
  takes[0]?.end({ onDeviceText: 'Move U1' })
  await vi.waitFor(() => expect(said).toEqual(['Move U1']))
  expect(transcribe).not.toHaveBeenCalled()
})

test("with the local model, the browser's own recognition doesn't listen", () => {
  const listens = (['cloud', 'local'] as const).map((provider) => {
    const { input, takes } = dictation(provider)
    input.start()
    return takes[0]?.recognises
  })
  expect(listens).toEqual([true, false])
})

test('a cancelled take says nothing more, and disturbs no later one', async () => {
  const { input, takes, said, phase } = dictation()
  input.start()
  input.cancel()
  expect(phase()).toBe('cancelled')
  input.start()
  // These belong to the first take, whose signal the cancel has aborted. Without that check the
  // error would discard the second capture, and the partial text would show in its place.
  takes[0]?.handlers.onError({ type: 'permission_denied', message: 'Late' })
  takes[0]?.handlers.onPartial('Late')
  expect(takes.map((take) => take.cancelled)).toEqual([true, false])
  expect(input.store.getState()).toMatchObject({ phase: 'recording', partial: '' })

  // Here the cancel comes between stop and the end of the recording, so delivery finds its signal
  // aborted before it transcribes anything.
  input.stop()
  input.cancel()
  takes[1]?.end({})
  // Polling for an empty list would succeed at once. A timer runs after the pending promise steps,
  // so a text delivered by mistake would be there by then.
  await new Promise((resolve) => setTimeout(resolve))
  expect([phase(), said]).toEqual(['cancelled', []])
})

test('a microphone that goes away ends the take, with what was said so far', async () => {
  const { input, takes, said } = dictation()
  input.start()
  takes[0]?.handlers.onLost()
  takes[0]?.end({})
  await vi.waitFor(() => expect(said).toEqual(['Move U1.']))
})

test.for<[VoiceProvider, phase: string]>([
  ['on_device', 'idle'],
  ['cloud', 'recording'],
])('while the page itself can’t listen, dictation with "%s" is in the phase "%s"', async ([provider, expected]) => {
  vi.stubGlobal('SpeechRecognition', class {})
  const { input, takes, phase } = dictation(provider)
  input.start()
  takes[0]?.handlers.onDeaf()
  takes[0]?.end({ blob: new Blob() }) // it may be over before there was any sound
  await vi.waitFor(() => expect(phase()).toBe(expected))
  expect(input.store.getState().error ?? '').not.toContain('Nothing was recorded')
  vi.unstubAllGlobals()
})

test('failures are shown in their own words, and so is a take without any sound', async () => {
  const { input, takes, said, transcribe } = dictation()
  const error = () => input.store.getState().error
  // Applies to one call only; the retry gets the usual answer again.
  transcribe.mockRejectedValueOnce(new Error('The key was refused.'))
  input.start()
  input.stop()
  takes[0]?.end({})
  await vi.waitFor(() => expect(error()).toBe('The key was refused.'))
  // Works on the recording kept from the failed delivery. No capture is created for it, so the
  // next start is takes[1].
  input.retry() // nobody has to say it again
  await vi.waitFor(() => expect(said).toEqual(['Move U1.']))
  input.start()
  input.stop()
  // No bytes and no text: there is nothing to transcribe, so the message says how to record
  // instead of blaming a service.
  takes[1]?.end({ blob: new Blob() })
  await vi.waitFor(() => expect(error()).toMatch('Nothing was recorded.'))
})

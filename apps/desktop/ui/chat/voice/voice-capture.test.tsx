/*
 * Runs voice captures against substitute devices and checks what they report and return. The
 * devices passed in replace the page's whole set, so whatever a test leaves out is absent for that
 * take: no level meter, and no recognition unless a class is given. The microphone stream and the
 * recorder are the browser's own, so the tests need an environment that has them.
 */
import { expect, test } from 'vitest'
import type { Recognition as RecognitionLike } from './speech.ts'
import { createVoiceCapture, type MicrophoneError } from './voice-capture.ts'

/**
 * A stream from an audio graph has a real track that can end, but needs neither hardware nor
 * permission.
 */
const microphone = () => new AudioContext().createMediaStreamDestination().stream

/** `told` is what the take has reported. */
function take(devices: Parameters<typeof createVoiceCapture>[1]) {
  // Partial texts and errors share one list, so a single comparison also proves that nothing else
  // was reported between them.
  const told: unknown[] = []
  const tell = (report: unknown) => void told.push(report)
  const capture = createVoiceCapture(
    { onLevel: () => {}, onPartial: tell, onError: tell, onLost: () => {}, onDeaf: () => {} },
    devices,
  )
  return { capture, told }
}

test.each(['stop', 'cancel'] as const)('a microphone that opens after %s is closed at once', async (end) => {
  const stream = microphone()
  const { capture } = take({ openMicrophone: async () => stream })
  // Not awaited, so the take ends while the microphone is still opening. `stop` marks it as over
  // and waits for the opening, `cancel` aborts at once; both make the late stream close instead of
  // being recorded.
  const starting = capture.start('en', true)
  await capture[end]()
  await starting
  expect(stream.getTracks().map((track) => track.readyState)).toEqual(['ended'])
})

test.each<[string, Error | undefined, MicrophoneError['type'], string]>([
  ['refused', new DOMException('', 'NotAllowedError'), 'permission_denied', 'Microphone access was denied.'],
  ['missing', new DOMException('', 'NotFoundError'), 'unavailable', 'Plug one in and try again.'],
  ['in use', new DOMException('Device in use', 'NotReadableError'), 'unavailable', 'Device in use'],
  ['not for this page', undefined, 'unavailable', 'This window cannot open the microphone.'],
])('the microphone is %s', async (_case, error, type, message) => {
  // Without an error there is no `openMicrophone` at all, as on pages without media devices.
  const { capture, told } = take({ openMicrophone: error && (() => Promise.reject(error)) })
  await capture.start('en', true)
  expect(told).toEqual([{ type, message: expect.stringContaining(message) }])
})

test('that there is no microphone is told also after the button was let go', async () => {
  const { capture, told } = take({ openMicrophone: () => Promise.reject(new DOMException('', 'NotFoundError')) })
  void capture.start('en', true)
  // `stop` waits for the opening before it aborts the take, so the rejection is still reported.
  await capture.stop()
  expect(told).toMatchObject([{ type: 'unavailable' }])
})

test('what the page understands is told as it settles', async () => {
  // Replaced when the capture constructs its recognition, so it does nothing before `start`.
  let hear: (resultIndex: number, ...results: [text: string, isFinal: boolean][]) => void = () => {}
  class Recognition {
    continuous = false
    interimResults = false
    lang = ''
    onresult: RecognitionLike['onresult'] = null
    onerror = null
    constructor() {
      // Each result is a list of alternatives that also carries `isFinal`, as in the browser's own
      // events.
      hear = (resultIndex, ...results) =>
        this.onresult?.({
          resultIndex,
          results: results.map(([transcript, isFinal]) => Object.assign([{ transcript }], { isFinal })),
        } as never)
    }
    start() {}
    abort() {}
  }
  const { capture, told } = take({ openMicrophone: async () => microphone(), Recognition })
  await capture.start('en', true)
  hear(0, [' Move', false])
  hear(0, ['Move U1 ', true], [' to', false])
  // Index 1 skips the sentence's first part, which was settled by the event before. Starting from
  // 0 again would add 'Move U1' twice.
  hear(1, ['Move U1 ', true], ['to the left', true])
  expect(told).toEqual(['Move', 'Move U1 to', 'Move U1 to the left'])
  expect(await capture.stop()).toMatchObject({ onDeviceText: 'Move U1 to the left' })
})

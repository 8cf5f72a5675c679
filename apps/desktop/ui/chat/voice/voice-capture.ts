import { messageOf } from '@orvenix/common/message-of'
import { type Recognition, speechRecognitionCtor } from './speech.ts'
import { PERMISSION_DENIED } from './voice-state.ts'

export interface MicrophoneError {
  type: 'permission_denied' | 'unavailable'
  message: string
}

export interface Recording {
  /** Empty when nothing was recorded. */
  blob: Blob
  mime: string
  /** What the page's own recognition has understood. */
  onDeviceText: string
}

/** One take. */
export interface VoiceCapture {
  /** `recognises` lets the page's own recognition listen along. */
  start: (language: string, recognises: boolean) => Promise<void>
  stop: () => Promise<Recording>
  cancel: () => void
}

interface Handlers {
  /** From 0 to 1. */
  onLevel: (level: number) => void
  onPartial: (text: string) => void
  onError: (error: MicrophoneError) => void
  /** The microphone has gone in the middle of the take: unplugged, or no longer allowed. */
  onLost: () => void
  /** The page's own recognition can't listen, such as without the service that it needs. */
  onDeaf: () => void
}

interface Devices {
  openMicrophone?: (constraints: MediaStreamConstraints) => Promise<MediaStream>
  AudioContext?: typeof AudioContext
  Recognition?: new () => Recognition
}

const pageDevices = (): Devices => ({
  // Pages that another computer serves without encryption have no media devices.
  openMicrophone: (navigator.mediaDevices as MediaDevices | undefined)?.getUserMedia.bind(navigator.mediaDevices),
  AudioContext: globalThis.AudioContext,
  Recognition: speechRecognitionCtor(),
})

const SLICE_MS = 200

/** Records from the microphone and tells how loud it is. */
export function createVoiceCapture(handlers: Handlers, devices: Devices = pageDevices()): VoiceCapture {
  const ending = new AbortController()
  const { signal } = ending
  let recorder: MediaRecorder | null = null
  let recorded: Promise<unknown> | null = null
  let chunks: Blob[] = []
  let understood = ''
  let opening: Promise<void> | undefined
  let isOver = false

  /** Ends it with the take. */
  const untilEnd = (end: () => void) => signal.addEventListener('abort', end, { once: true })

  function record(stream: MediaStream): void {
    const made = createRecorder(stream)
    recorder = made
    recorded = new Promise((resolve) => made.addEventListener('stop', resolve, { once: true }))
    made.addEventListener('dataavailable', ({ data }) => {
      if (data.size > 0) chunks.push(data)
    })
    made.start(SLICE_MS)
    untilEnd(() => stopRecorder(made))
  }

  function meter(stream: MediaStream): void {
    if (!devices.AudioContext) return
    const context = new devices.AudioContext()
    const analyser = context.createAnalyser()
    analyser.fftSize = 256
    context.createMediaStreamSource(stream).connect(analyser)
    const samples = new Uint8Array(analyser.fftSize)
    let frame = 0
    const read = () => {
      analyser.getByteTimeDomainData(samples)
      handlers.onLevel(samples.reduce((peak, sample) => Math.max(peak, Math.abs(sample - 128) / 128), 0))
      frame = requestAnimationFrame(read)
    }
    frame = requestAnimationFrame(read)
    untilEnd(() => {
      cancelAnimationFrame(frame)
      void context.close()
    })
  }

  function recognise(language: string): void {
    if (!devices.Recognition) return
    try {
      const recognition = new devices.Recognition()
      recognition.continuous = true
      recognition.interimResults = true
      recognition.lang = language || 'en'
      recognition.onresult = (event) => {
        const { final, live } = transcriptsFromEvent(event)
        understood = joinTexts(understood, final)
        handlers.onPartial(joinTexts(understood, live))
      }
      recognition.onerror = ({ error }) => {
        if (error !== 'no-speech' && error !== 'aborted') handlers.onDeaf()
      }
      recognition.start()
      untilEnd(() => {
        recognition.onresult = null
        recognition.onerror = null
        recognition.abort()
      })
    } catch {
      // The recording is transcribed without it.
    }
  }

  async function open(language: string, recognises: boolean): Promise<void> {
    if (!devices.openMicrophone) {
      handlers.onError({ type: 'unavailable', message: 'This window cannot open the microphone.' })
      return
    }
    try {
      const stream = await devices.openMicrophone({ audio: true })
      const close = () => {
        for (const track of stream.getTracks()) track.stop()
      }
      // The user may have let go of the key while the browser was still asking for the microphone.
      if (signal.aborted || isOver) return close()
      untilEnd(close)
      for (const track of stream.getTracks()) track.addEventListener('ended', handlers.onLost, { signal })
      record(stream)
      meter(stream)
      if (recognises) recognise(language)
    } catch (error) {
      if (!signal.aborted) handlers.onError(classifyMediaError(error))
    }
  }

  return {
    start: (language, recognises) => (opening = open(language, recognises)),

    async stop() {
      isOver = true
      if (!recorder) await opening // the browser may still say that there is no microphone
      const onDeviceText = understood
      const mime = recorder?.mimeType || 'audio/webm'
      if (recorder) stopRecorder(recorder)
      await recorded // its last piece comes after the stop
      const blob = new Blob(chunks, { type: mime })
      chunks = []
      ending.abort()
      return { blob, mime, onDeviceText }
    },

    cancel() {
      chunks = []
      ending.abort()
    },
  }
}

const RECORDING_TYPES = ['audio/webm;codecs=opus', 'audio/webm', 'audio/mp4']

function createRecorder(stream: MediaStream): MediaRecorder {
  const mimeType = RECORDING_TYPES.find((type) => MediaRecorder.isTypeSupported(type))
  try {
    return new MediaRecorder(stream, { mimeType })
  } catch {
    return new MediaRecorder(stream) // in a type of the platform's own
  }
}

function stopRecorder(recorder: MediaRecorder): void {
  if (recorder.state !== 'inactive') recorder.stop()
}

/** The texts that are new or have changed, as far as they are settled and as they stand now. */
export function transcriptsFromEvent({
  resultIndex,
  results,
}: Pick<SpeechRecognitionEvent, 'resultIndex' | 'results'>): { final: string; live: string } {
  const changed = Array.from(results).slice(resultIndex)
  const textsOf = (isFinal: boolean) =>
    joinTexts(...changed.filter((result) => result.isFinal === isFinal).map((result) => result[0]?.transcript.trim()))
  return { final: textsOf(true), live: textsOf(false) }
}

export function classifyMediaError(error: unknown): MicrophoneError {
  const name = error instanceof Error ? error.name : ''
  const message = messageOf(error)
  if (['NotAllowedError', 'PermissionDeniedError'].includes(name) || /denied|permission/i.test(message)) {
    return { type: 'permission_denied', message: PERMISSION_DENIED }
  }
  if (name === 'NotFoundError' || /no.*microphone|not found/is.test(message)) {
    return { type: 'unavailable', message: 'No microphone was found. Plug one in and try again.' }
  }
  return { type: 'unavailable', message: message.trim() || 'The microphone is not available.' }
}

const joinTexts = (...texts: (string | undefined)[]): string => texts.filter(Boolean).join(' ')

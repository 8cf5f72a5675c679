import type { Settings } from '@orvenix/model/settings'
import type { SpeechStatus } from '@orvenix/model/speech'
import { useEffect, useEffectEvent, useLayoutEffect, useState } from 'react'
import { createStore, type StoreApi } from 'zustand'
import type { useTranscribeSpeech } from '../../../data/accessors/service.ts'
import { randomId } from '@orvenix/common/random-id'
import { modalDialogs } from '../../kit/focus/focus.ts'
import {
  canStart,
  canUseCore,
  type NativeSpeechState,
  shouldUseOnDevice,
  speechErrorMessage,
  statusUnavailableMessage,
  useNativeSpeech,
} from './speech.ts'
import { nativeSpeechWav } from './speech-wav.ts'
import { createVoiceCapture, type Recording, type VoiceCapture } from './voice-capture.ts'
import { matchVoiceShortcut, parseVoiceShortcut, releasesVoiceShortcut } from './voice-shortcut.ts'
import { DEFAULT_VOICE_STATE, reduceVoice, voiceBusy, type VoiceEvent, type VoiceState } from './voice-state.ts'

interface VoiceInputOptions {
  transcribeSpeech: ReturnType<typeof useTranscribeSpeech>
  /** Missing while the settings load. */
  voice?: Settings['voice'] | undefined
  status?: SpeechStatus | undefined
  /** Otherwise nothing starts, and no keys are watched. */
  enabled?: boolean
  /** Is given what was said in each take. */
  onTranscript: (text: string) => void
}

interface Connections extends VoiceInputOptions {
  native: Pick<NativeSpeechState, 'service' | 'available' | 'message'>
}

export interface VoiceInput {
  store: StoreApi<VoiceState>
  /** What the next steps work with. */
  connect: (connections: Connections) => void
  start: () => void
  /** Ends the take and has it transcribed. */
  stop: () => void
  /** Has the last take transcribed once more. */
  retry: () => void
  cancel: () => void
  reset: () => void
  /** Lets go of microphone and recogniser. */
  discard: () => void
}

const METER_STEPS = 6

/** Owns the microphone: one take at a time, from opening it to the delivered text. */
export function createVoiceInput(first: Connections, createCapture = createVoiceCapture): VoiceInput {
  const store = createStore<VoiceState>(() => DEFAULT_VOICE_STATE)
  const dispatch = (event: VoiceEvent) => store.setState(reduceVoice(store.getState(), event), true)
  let connections = first
  let capture: VoiceCapture | null = null
  let nativeRequest: string | null = null
  /** Aborted once another take has begun or the user has cancelled: nothing of it may show any more. */
  let take = new AbortController()
  /** What was said last, until there is a text of it: nobody is to say it again because a connection was down. */
  let untold: Recording | undefined

  const provider = () => connections.voice?.provider ?? 'auto'
  const language = () => connections.voice?.language || 'en'

  function unavailable(): void {
    const { native, status } = connections
    const mayBeNative = provider() === 'on_device' || provider() === 'auto'
    const message = (mayBeNative && native.message) || statusUnavailableMessage(status, provider())
    dispatch({ type: 'unavailable', message })
  }

  /** The key was only touched. The services may be ready all the same. */
  function nothingRecorded(): void {
    const { status, native, voice } = connections
    if (!canStart(provider(), status, native.available)) return unavailable()
    const how =
      voice?.pushToTalkMode === 'toggle' ? 'Speak while the microphone is on.' : 'Hold the button while you speak.'
    dispatch({ type: 'unavailable', message: `Nothing was recorded. ${how}` })
  }

  function start(): void {
    const { enabled = true, voice, status, native } = connections
    if (!enabled || voiceBusy(store.getState())) return
    if (!canStart(provider(), status, native.available)) return unavailable()
    take.abort()
    take = new AbortController()
    untold = undefined
    const { signal } = take
    dispatch({ type: 'start', mode: voice?.pushToTalkMode ?? 'hold' })
    capture = createCapture({
      // A finer level would only draw the same bars again.
      onLevel: (level) => {
        if (!signal.aborted) dispatch({ type: 'level', value: Math.round(level * METER_STEPS) / METER_STEPS })
      },
      onPartial: (text) => {
        if (!signal.aborted) dispatch({ type: 'partial', text })
      },
      onError: (error) => {
        if (signal.aborted) return
        discard()
        dispatch(error)
      },
      // What was said until then isn't lost.
      onLost: () => {
        if (!signal.aborted) stop()
      },
      // Nobody is to speak on when nothing can make words of it.
      onDeaf: () => {
        const isHeard = connections.native.available || canUseCore(provider(), connections.status)
        if (!signal.aborted && !isHeard) end(unavailable)
      },
    })
    // A browser may let its maker recognise what is said: with the local model, nothing of it leaves this computer.
    void capture.start(language(), provider() !== 'local')
  }

  const stop = () => end(nothingRecorded)

  function end(explainSilence: () => void): void {
    const ended = capture
    if (!ended) return
    capture = null
    dispatch({ type: 'stop' })
    void deliver(ended.stop(), take.signal, explainSilence)
  }

  async function deliver(said: Promise<Recording>, signal: AbortSignal, explainSilence: () => void): Promise<void> {
    try {
      const recording = await said
      // Where there is no microphone, the user knows.
      if (signal.aborted || !voiceBusy(store.getState())) return
      untold = recording
      const text = await transcribe(recording, signal)
      if (signal.aborted) return
      if (text === null) return recording.blob.size > 0 ? unavailable() : explainSilence()
      dispatch({ type: 'transcript', text })
      if (!text.trim()) return
      untold = undefined
      connections.onTranscript(text.trim())
    } catch (error) {
      if (!signal.aborted) dispatch({ type: 'transcribe_failed', message: speechErrorMessage(error) })
    }
  }

  /** From the first source that can; null when there is none. */
  async function transcribe({ blob, mime, onDeviceText }: Recording, signal: AbortSignal): Promise<string | null> {
    const { transcribeSpeech, voice, status, native } = connections
    const heard = onDeviceText.trim()
    if (shouldUseOnDevice(provider(), heard !== '')) return heard
    if (blob.size > 0 && native.service && native.available && ['on_device', 'auto'].includes(provider())) {
      return transcribeNatively(native.service, blob, signal)
    }
    if (blob.size > 0 && canUseCore(provider(), status)) {
      const chosen = provider() === 'auto' ? undefined : provider()
      const input = { audio: blob, filename: filenameFor(mime), language: voice?.language, provider: chosen }
      return (await transcribeSpeech(input)).text
    }
    return heard || null
  }

  async function transcribeNatively(
    service: NonNullable<NativeSpeechState['service']>,
    blob: Blob,
    signal: AbortSignal,
  ): Promise<string> {
    const id = randomId()
    nativeRequest = id
    try {
      const audio = await nativeSpeechWav(blob)
      if (signal.aborted) return ''
      return (await service.transcribe({ id, audio, language: language() })).text
    } finally {
      if (nativeRequest === id) nativeRequest = null
    }
  }

  function discard(): void {
    if (nativeRequest) void connections.native.service?.cancel(nativeRequest).catch(() => {})
    nativeRequest = null
    capture?.cancel()
    capture = null
  }

  return {
    store,
    connect: (next) => {
      connections = next
    },
    start,
    stop,
    retry() {
      if (!untold) return
      dispatch({ type: 'retry' })
      void deliver(Promise.resolve(untold), take.signal, nothingRecorded)
    },
    cancel() {
      take.abort()
      discard()
      dispatch({ type: 'cancel' })
    },
    reset() {
      discard()
      dispatch({ type: 'reset' })
    },
    discard,
  }
}

/** The core service tells the kind of a recording by its name. */
export function filenameFor(mime: string): string {
  if (mime.includes('wav')) return 'speech.wav'
  return mime.includes('mp4') ? 'speech.m4a' : 'speech.webm'
}

export interface VoiceDictation extends Pick<VoiceInput, 'store' | 'start' | 'stop' | 'retry' | 'cancel' | 'reset'> {
  toggle: () => void
  holdStart: () => void
  holdEnd: () => void
}

/**
 * Dictation for the calling screen, by its buttons and by the shortcut of the settings. The state is in a store, since
 * it changes with every sound: only what shows it should follow it.
 */
export function useVoiceInput(options: VoiceInputOptions): VoiceDictation {
  const { voice, enabled = true } = options
  const native = useNativeSpeech(voice?.language || 'en')
  const [input] = useState(() => createVoiceInput({ ...options, native }))
  useLayoutEffect(() => input.connect({ ...options, native }))
  useEffect(() => () => input.discard(), [input])

  const isRecording = () => input.store.getState().phase === 'recording'
  const toggle = () => (isRecording() ? input.stop() : input.start())
  const holdEnd = () => {
    if (isRecording()) input.stop()
  }

  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const shortcut = parseVoiceShortcut(voice?.pushToTalkShortcut)
    const holds = (voice?.pushToTalkMode ?? 'hold') === 'hold'
    const act = (action: () => void) => {
      event.preventDefault()
      action()
    }
    if (event.type === 'keyup') {
      if (holds && isRecording() && releasesVoiceShortcut(event, shortcut)) act(input.stop)
    } else if (event.key === 'Escape' && input.store.getState().phase !== 'idle') {
      act(input.cancel)
    } else if (!event.repeat && matchVoiceShortcut(event, shortcut) && modalDialogs().length === 0) {
      act(holds ? input.start : toggle)
    }
  })
  useEffect(() => {
    if (!enabled) return undefined
    const listener = (event: KeyboardEvent) => onKey(event)
    addEventListener('keydown', listener, true)
    addEventListener('keyup', listener, true)
    return () => {
      removeEventListener('keydown', listener, true)
      removeEventListener('keyup', listener, true)
    }
  }, [enabled])

  const { store, start, stop, retry, cancel, reset } = input
  return { store, start, stop, retry, cancel, reset, toggle, holdStart: start, holdEnd }
}

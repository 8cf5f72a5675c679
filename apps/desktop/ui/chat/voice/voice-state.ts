/*
 * Computes each state of a dictation from the last one and an event, without side effects. The
 * usual path is idle, recording, transcribing, editing and sent; failures lead back to idle with
 * an error, and cancelling has a phase of its own. Events that don't fit the phase mostly return
 * the same object, so late answers to a cancelled take leave no trace.
 */
import type { PushToTalkMode } from '@orvenix/model/settings'

// How one dictation goes. Microphone, recogniser and services only report events; this decides what follows from them.

export const PERMISSION_DENIED =
  'Microphone access was denied. Allow the microphone for Tallvine in system settings, then try again.'
export const UNAVAILABLE =
  'No speech provider is ready. Choose on-device speech, add a cloud key in Settings → Voice, or install the local model.'
export const TRANSCRIBE_FAILED = 'Could not transcribe that. Check the voice provider in Settings and try again.'

export interface VoiceState {
  phase: 'idle' | 'recording' | 'transcribing' | 'editing' | 'sent' | 'cancelled'
  /** Whether the last take was begun by holding or by tapping the key. */
  mode: PushToTalkMode
  /** What has been recognised so far, while recording. */
  partial: string
  /**
   * While transcribing, this is what was recognised along the way; the final text replaces it on
   * entering "editing".
   */
  transcript: string
  /** How loud the microphone is, from 0 to 1. */
  level: number
  /** For the user to read. */
  error: string | null
  /**
   * "aborted" comes without an error text, since the user cancelled on purpose.
   */
  errorKind: 'permission_denied' | 'unavailable' | 'transcribe_failed' | 'aborted' | null
}

export const DEFAULT_VOICE_STATE: VoiceState = {
  phase: 'idle',
  mode: 'hold',
  partial: '',
  transcript: '',
  level: 0,
  error: null,
  errorKind: null,
}

export type VoiceEvent =
  | { type: 'start'; mode?: PushToTalkMode }
  | { type: 'level'; value: number }
  | { type: 'partial' | 'transcript' | 'edit'; text: string }
  | { type: 'permission_denied' | 'unavailable' | 'transcribe_failed'; message?: string }
  | { type: 'stop' | 'retry' | 'send' | 'cancel' | 'reset' }

/** The next state; the same one when the event comes at the wrong time. */
export function reduceVoice(state: VoiceState, event: VoiceEvent): VoiceState {
  // Starting from the defaults drops texts, level and error at once; only the mode outlives a
  // take.
  const initial = { ...DEFAULT_VOICE_STATE, mode: state.mode }
  const isRecording = state.phase === 'recording'
  // Failing ends in "idle", so a new start is possible right away. A blank message gives way to
  // the general one for its kind.
  const failed = (errorKind: 'permission_denied' | 'unavailable' | 'transcribe_failed', message = ''): VoiceState => ({
    ...initial,
    error: message.trim() || ERRORS[errorKind],
    errorKind,
  })

  switch (event.type) {
    case 'reset':
      return initial
    case 'start':
      return voiceBusy(state) ? state : { ...initial, phase: 'recording', mode: event.mode ?? state.mode }
    case 'permission_denied':
    case 'unavailable':
      // Accepted in every phase, unlike a failed transcription, so whoever reports these must hold
      // back those of an earlier take.
      return failed(event.type, event.message)
    case 'level':
      return isRecording ? { ...state, level: clampLevel(event.value) } : state
    case 'partial':
      return isRecording ? { ...state, partial: event.text } : state
    case 'stop':
      if (!isRecording) return state
      // With " Move U1" heard so far, the transcript becomes "Move U1".
      return { ...state, phase: 'transcribing', level: 0, transcript: state.partial.trim() || state.transcript }
    case 'retry':
      // Going to "transcribing" is what lets the coming transcript in.
      return state.errorKind === 'transcribe_failed' ? { ...initial, phase: 'transcribing' } : state
    case 'transcript': {
      if (!voiceBusy(state)) return state // answers a take that the user has cancelled
      const transcript = event.text.trim()
      return transcript ? { ...initial, phase: 'editing', transcript } : failed('transcribe_failed')
    }
    case 'transcribe_failed':
      return voiceBusy(state) ? failed(event.type, event.message) : state
    case 'edit':
      // Not trimmed, or a space at the end would vanish while the user is still typing.
      return state.phase === 'editing' ? { ...state, transcript: event.text } : state
    case 'send':
      if (state.phase !== 'editing' || !state.transcript.trim()) return state
      return { ...state, phase: 'sent', partial: '', level: 0 }
    case 'cancel':
      // With nothing under way there is nothing to cancel, so this only clears an error or a sent
      // text.
      if (!voiceBusy(state) && state.phase !== 'editing') return initial
      return { ...initial, phase: 'cancelled', errorKind: 'aborted' }
  }
}

const ERRORS = {
  permission_denied: PERMISSION_DENIED,
  unavailable: UNAVAILABLE,
  transcribe_failed: TRANSCRIBE_FAILED,
}

export const voiceDraft = ({ phase, partial, transcript }: VoiceState): string =>
  phase === 'recording' ? partial : transcript

export const voiceBusy = ({ phase }: Pick<VoiceState, 'phase'>): boolean =>
  phase === 'recording' || phase === 'transcribing'

/**
 * 3 gives 1 and -0.5 gives 0. NaN and both infinities give 0 too.
 */
export const clampLevel = (value: number): number => (Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : 0)

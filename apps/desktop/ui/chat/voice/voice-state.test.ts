/*
 * Feeds events to the voice reducer and compares the states that come out. No store or timer is
 * involved: a state is built by replaying events from the default one, then checked in part, in
 * full, or for being the very same object.
 */
import { expect, test } from 'vitest'
import {
  DEFAULT_VOICE_STATE,
  PERMISSION_DENIED,
  reduceVoice,
  TRANSCRIBE_FAILED,
  type VoiceEvent,
  type VoiceState,
} from './voice-state.ts'

const after = (...events: VoiceEvent[]): VoiceState => events.reduce(reduceVoice, DEFAULT_VOICE_STATE)

test('a take goes from the microphone to a text to edit', () => {
  // The level of 3 is out of range and is held at 1, and the partial text keeps its leading space
  // until the stop.
  const recording = after(
    { type: 'start', mode: 'toggle' },
    { type: 'level', value: 3 },
    { type: 'partial', text: ' Move U1' },
  )
  expect(recording).toMatchObject({ phase: 'recording', mode: 'toggle', level: 1, partial: ' Move U1' })
  const transcribing = reduceVoice(recording, { type: 'stop' })
  expect(transcribing).toMatchObject({ phase: 'transcribing', level: 0, transcript: 'Move U1' })
  // Compared in full, so a partial text or an error left over from the recording would fail here.
  expect(reduceVoice(transcribing, { type: 'transcript', text: ' Move U1. ' })).toEqual({
    ...DEFAULT_VOICE_STATE,
    phase: 'editing',
    mode: 'toggle',
    transcript: 'Move U1.',
  })
})

test.each<[string, VoiceEvent[], Partial<VoiceState>]>([
  ['silence', [{ type: 'start' }, { type: 'stop' }, { type: 'transcript', text: ' ' }], { error: TRANSCRIBE_FAILED }],
  ['a blank message', [{ type: 'permission_denied', message: ' ' }], { error: PERMISSION_DENIED }],
  ['cancelling', [{ type: 'start' }, { type: 'cancel' }], { phase: 'cancelled', errorKind: 'aborted', error: null }],
  ['cancelling at rest', [{ type: 'unavailable' }, { type: 'cancel' }], { phase: 'idle', error: null }],
  ['a start after an error', [{ type: 'unavailable' }, { type: 'start' }], { phase: 'recording', error: null }],
])('%s', (_case, events, state) => expect(after(...events)).toMatchObject(state))

// Compares identity, not content: a store that is handed the same object has no change to report
// to its listeners.
test.each<[string, VoiceState, VoiceEvent]>([
  ['a second start', after({ type: 'start' }), { type: 'start', mode: 'toggle' }],
  ['a level after the end', after({ type: 'start' }, { type: 'stop' }), { type: 'level', value: 1 }],
  [
    'the text of a cancelled take',
    after({ type: 'start' }, { type: 'cancel' }),
    { type: 'transcript', text: 'Move U1.' },
  ],
  ['the failure of a cancelled take', after({ type: 'start' }, { type: 'cancel' }), { type: 'transcribe_failed' }],
])('%s changes nothing', (_case, state, event) => expect(reduceVoice(state, event)).toBe(state))

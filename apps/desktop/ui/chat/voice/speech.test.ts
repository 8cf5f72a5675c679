/*
 * Checks how dictation picks a speech backend, how its failures are worded and how samples become
 * WAV bytes. Each test passes plain values to functions and compares what they return, so no
 * microphone or core service takes part. The WAV test reads the header back by byte offset, which
 * ties it to the 44-byte layout.
 */
import type { VoiceProvider } from '@orvenix/model/settings'
import type { SpeechBackendId, SpeechStatus } from '@orvenix/model/speech'
import { expect, test } from 'vitest'
import { availableSpeechBackend, canUseCore, speechErrorMessage, statusUnavailableMessage } from './speech.ts'
import { mono, pcmWav } from './speech-wav.ts'

/**
 * The first id becomes the active one, and without ids it is null. `ready('local', 'cloud')` thus
 * has local active, although the automatic choice still prefers cloud.
 */
const ready = (...ids: SpeechBackendId[]) =>
  ({ active: ids[0] ?? null, backends: ids.map((id) => ({ id, ready: true })) }) as SpeechStatus

// The last two columns are the expected backend and whether the core may be asked. They can
// differ: cloud chosen with only local ready gives no backend, yet the core may still be asked.
test.each<[VoiceProvider, SpeechStatus | undefined, boolean, SpeechBackendId | null, boolean]>([
  ['auto', ready('cloud'), true, 'on_device', true],
  ['auto', ready('local', 'cloud'), false, 'cloud', true],
  ['auto', ready(), false, null, false],
  ['cloud', ready('local'), true, null, true],
  ['local', ready('local'), false, 'local', true],
  ['on_device', ready('cloud'), false, null, false],
  ['on_device', undefined, true, 'on_device', false],
])('%s, %o, built in: %s', (provider, status, builtIn, backend, usesCore) => {
  expect(availableSpeechBackend(provider, status, builtIn)).toBe(backend)
  expect(canUseCore(provider, status)).toBe(usesCore)
})

test('what is missing is said in the words of the service that was chosen', () => {
  const status = { backends: [{ id: 'cloud', ready: false, message: 'The key has expired.' }] } as SpeechStatus
  expect(statusUnavailableMessage(status, 'cloud')).toBe('The key has expired.')
  expect(statusUnavailableMessage(status, 'local')).toMatch('model is not installed')
  const fromHost = "Error invoking remote method 'orvenix:speech-transcribe': Error: "
  expect(speechErrorMessage(new Error(`${fromHost}No speech found.`))).toBe('No speech found.')
  expect(speechErrorMessage(new Error(`${fromHost}Siri and Dictation are disabled`))).toMatch('Dictation is turned off')
})

test('two channels become one of 16 bits', () => {
  // The second channel lacks a fourth sample, so that one is (3 + 0) / 2 = 1.5 and gets clamped to
  // 32767. The third is 0.5 × 32767 = 16383.5, rounded to 16384.
  const samples = mono([Float32Array.of(-1, 1, 0.5, 3), Float32Array.of(-1, 1, 0.5)], 4)
  const wav = new DataView(pcmWav(samples, 48_000).buffer)
  expect([0, 1, 2, 3].map((index) => wav.getInt16(44 + 2 * index, true))).toEqual([-32_768, 32_767, 16_384, 32_767])
  const empty = pcmWav(new Float32Array(), 16_000)
  // Finds runs of at least three letters, which in an empty file are just the chunk names.
  expect(new TextDecoder().decode(empty).match(/[a-z]{3,}/gi)).toEqual(['RIFF', 'WAVEfmt', 'data'])
  const header = new DataView(empty.buffer)
  expect([4, 16, 24, 28, 40].map((offset) => header.getUint32(offset, true))).toEqual([36, 16, 16_000, 32_000, 0])
  expect([20, 22, 32, 34].map((offset) => header.getUint16(offset, true))).toEqual([1, 1, 2, 16])
})

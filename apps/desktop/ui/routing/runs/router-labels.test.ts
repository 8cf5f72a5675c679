/*
 * Pins down the texts that users read about routers and runs: state labels, install progress,
 * picker entries and failure messages. Each case starts from one usable router and changes only
 * the fields that matter, so the expected text follows from those fields. The functions are called
 * directly with plain objects; no component is rendered.
 */
import type { RouterSnapshot } from '@orvenix/model/routers'
import { expect, test } from 'vitest'
import { installProgressView, notReadyNote, stateLabel } from './router-labels.ts'
import { optionOfRun, routerPickerOptions } from './router-options.ts'
import { runFailureNotice, runFailureText } from './run-text.ts'

/**
 * Overrides are spread last, so they win over the defaults. Left alone, the result is installed,
 * ready and without a runtime entry, which counts as usable.
 */
const router = (given: Partial<RouterSnapshot> = {}): RouterSnapshot => ({
  id: 'freerouting',
  displayName: 'Freerouting',
  description: 'Routes boards.',
  strengths: ['Many nets'],
  license: '',
  version: '2.0',
  homepage: '',
  install: 'download',
  state: 'installed',
  ready: true,
  installHint: 'Install it in the settings.',
  ...given,
})
/**
 * Makes a router unusable although its own ready flag stays true, which is how "unavailable"
 * differs from "not built".
 */
const offline = { ready: false, reason: 'Java is missing.' }
const MB = 1024 * 1024

// The first case gives no installed version, so the label falls back to the version 2.0. In the
// setup case the phase wins over the byte counts: 5 of 10 MB would otherwise read "installing
// 50%".
test.each<[string, Partial<RouterSnapshot>]>([
  ['installed 2.0', {}],
  ['installed 2.1 (PATH)', { versionInstalled: '2.1', overriddenBy: 'PATH' }],
  ['installed · unavailable', { runtime: offline }],
  ['bundled', { state: 'bundled', versionInstalled: 'bundled' }],
  ['bundled · unavailable', { state: 'bundled', runtime: offline }],
  ['source only · not built', { ready: false }],
  ['incomplete', { ready: false, kind: 'engine' }],
  ['installing 50%', { ready: false, state: 'installing', progress: { received: 5 * MB, total: 10 * MB } }],
  ['setting up', { ready: false, state: 'installing', progress: { received: 5 * MB, total: 10 * MB, phase: 'setup' } }],
  ['installing', { ready: false, state: 'installing' }],
  ['not installed', { ready: false, state: 'not_installed' }],
])('a router is labelled "%s"', (label, given) => expect(stateLabel(router(given))).toBe(label))

// A total of 0 means the size is unknown, so the fraction is null and only the received bytes are
// told: 1536 bytes are 1.5 KB, shown as 2 KB. Verifying counts as fully downloaded, whatever the
// byte counts say.
test.each([
  [{ received: 5 * MB, total: 10 * MB }, 0.5, 'Downloading 5.0 MB / 10.0 MB'],
  [{ received: 1536, total: 0 }, null, 'Downloading 2 KB'],
  [{ received: 0, total: 0, phase: 'verifying' }, 1, 'Verifying checksum…'],
] as const)('the progress of %j', (progress, fraction, text) => {
  // The state must be "installing" here, since any other state gives null instead of a view.
  expect(installProgressView(router({ state: 'installing', progress }))).toEqual({ fraction, text })
})

test('routers can be chosen when they can run; engines never', () => {
  const grid = router({ id: 'qel_router', displayName: 'Grid router', ready: false, state: 'failed' })
  // KRT has no strengths, so its hint falls back to the description. The engine must not appear in
  // the result at all.
  const options = routerPickerOptions([
    router({ runtime: offline }),
    grid,
    router({ id: 'krt', displayName: 'KRT', strengths: [] }),
    router({ id: 'atlc', kind: 'engine' }),
  ])
  // The default is disabled although KRT can run, because only Freerouting and the grid router
  // take part in the automatic choice, and neither is usable here.
  expect(options).toEqual([
    {
      id: 'default',
      label: 'Default (Freerouting → Grid router)',
      disabled: true,
      hint: 'No automatic router is available. Check the PCB backend and router settings.',
    },
    {
      id: 'freerouting',
      label: 'Freerouting',
      disabled: true,
      hint: 'Java is missing.',
      note: 'engine unavailable',
    },
    {
      id: 'qel_router',
      label: 'Grid router',
      disabled: true,
      hint: 'Install it in the settings.',
      note: 'install failed',
    },
    { id: 'krt', label: 'KRT', disabled: false, hint: 'Routes boards.' },
  ])
  expect(optionOfRun(options, 'capacity')?.id).toBe('qel_router')
  expect(notReadyNote(router({ ready: false }))).toBe('not built')
})

// An unknown preferred router is shown by its bare id. In the last case Freerouting is both the
// preferred router and the only fallback, so its name stands on both sides of the arrow.
test.each([
  ['Default (wirewright)', true, 'wirewright', {}],
  ['Default (Freerouting)', false, 'freerouting', {}],
  ['Default (Freerouting not ready → Freerouting)', true, 'freerouting', { runtime: offline }],
] as const)('the automatic choice is "%s"', (label, isOff, preferred, given) => {
  const routers = preferred === 'wirewright' ? [] : [router(given)]
  expect(routerPickerOptions(routers, preferred)[0]).toMatchObject({ label, disabled: isOff })
})

test('a run that has stopped says why', () => {
  expect(runFailureText({ status: 'completed', error: 'x' })).toBeNull()
  expect(runFailureText({ status: 'failed', error: ' No room. ' })).toBe('No room.')
  // An error of nothing but spaces counts as missing, so the status is put into words instead.
  expect(runFailureText({ status: 'timed_out', error: ' ' })).toBe(
    'the run ended as timed out without an error message',
  )
  // A failed run that still left a candidate gets another title than one that left nothing.
  const failed = { status: 'failed', candidate: { available: true } } as const
  expect(runFailureNotice(failed, true).title).toBe('Routing result not applied')
  expect(runFailureNotice({ status: 'failed' }, true)).toEqual({
    title: 'Routing stopped',
    hint: 'This router is currently unavailable.',
  })
})

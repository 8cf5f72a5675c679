/*
 * Checks how stored settings are read: which defaults fill the gaps, which values are refused, and
 * how the backup choice is judged. Parsing an empty object gives the complete record that the
 * later tests build on, so a changed default shows up in the first test and carries through to the
 * others.
 */
import { expect, test } from 'vitest'
import { usageArchiveAllowed, usageArchiveChoice } from './privacy.ts'
import { Settings } from './settings.ts'

const remote = { enabled: false, host: '0.0.0.0', port: 47820 }
const voice = { provider: 'auto', language: 'en', pushToTalkMode: 'hold', pushToTalkShortcut: 'Alt+Space' }

test('an empty object reads as the complete default settings', () => {
  // Strict equality also fails on keys that hold undefined, so optional settings such as
  // `preferredRouter` must be absent here.
  expect(Settings.parse({})).toStrictEqual({
    kicadCliPath: null,
    ngspicePath: null,
    qkPcbBridgeUrl: null,
    router: 'qel_router',
    wirewrightManifestUrl: null,
    krtDir: null,
    autoInstallEngines: true,
    defaultAgent: 'claude',
    defaultRuntimeMode: 'full',
    agents: {},
    keepCoreRunning: false,
    webmcpWriteTools: false,
    errorReporting: true,
    usageArchiveConsent: false,
    usageArchiveChoiceComplete: false,
    theme: 'system',
    remote,
    notifications: { enabled: true },
    cloudOrgId: null,
    voice,
  })
})

// The third column replaces whole top-level fields, so a nested record has to be spelled out with
// its defaults. The unknown agent keeps its entry, but the unknown key `gone` inside it is
// dropped.
test.each<[string, object, object]>([
  ['a partial nested record gains its defaults', { remote: { port: 5000 } }, { remote: { ...remote, port: 5000 } }],
  ['a relay address is trimmed', { remote: { relayUrl: ' wss://r ' } }, { remote: { ...remote, relayUrl: 'wss://r' } }],
  [
    'an agent that this version does not know is kept',
    { agents: { other: { model: 'm', gone: 1 } } },
    {
      agents: {
        other: { binaryPath: null, model: 'm', permissionMode: 'acceptEdits', extraAllowedTools: [], pickerModels: [] },
      },
    },
  ],
  ['clearing the pinned router', { preferredRouter: null }, { preferredRouter: null }],
])('%s', (_case, stored, read) => {
  expect(Settings.parse(stored)).toStrictEqual({ ...Settings.parse({}), ...read })
})

// Ports end at 65535, so 65536 is the first one too high. `relay` may be absent but not null,
// unlike `relayUrl`. "krt" is in the router catalog but can't be pinned, and "capacity" is still
// read only by the outdated `router` field.
test.each([
  { remote: { port: 0 } },
  { remote: { port: 65_536 } },
  { remote: { port: 1.5 } },
  { remote: { relay: null } },
  { voice: { language: 'e' } },
  { voice: { pushToTalkShortcut: '' } },
  { preferredRouter: 'krt' },
  { preferredRouter: 'capacity' },
])('%j is refused', (settings) => expect(Settings.safeParse(settings).success).toBe(false))

test('conversations are backed up by choice, and undecided only where no privacy screen applies', () => {
  // The second argument says whether a privacy screen applies. It matters while the choice is
  // open: true gives false, and false gives true. Once `usageArchiveChoice` has been spread over
  // the settings, the answer follows the choice, even against what the undecided state would give.
  const undecided = Settings.parse({})
  expect(usageArchiveAllowed(undecided, true)).toBe(false)
  expect(usageArchiveAllowed(undecided, false)).toBe(true)
  expect(usageArchiveAllowed({ ...undecided, ...usageArchiveChoice(false) }, false)).toBe(false)
  expect(usageArchiveAllowed({ ...undecided, ...usageArchiveChoice(true) }, true)).toBe(true)
})

import { expect, test, vi } from 'vitest'
import { browserHost, desktopHost, withReleaseNotes } from './adapters.ts'
import { createBridge } from './script/bridge.ts'

const bridgeOn = (platform: string) =>
  createBridge({ platform, pageArgs: [], zoomFactor: () => 1, invoke: async () => null, on: () => () => {} })

test('the system’s own speech recognition is there on macOS only', () => {
  expect(desktopHost(bridgeOn('darwin'))).toHaveProperty('nativeSpeech')
  expect(desktopHost(bridgeOn('linux'))).not.toHaveProperty('nativeSpeech')
})

test('a browser opens web pages and nothing else', () => {
  const open = vi.fn<Window['open']>()
  vi.stubGlobal('window', { open })
  void browserHost.openExternal('https://tallvine.example/a')
  expect(() => browserHost.openExternal('javascript:alert(1)')).toThrow('only http(s) URLs may be opened')
  expect(open.mock.calls).toEqual([['https://tallvine.example/a', '_blank', 'noopener,noreferrer']])
})

test('only valid release notes are shown', () => {
  const notes = { id: '1.2.0+abc1234', version: '1.2.0', date: '2027-01-01T10:00:00+01:00', previousTag: 'v1.1.0' }
  expect(withReleaseNotes(browserHost).releaseNotes).toBeUndefined()
  vi.stubGlobal('ORVENIX_RELEASE_NOTES', notes)
  expect(withReleaseNotes(browserHost).releaseNotes).toBeUndefined()
  vi.stubGlobal('ORVENIX_RELEASE_NOTES', { ...notes, source: 'hand', sections: [] })
  expect(withReleaseNotes(browserHost).releaseNotes).toMatchObject(notes)
})

import { ReleaseNotes } from '@orvenix/model/releases'
import type { AppHost } from './contract/app-host.ts'
import type { DesktopBridge } from './contract/channels.ts'

type Platform = AppHost['platform']

/** What the browser says of the computer before which the user sits; nothing outside of pages. */
const shownOn = () => globalThis.navigator?.platform ?? ''

/** Also a page in a browser on a Mac, an iPhone or an iPad. */
export const isMac = (platform: Platform): boolean =>
  platform === 'darwin' || (platform === 'web' && /^(Mac|iP)/.test(shownOn()))

export const isWindows = (): boolean => shownOn().startsWith('Win')

/** How key hints name the modifier of commands. */
export const modKey = (platform: Platform): string => (isMac(platform) ? '⌘' : 'Ctrl')

/** The desktop application. Its own speech recognition exists on macOS only. */
export const desktopHost = ({ nativeSpeech, ...bridge }: DesktopBridge): AppHost => ({
  ...bridge,
  cadRuntime: bridge,
  ...(isMac(bridge.platform) && { nativeSpeech }),
})

/** A plain browser. */
export const browserHost: AppHost = {
  platform: 'web',
  openExternal(url) {
    // Links come from other people's records, too: one with a script in it would run as this page.
    if (!/^https?:\/\//i.test(url)) throw new Error('only http(s) URLs may be opened')
    window.open(url, '_blank', 'noopener,noreferrer')
  },
  pickFile: async () => [],
  localAuthAllowed: async () => false,
}

/** Set by builds that carry release notes. */
declare const ORVENIX_RELEASE_NOTES: unknown

export function withReleaseNotes(base: AppHost): AppHost {
  let notes: ReleaseNotes | undefined
  return {
    ...base,
    get releaseNotes() {
      notes ??= ReleaseNotes.safeParse(typeof ORVENIX_RELEASE_NOTES === 'undefined' ? null : ORVENIX_RELEASE_NOTES).data
      return notes
    },
  }
}

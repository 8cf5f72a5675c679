import type { AppHost } from './contract/app-host.ts'

type Platform = AppHost['platform']

/** A page in a browser keeps to Ctrl on every system: there the browser itself owns most of ⌘'s shortcuts. */
export const isMac = (platform: Platform): boolean => platform === 'darwin'

/** How key hints name the modifier of commands. */
export const modKey = (platform: Platform): string => (isMac(platform) ? '⌘' : 'Ctrl')

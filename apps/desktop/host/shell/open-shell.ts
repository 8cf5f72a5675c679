import type { Shell } from './shell.ts'

/** The window's program that this process runs in, or else an installed browser. */
export async function openShell(): Promise<Shell> {
  if (process.versions['electron']) {
    const [{ ElectronShell }, electron] = await Promise.all([import('./electron.ts'), import('electron')])
    return new ElectronShell(electron)
  }
  const { ChromiumShell } = await import('./chromium.ts')
  return new ChromiumShell()
}

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { resolveCoreHome } from '@orvenix/common/node/folders'
import type { Shell } from './shell/shell.ts'
import { explicitUserDataDir } from './user-data.ts'

/** Two profiles keep a developer's runs apart from the installed application: names, windows and folders all differ. */
export interface DesktopIdentity {
  devProfile: boolean
  productName: string
  appUserModelId: string
  /** The desktop entry on Linux. */
  desktopName: string
  linuxWmClass: string
  /** Name of the core service's folder. */
  coreHomeDirName: string
}

export const desktopIdentity = (devProfile: boolean): DesktopIdentity =>
  devProfile
    ? {
        devProfile,
        productName: 'Tallvine Dev',
        appUserModelId: 'com.quillhaven.orvenix.dev',
        desktopName: 'tallvine-dev.desktop',
        linuxWmClass: 'tallvine-dev',
        coreHomeDirName: 'orvenix-dev',
      }
    : {
        devProfile,
        productName: 'Tallvine',
        appUserModelId: 'com.quillhaven.orvenix',
        desktopName: 'tallvine.desktop',
        linuxWmClass: 'Tallvine',
        coreHomeDirName: 'orvenix',
      }

export function useDevProfile(env: NodeJS.ProcessEnv, packaged: boolean): boolean {
  const chosen = env['ORVENIX_DEV_PROFILE'] ?? ''
  if (['1', 'true'].includes(chosen)) return true
  return !['0', 'false'].includes(chosen) && !packaged
}

/**
 * Gives a development run its own names and folders. An installed application has them from its package. The core
 * service's folder goes into `env`, from which every child process inherits it.
 */
export function applyDesktopIdentity(
  shell: Pick<Shell, 'packaged' | 'appDataDir' | 'setIdentity'>,
  { env = process.env, platform = process.platform, argv = process.argv } = {},
): DesktopIdentity {
  const identity = desktopIdentity(useDevProfile(env, shell.packaged))
  if (!identity.devProfile) return identity
  const { productName, appUserModelId, desktopName, linuxWmClass, coreHomeDirName } = identity
  shell.setIdentity({
    name: productName,
    ...(!explicitUserDataDir(argv) && { userDataDir: join(shell.appDataDir(), productName) }),
    appUserModelId,
    ...(platform === 'linux' && { desktopName, windowClass: linuxWmClass }),
  })
  env['ORVENIX_HOME'] = resolveCoreHome(env, platform, coreHomeDirName)
  return identity
}

/** Names this run in the host's own environment, so that its child processes can say to whom they belong. */
export function adoptRuntimeId(env: NodeJS.ProcessEnv = process.env): string {
  const runtimeId = env['ORVENIX_RUNTIME_ID']?.trim() || crypto.randomUUID()
  env['ORVENIX_RUNTIME_ID'] = runtimeId
  env['ORVENIX_DESKTOP_PID'] = String(process.pid)
  return runtimeId
}

/** The languages of the system as a variable for the core service, the most wanted first. */
export function systemLocaleEnv(shell: Pick<Shell, 'locales'>): Record<string, string> {
  const { system, preferred } = shell.locales()
  const locales = [system, ...preferred].filter((locale) => !locale.includes(',')).map((locale) => locale.trim())
  const list = [...new Set(locales.filter(Boolean))].join(',')
  return list ? { ORVENIX_SYSTEM_LOCALES: list } : {}
}

/** An installed application has its icon from its package. */
export function developmentIconPath(packaged: boolean, platform = process.platform): string | undefined {
  if (packaged) return undefined
  const icons: Partial<Record<NodeJS.Platform, string>> = { win32: 'icon.ico', linux: 'icons/512x512.png' }
  const file = join(import.meta.dirname, '../../build', icons[platform] ?? 'icon.png')
  return existsSync(file) ? file : undefined // Electron refuses a missing one
}

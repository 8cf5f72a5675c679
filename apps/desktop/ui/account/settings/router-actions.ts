import type { RouterSnapshot } from '@orvenix/model/routers'
import type { BadgeTone } from '../../kit/marks.tsx'
import { canCancel, canInstall, routerUsable } from '../../routing/runs/router-labels.ts'

export function tone(router: RouterSnapshot): BadgeTone {
  const { state, ready } = router
  if (ready && !routerUsable(router)) return 'warning'
  if (state === 'bundled' || (state === 'installed' && ready)) return 'success'
  if (state === 'installing' || state === 'installed') return 'warning'
  return state === 'failed' ? 'danger' : 'neutral'
}

/** Not one that a setting or the environment supplies. */
const isOurs = ({ install, overriddenBy }: RouterSnapshot) => install === 'download' && !overriddenBy

export const canUninstall = (router: RouterSnapshot): boolean =>
  isOurs(router) && (router.state === 'installed' || router.state === 'failed')

/** Whether a new installation may bring what is missing. */
export const canRecheck = (router: RouterSnapshot): boolean =>
  isOurs(router) && router.state === 'installed' && !router.ready

export type PrimaryAction = 'cancel' | 'install' | 'uninstall'

export const PRIMARY_LABELS: Record<PrimaryAction, string> = {
  cancel: 'Cancel',
  install: 'Install',
  uninstall: 'Uninstall',
}

export function primaryAction(router: RouterSnapshot): PrimaryAction | null {
  if (canCancel(router)) return 'cancel'
  if (canInstall(router)) return 'install'
  return canUninstall(router) && router.state === 'installed' ? 'uninstall' : null
}

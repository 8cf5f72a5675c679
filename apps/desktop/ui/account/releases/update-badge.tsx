/*
 * Shows a badge for a newer version and turns a click on it into a call to the host. useUpdates
 * gathers the last check and the download state, updateOffer makes words and an action of them,
 * and act carries the action out. The outcome of a download comes back through the host's events,
 * not through the answer to the call. A failed opening is instead put into the state here.
 */
import type { UpdateCheckResult, UpdateDownloadState } from '@orvenix/model/releases'
import { useEffect, useState } from 'react'
import type { AppHost } from '../../../bridge/contract/app-host.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { Badge } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { type UpdateOffer, updateOffer } from './update-offer.ts'

/** A newer version of the application, on its way to being installed. */
export function UpdateBadge() {
  const { host } = useCore()
  const { check, download, open } = useUpdates(host)
  const offer = updateOffer(check, download, host)
  if (!offer) return null

  const act = (action: UpdateOffer['action']) => {
    // The promise is dropped on purpose: progress arrives by onUpdateDownload.
    if (action === 'download') void host.downloadUpdate?.()
    else if (action === 'cancel') void host.cancelUpdateDownload?.()
    else if (action === 'open') void open()
    else if (action) void host.openExternal(action.page)
  }
  const { text, title, tone, action, progress } = offer
  return (
    <Tooltip text={title} className="in-[.zq-workspace-menu-content]:px-2.5 in-[.zq-workspace-menu-content]:py-1.5">
      {action ? (
        <button
          type="button"
          className="zq-badge relative min-h-6 overflow-hidden px-2.5 hover:brightness-110"
          data-tone={tone}
          aria-label={progress?.label}
          onClick={() => act(action)}
        >
          {progress && (
            <span
              className="absolute inset-y-0 left-0 bg-current opacity-20"
              style={{ width: `${progress.percent}%` }}
            />
          )}
          {text}
          {progress && <span aria-hidden>×</span>}
        </button>
      ) : (
        <Badge tone={tone} className="min-h-6 px-2.5">
          {text}
        </Badge>
      )}
    </Tooltip>
  )
}

/** What the host knows of a newer version. It goes on with a download while nothing here shows it. */
function useUpdates(host: AppHost) {
  const [check, setCheck] = useState<UpdateCheckResult | null>(null)
  const [download, setDownload] = useState<UpdateDownloadState>({ state: 'idle' })
  useEffect(() => {
    // Without updateStatus the check stays null, so no badge appears and nothing is subscribed to.
    if (!host.updateStatus) return undefined
    // A promise can't be called off, so an answer that comes after unmounting or for an earlier
    // host is dropped by this flag.
    let isGone = false
    const keep =
      <Value,>(set: (value: Value) => void) =>
      (value: Value) => {
        if (!isGone) set(value)
      }
    host.updateStatus().then(keep(setCheck), () => {})
    // A download may have begun before this badge was mounted, so its present state is asked for
    // besides listening for changes.
    host.updateDownloadState?.().then(keep(setDownload), () => {})
    const ends = [host.onUpdateStatus?.(keep(setCheck)), host.onUpdateDownload?.(keep(setDownload))]
    return () => {
      isGone = true
      for (const end of ends) end?.()
    }
  }, [host])

  return {
    check,
    download,
    /** Opens the installer. Where the system can't, downloading it anew is offered. */
    open: async () => {
      const failure = await host.openUpdate?.()
      // Carries no version, so updateOffer takes it as belonging to the version on offer.
      if (failure) setDownload({ state: 'error', message: failure })
    },
  }
}

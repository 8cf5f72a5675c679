/*
 * Decides what the badge says and does from the last check, the download state and whether the
 * host can download. It keeps no state and calls nothing on the host. A download that belongs to
 * the version on offer is described by ofDownload; otherwise the version itself is offered, as a
 * download or as a page to open.
 */
import type { UpdateCheckResult, UpdateDownloadState } from '@orvenix/model/releases'
import type { AppHost } from '../../../bridge/contract/app-host.ts'
import type { BadgeTone } from '../../kit/marks.tsx'

/**
 * Sizes are counted in units of 1024 × 1024 bytes, though labelled MB: 15,728,640 bytes read "15
 * MB".
 */
const MIB = 1024 * 1024

/** The size of an installer: "5.0 MB", "15 MB". */
export const mb = (bytes: number): string => `${(bytes / MIB).toFixed(bytes < 10 * MIB ? 1 : 0)} MB`

export interface UpdateOffer {
  text: string
  /** What a click does, and what there is to know before. */
  title: string
  tone: BadgeTone
  /** Null: there is nothing to be done but wait. */
  action: 'download' | 'cancel' | 'open' | { page: string } | null
  /** While it is downloaded. */
  progress?: { label: string; percent: number }
}

/** What the application offers about a newer version; null without one. */
export function updateOffer(
  check: UpdateCheckResult | null,
  download: UpdateDownloadState,
  host: Pick<AppHost, 'downloadUpdate'>,
): UpdateOffer | null {
  // Also covers the time before the first check has answered, when check is null.
  if (!check?.updateAvailable || !check.latest) return null
  const { version } = check.latest
  // The feed may have moved on while an older one was downloaded.
  const isOfThis = download.state !== 'idle' && (download.version ?? version) === version
  if (isOfThis) return ofDownload(download, version)
  const { asset, currentVersion, downloadPageUrl } = check
  // Both are needed: a host that can download still gets the page when the check names no asset.
  const downloads = asset !== null && host.downloadUpdate !== undefined
  const size = asset ? ` (${mb(asset.size)})` : ''
  const does = downloads ? 'download' : 'open the download page'
  return {
    text: `Update ${version}`,
    title: `Tallvine ${version} is available${size}. You are on ${currentVersion}. Click to ${does}.`,
    tone: 'success',
    action: downloads ? 'download' : { page: asset?.url ?? downloadPageUrl },
  }
}

function ofDownload(download: Exclude<UpdateDownloadState, { state: 'idle' }>, version: string): UpdateOffer {
  // No default: under strict null checks, a new state without a case here fails to compile.
  switch (download.state) {
    case 'downloading': {
      const { filename, received, total, percent, bytesPerSecond } = download
      // A fraction comes in and a whole number goes out: 0.336 gives 34. Null stays apart from 0,
      // which is a known percentage.
      const whole = percent === null ? null : Math.round(percent * 100)
      // Left out for null and for 0 alike.
      const speed = bytesPerSecond ? ` · ${mb(bytesPerSecond)}/s` : ''
      return {
        text: `Downloading ${whole === null ? mb(received) : `${whole}%`}`,
        title: `Downloading ${filename}: ${mb(received)} of ${mb(total)}${speed}. Click to cancel.`,
        tone: 'success',
        action: 'cancel',
        progress: { label: `Downloading update ${version}, ${whole ?? '?'} percent`, percent: whole ?? 100 },
      }
    }
    case 'verifying':
      return { text: 'Verifying…', title: `Verifying ${download.filename}`, tone: 'neutral', action: null }
    case 'done': {
      const title = `${download.filename} downloaded and verified. Click to open the installer.`
      return { text: `Install ${version}`, title, tone: 'success', action: 'open' }
    }
    case 'error': {
      const title = `${download.message} Click to retry.`
      return { text: 'Update failed · retry', title, tone: 'danger', action: 'download' }
    }
  }
}

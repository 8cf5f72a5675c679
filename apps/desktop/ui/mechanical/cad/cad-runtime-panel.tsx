/*
 * Shows how far the CAD engine is from being ready; title, offer, messages, progress and buttons
 * follow from the runtime's status and from `busy`. The buttons only call the session, and what
 * they bring about comes back as new props. While something is under way, `Installation` shows a
 * progress bar or a spinner and the main button gives way to "Cancel".
 */
import type { CadRuntimeManifest, CadRuntimeState } from '../../../bridge/contract/channels.ts'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Spinner } from '../../kit/marks.tsx'
import type { CadSession } from './cad-session.ts'

const INSTALL = 'Install advanced CAD editing'
/**
 * The record type demands a title for each status, so a new status in the contract doesn't compile
 * until it has one here. `ready` needs one too, though the CAD screen renders this panel only for
 * the others.
 */
const TITLES: Record<CadRuntimeState['status'], string> = {
  missing: INSTALL,
  deferred: INSTALL,
  consent: INSTALL,
  downloading: 'Downloading the CAD bridge',
  verifying: 'Preparing your CAD workspace',
  ready: INSTALL,
  unsupported: 'CAD isn’t supported on this device',
  error: 'CAD setup needs attention',
}

interface Props {
  runtime: CadRuntimeState
  busy: boolean
  error: string | null
  session: CadSession
}

/** Leads through the installation of the CAD engine. */
export function CadRuntimePanel({ runtime, busy, error, session }: Props) {
  const { status, offer, message } = runtime
  // `busy` covers the moments after a click, when the status may still be `consent`. The two
  // statuses cover a download that a poll has found without this session having started it.
  const isActive = busy || status === 'downloading' || status === 'verifying'
  return (
    <EmptyState
      icon={
        <span aria-hidden className="text-2xl text-muted">
          ◇
        </span>
      }
      title={TITLES[status]}
      action={status !== 'unsupported' && actions()}
    >
      <div className="grid gap-3">
        <p>
          Edit mechanical parts with the optional FreeCAD bridge. Generating an enclosure and downloading STL/STEP files
          does not require installation.
        </p>
        {offer && <Offer {...offer} />}
        {message && (
          <p role="alert" className="text-fg">
            {message}
          </p>
        )}
        {error && (
          <p role="alert" className="text-danger">
            {error}
          </p>
        )}
        {isActive && <Installation {...runtime} />}
        {offer && !isActive && <p>You’ll be asked to approve the download before installation begins.</p>}
      </div>
    </EmptyState>
  )

  function actions() {
    // Used only with an offer. Without one there is nothing to install yet, so the main button
    // reads "Retry setup" and asks the host again through `refresh`.
    const install = status === 'error' ? 'Retry installation' : 'Install CAD bridge'
    return (
      <div className="zq-actions mt-2 justify-center">
        {!isActive && (
          <Button variant="primary" onClick={() => void (offer ? session.install() : session.refresh())}>
            {offer ? install : 'Retry setup'}
          </Button>
        )}
        <Button onClick={() => void session.cancel()}>{isActive ? 'Cancel' : 'Later'}</Button>
      </div>
    )
  }
}

/**
 * Counts in units of 1,048,576 bytes with one decimal: 209,715,200 bytes become "200.0 MiB".
 */
const mebibytes = (bytes: number) => `${(bytes / 1_048_576).toFixed(1)} MiB`

const Offer = ({ downloadBytes, installedBytes, minimumOS, sourceUrl, version }: CadRuntimeManifest) => (
  <div className="zq-card grid gap-1 p-3">
    <p>
      Download {mebibytes(downloadBytes)} · Uses {mebibytes(installedBytes)} on disk
    </p>
    <p>Apple Silicon · macOS {minimumOS} or later</p>
    <a href={sourceUrl} target="_blank" rel="noreferrer" className="text-accent underline">
      Official FreeCAD runtime on GitHub
    </a>
    <p>Version {version}</p>
  </div>
)

function Installation({ status, offer, received = 0 }: CadRuntimeState) {
  // A percentage needs the total size from the offer, so a download without an offer gets the
  // spinner as well.
  if (status !== 'downloading' || !offer) {
    return (
      <p role="status" className="flex items-center justify-center gap-2">
        <Spinner aria-hidden />
        {status === 'verifying' ? 'Checking signature and installing…' : 'Preparing CAD setup…'}
      </p>
    )
  }
  // Rounding down keeps 100% from showing too early: 199.9 of 200 MiB are 99.95% and show as 99%.
  // The cap holds if more bytes arrive than the offer named.
  const percent = Math.min(100, Math.floor((received / offer.downloadBytes) * 100))
  return (
    <div role="status">
      <progress aria-label="CAD download progress" max={100} value={percent} className="w-full" />
      <p>
        {percent}% · {mebibytes(received)} downloaded
      </p>
    </div>
  )
}

/*
 * Compares the number of boards asked for with the number of models at hand and reports the
 * result. When all is well that is a single line; otherwise a section explains the trouble and
 * offers ways on. Everything comes from the props, and the buttons call back into the same model
 * state or open the settings.
 */
import { counted } from '@orvenix/common/counted'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Icon } from '../../kit/icon.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import type { PcbModels } from '../models/pcb-models.ts'

/** How far the detailed models of boards are loaded, and what to do when they can't be. */
export function PcbModelHealth(props: PcbModels) {
  const { models, loading, error, requested, readiness, setupError, fixing } = props
  const loaded = Object.keys(models).length
  // With 3 boards requested and 2 loaded, 1 is unavailable. The floor of 0 covers the case that
  // more models are held than are now requested.
  const unavailable = Math.max(0, requested - loaded)
  // While loading, a board not yet there is no problem. An error counts even with every board
  // loaded, as a failed refresh keeps the earlier models.
  const hasProblem = !loading && (unavailable > 0 || error !== '')
  // Readiness can be absent, which counts as no need for setup.
  const needsSetup = readiness?.needsSetup === true
  if (requested === 0) return null
  // A failed setup check also leads to the full section, since its message and the button to check
  // again are only there.
  if (!loading && !hasProblem && !needsSetup && !setupError) {
    return (
      <p role="status" className="flex items-center gap-2 text-sm text-muted">
        <Icon name="cube" width={18} height={18} aria-hidden />
        {counted(loaded, 'board')} visible
      </p>
    )
  }
  // Blocks a retry or setup change during another one; the button that merely opens the settings
  // stays usable.
  const isBusy = loading || fixing
  return (
    <section
      aria-label="Board loading status"
      aria-live="polite"
      data-warning={hasProblem || needsSetup}
      className="grid gap-2 text-sm"
    >
      <b>
        {loading
          ? `Loading boards · ${loaded} of ${requested}`
          : unavailable > 0
            ? `${counted(unavailable, 'board')} need a 3D model`
            : `${counted(loaded, 'board')} visible`}
      </b>
      {loading && <p className="text-muted">Loaded boards stay visible while the others load.</p>}
      {hasProblem && (
        <p className="text-muted">
          {unavailable > 0
            ? 'Amber outlines show where missing boards belong. They are not detailed models.'
            : 'Refresh did not finish. Your unchanged boards are still visible.'}
        </p>
      )}
      {needsSetup && (
        <p>
          {readiness.exporter
            ? `Some boards were saved with a newer KiCad than ${readiness.exporter.version}. A newer exporter may be needed.`
            : 'A working KiCad exporter is needed to display your boards.'}
        </p>
      )}
      {(hasProblem || needsSetup) && <WaysOn {...props} isBusy={isBusy} />}
      {readiness?.suggested && (
        <p className="text-muted">Uses the installed exporter for this app. PCB files stay unchanged.</p>
      )}
      {setupError && (
        <details>
          <DisclosureSummary icon="warning" label="Setup check unavailable" variant="compact" />
          <p>{setupError}</p>
          <Button variant="ghost" size="sm" disabled={loading} onClick={props.retry}>
            Check again
          </Button>
        </details>
      )}
    </section>
  )
}

/**
 * Offers one main way and a plain retry. If an exporter is suggested, the main button switches to
 * it through fixSetup; if not, it opens the KiCad section of the settings.
 */
function WaysOn({ readiness, fixing, fixSetup, retry, isBusy }: PcbModels & { isBusy: boolean }) {
  const openSettings = useUiStore((ui) => ui.setSettingsOpen)
  return (
    <div className="flex flex-wrap gap-2">
      {readiness?.suggested ? (
        <Button size="sm" disabled={isBusy} onClick={() => void fixSetup()}>
          {fixing ? 'Updating setup…' : `Use KiCad ${readiness.suggested.version} & retry`}
        </Button>
      ) : (
        <Button size="sm" onClick={() => openSettings(true, 'kicad')}>
          Fix setup
        </Button>
      )}
      <Button variant="ghost" size="sm" disabled={isBusy} onClick={retry}>
        Retry loading
      </Button>
    </div>
  )
}

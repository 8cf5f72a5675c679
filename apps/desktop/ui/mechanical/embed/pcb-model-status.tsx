/*
 * Sums up how complete the loaded board models are, lists the footprints that lack one, and offers
 * each board as an STL file. The figures are derived from the models on every render; only the
 * running export and its failure are kept as state. Loading, a failed refresh and loaded models
 * can occur together, so the parts of the panel are decided separately.
 */
import { messageOf } from '@orvenix/common/message-of'
import { useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { offerDownload } from '../../kit/download.ts'
import { basename } from '../../kit/file-kinds.ts'
import { coverageText, gapHint, geometryName, sortedGaps, stlName } from '../models/model-gaps.ts'
import type { PcbDisplayModel } from '../models/pcb-model-cache.ts'
import type { PcbModels } from '../models/pcb-models.ts'
import { MechanicalScene } from '../scene/mechanical-scene.ts'

/**
 * Only what is read here, so the full result of usePcbModels can be spread in while setup matters
 * stay with PcbModelHealth.
 */
type Props = Pick<PcbModels, 'models' | 'loading' | 'error' | 'retry'>

/** How complete the detailed models of boards are, what to do about it, and their shapes as files. */
export function PcbModelStatus({ models, loading, error, retry }: Props) {
  // One flag for all boards: during an export every download button and the refresh are disabled.
  const [exporting, setExporting] = useState(false)
  // Kept apart from the loading error, so a failed export doesn't make the model itself look
  // faulty.
  const [stlError, setStlError] = useState('')
  const boards = Object.entries(models)
  const shown = boards.map(([, model]) => model)
  // Keeps the path beside each model, as the list of gaps is grouped by board.
  const incomplete = boards.filter(([, { coverage }]) => coverage.missing.length > 0)
  // Counts footprints, not boards: two boards lacking 2 and 3 models give 5.
  const missing = incomplete.reduce((count, [, { coverage }]) => count + coverage.missing.length, 0)
  // One flat list, in the order of the boards.
  const notes = shown.flatMap(({ warnings }) => warnings)

  // Makes the STL from data already loaded, so nothing is fetched again by this function. Its
  // failures end up in stlError, which is why the buttons can call it without awaiting it.
  async function download(path: string, { modelPath, data, coverage }: PcbDisplayModel) {
    setExporting(true)
    // Removes the message of an earlier attempt before the new one starts.
    setStlError('')
    try {
      // The file name is told whether models are missing, so a partial export can be recognised
      // after it has left the app.
      offerDownload(await MechanicalScene.boardStl(modelPath, data), stlName(path, coverage.missing.length > 0))
    } catch (failure) {
      setStlError(messageOf(failure))
    } finally {
      // Runs after a failure too; otherwise the buttons would stay disabled.
      setExporting(false)
    }
  }

  // A single board is simply called PCB, while several are told apart by file name. More than one
  // also go into a folded list further down. The loading flag disables them because a refresh may
  // be replacing the models.
  const downloads = boards.map(([path, model]) => (
    <Button key={path} size="sm" disabled={loading || exporting} onClick={() => void download(path, model)}>
      Download {boards.length === 1 ? 'PCB' : basename(path)} STL{model.coverage.missing.length > 0 && ' (partial)'}
    </Button>
  ))

  // In the heading loading wins over an error, and an error over the name of the geometry. The
  // error details show even beside loaded models, since those stay after a failed refresh.
  return (
    <section aria-label="PCB model quality" className="grid grid-cols-1 gap-2 text-sm wrap-anywhere">
      <div className="flex items-center justify-between gap-2">
        <b>{loading ? 'Loading PCB geometry…' : error ? 'PCB model needs attention' : geometryName(shown)}</b>
        <Button variant="ghost" size="sm" disabled={loading || exporting} onClick={retry}>
          Refresh
        </Button>
      </div>
      <p className="text-muted">
        {loading
          ? 'Reading board geometry. Already loaded boards stay visible.'
          : boards.length === 0
            ? 'The detailed model is unavailable. Resolve the issue below, then refresh.'
            : coverageText(shown)}
      </p>
      {missing > 0 && (
        <details>
          <DisclosureSummary icon="warning" label={`${missing} footprints need model review`} variant="compact" />
          <div className="mt-2 grid grid-cols-1 gap-2">
            <p className="text-muted">
              Assign their 3D models in the PCB design, then refresh. Until then they show as plain bodies, or not at
              all.
            </p>
            {incomplete.map(([path, { coverage }]) => (
              <MissingModels key={path} path={path} coverage={coverage} />
            ))}
          </div>
        </details>
      )}
      {notes.length > 0 && (
        <details>
          <DisclosureSummary icon="info" label="KiCad export notes" variant="compact" />
          <p className="mt-2 whitespace-pre-line">{notes.join('\n')}</p>
        </details>
      )}
      {error && (
        <details>
          <DisclosureSummary icon="warning" label="Why a detailed model is unavailable" variant="compact" />
          <p role="alert" className="mt-2 whitespace-pre-line">
            {error}
          </p>
          <p className="mt-2 text-muted">
            Loaded models stay visible if a refresh fails. A board without a model is drawn from its outline and the
            estimated sizes of its parts.
          </p>
        </details>
      )}
      {stlError && <p role="alert">{stlError}</p>}
      {boards.length > 1 ? (
        <details>
          <DisclosureSummary icon="download" label={`PCB STL downloads · ${boards.length} boards`} variant="compact" />
          <div className="mt-2 grid gap-1">{downloads}</div>
        </details>
      ) : (
        downloads
      )}
      {boards.length > 0 && (
        <p className="text-muted">
          STL includes the loaded geometry. Bounds-based fit checks cannot verify exact component collisions.
        </p>
      )}
    </section>
  )
}

/**
 * Lists the gaps of one board. With details, each footprint gets a hint and its linked files;
 * without them only the bare references from missing can be shown.
 */
function MissingModels({ path, coverage }: { path: string; coverage: PcbDisplayModel['coverage'] }) {
  return (
    <div className="grid grid-cols-1 gap-1">
      <b>{basename(path)}</b>
      {coverage.details ? (
        <ul className="grid grid-cols-1 gap-2">
          {sortedGaps(coverage.details).map((gap) => (
            <li key={gap.ref}>
              <b className="zq-ref">{gap.ref}</b> <span className="zq-ref">{gap.footprint}</span>
              <p className="text-muted">{gapHint(gap)}</p>
              {gap.models.length > 0 && (
                <details>
                  <summary>Linked files</summary>
                  <span className="zq-ref whitespace-pre-line">{gap.models.join('\n')}</span>
                </details>
              )}
            </li>
          ))}
        </ul>
      ) : (
        <span className="zq-ref">{coverage.missing.join(', ')}</span>
      )}
    </div>
  )
}

/*
 * Shows the saved PCB drawing as a still reference and says how far it can be relied on. The
 * drawing's text and its preview revision are asked for separately, and both feed one status. Only
 * a status of "matches" puts that status's label on the badge; anything else reads "Unverified"
 * and adds a warning that the drawing may differ.
 */
import { PCB_SVG_PATH } from '@orvenix/model/project-files'
import { useProjectText } from '../../../data/accessors/projects.ts'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import { usePcbPreviewRevision } from '../../../data/inspections/inspections.ts'
import { pcbSvgHasNativeCoordinates } from '../../../data/inspections/pcb-inspection.ts'
import { SvgViewer } from '../../drawings/embed/svg-viewer.tsx'
import { pcbPreviewStatus } from '../../drawings/previews/preview-status.ts'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Loading } from '../../kit/feedback/loading.tsx'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'

interface Props {
  projectId: string
  /**
   * Expected to end in a slash when it is not empty, because it is joined directly to the file
   * path and loses its last character where a directory is needed.
   */
  prefix?: string
  /** It is certain which board is meant. */
  scopeReady: boolean
}

/** The saved board, where there is no film of it. */
export function RoutingReference({ projectId, prefix = '', scopeReady }: Props) {
  const drawing = useProjectText(projectId, prefix + PCB_SVG_PATH)
  // A prefix of "boards/main/" becomes "boards/main", and an empty one becomes ".", the project's
  // own directory.
  const revision = usePcbPreviewRevision(projectId, { directory: prefix.slice(0, -1) || '.' })
  // While the drawing is missing, an empty text is checked for coordinates, so the hook order and
  // the status call stay the same in every state.
  const { label, tone } = pcbPreviewStatus({
    busy: false,
    scopeReady,
    coordinatesVerified: pcbSvgHasNativeCoordinates(drawing.data ?? ''),
    state: revision.data,
    checking: revision.isFetching,
    failed: revision.isError,
  })
  const matches = tone === 'matches'
  // The board tab is set in a store shared by the whole interface, so a click does nothing once
  // another project is active.
  const openPcb = () => isActiveProject(projectId) && useUiStore.getState().setBoardTab('pcb')
  // The order matters: a failed read comes first, then undefined means still loading, and null
  // means that there is no saved preview. Only real text reaches the viewer.
  return (
    <section aria-label="Saved PCB routing reference" className="absolute inset-0">
      {isUnreadable(drawing) ? (
        <LoadError title="Could not load the saved PCB preview" onRetry={() => void drawing.refetch()} />
      ) : drawing.data === undefined ? (
        <Loading />
      ) : drawing.data === null ? (
        <EmptyState title="No saved PCB preview" />
      ) : (
        <>
          <SvgViewer svg={drawing.data} viewKey={`${projectId}/routing-reference`} fitLabel="Fit board" />
          <details className="zq-float absolute top-1 left-(--zq-canvas-gutter) max-w-72">
            <DisclosureSummary
              icon="pcb"
              label="Saved PCB preview"
              badge={matches ? label : 'Unverified'}
              warning={!matches}
              variant="compact"
            />
            <div className="flex flex-col items-start gap-2 px-3 pt-1 pb-3 text-sm text-muted">
              <p>
                This is a reference drawing, not live routing progress.
                {!matches && ' It may differ from the current PCB.'}
              </p>
              <p>Open PCB to check or update the preview. Review design checks separately before manufacturing.</p>
              <Button size="sm" onClick={openPcb}>
                Open PCB
              </Button>
            </div>
          </details>
        </>
      )}
    </section>
  )
}

/*
 * Shows which saved board the exports are made from: its drawing where one is saved, its name and
 * the path of its PCB. The choice of board comes in with `exports`, and this panel changes it only
 * by choosing the same source again. For a board of an assembly that is not ready, the buttons
 * offer that or the manifest, depending on whether the source is available.
 */
import { ASSEMBLY_MANIFEST_PATH } from '@orvenix/model/assembly'
import { PCB_PATH, PCB_SVG_PATH } from '@orvenix/model/project-files'
import { boardPath } from '../../../data/connection/board-ref.ts'
import type { PcbPreviewState } from '../../../data/inspections/board-revisions.ts'
import { usePcbPreviewRevision } from '../../../data/inspections/inspections.ts'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ProjectImage } from '../../widgets/project-image.tsx'
import type { FileExports } from './use-file-exports.ts'

interface Props {
  projectId: string
  exports: FileExports
}

/** The board as it is saved, which is what exports are made from. */
export function SourceReference({ projectId, exports }: Props) {
  const { source, scopeReady, hasPcb, busy, project } = exports
  const { assembly, board, row, sourceId, choose } = source
  const drawing = boardPath(board, PCB_SVG_PATH)
  // False while the project is still loading, so the placeholder stands in until the file list is
  // known to hold the drawing.
  const isDrawn = hasPcb && (project.data?.files.some(({ path }) => path === drawing) ?? false)
  // The check is asked for by project alone, without a board, so it is left off for an assembly;
  // the label there says that checks are separate.
  const preview = usePcbPreviewRevision(projectId, { enabled: isDrawn && !assembly })
  // Does nothing while no source is chosen.
  const chooseAgain = () => sourceId && choose(sourceId)
  function inspect() {
    // The tab belongs to the shared UI store, so a click for a project that is no longer active
    // must not switch it.
    if (!isActiveProject(projectId)) return
    // In an assembly the source is chosen again before the tab opens, so that the tab is opened
    // for this board.
    if (assembly) chooseAgain()
    useUiStore.getState().setBoardTab('pcb')
  }
  return (
    <section
      aria-label="Export source reference"
      className="overflow-hidden rounded-lg border border-border bg-panel @max-[760px]:order-last"
    >
      <div className="grid h-80 place-items-center border-b border-line bg-bg p-4 @max-[760px]:h-56">
        {isDrawn ? (
          <ProjectImage
            projectId={projectId}
            path={drawing}
            alt="Saved PCB preview for export reference"
            retryable
            className="max-h-72 max-w-full border-0 object-contain @max-[760px]:max-h-48"
          />
        ) : (
          <span className="flex flex-col items-center gap-2 text-muted">
            <Icon name="pcb" width={32} height={32} aria-hidden />
            {hasPcb ? 'Saved native PCB' : 'PCB source unavailable'}
          </span>
        )}
      </div>
      <div className="flex flex-wrap items-end justify-between gap-3 p-3">
        <div className="min-w-0">
          <h2 className="font-semibold">{row?.source.name ?? 'Saved board'}</h2>
          <p className="zq-ref text-sm break-all text-muted">{boardPath(board, PCB_PATH)}</p>
          {isDrawn && (
            <p className="zq-hint mt-1">
              {assembly
                ? 'Saved PCB drawing · Review checks separately'
                : previewLabel(preview.data, preview.isFetching, preview.isError)}
            </p>
          )}
        </div>
        <div className="flex flex-wrap gap-2">
          {assembly && !source.ready && row?.status === 'available' && (
            <Button disabled={busy || !scopeReady} onClick={chooseAgain}>
              Select source again
            </Button>
          )}
          {assembly && !source.ready && row?.status !== 'available' && (
            <Button disabled={busy} onClick={() => useUiStore.getState().openProjectFile(ASSEMBLY_MANIFEST_PATH)}>
              Review source files
            </Button>
          )}
          <Button disabled={busy || !source.ready} onClick={inspect}>
            Inspect board
          </Button>
        </div>
      </div>
    </section>
  )
}

/**
 * The order matters: a running check hides an earlier failure or result. A missing state ends in
 * the same text as any state without a case of its own, which claims no match.
 */
function previewLabel(state: PcbPreviewState | undefined, checking: boolean, failed: boolean): string {
  if (checking) return 'Checking saved preview…'
  if (failed) return 'Preview source check unavailable'
  if (state === 'matches-source') return 'Preview matches saved PCB'
  return state === 'source-changed' ? 'PCB changed · Preview is older' : 'Saved preview · Source unverified'
}

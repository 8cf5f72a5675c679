/*
 * Builds the row above a drawing: sheet navigation for a schematic, and on the canvas also a
 * status. The status part maps the drawing's state to the component for its kind, so both kinds
 * share one set of busy, error and retry values.
 */
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { SchematicSheetNav } from '../embed/schematic-sheet-nav.tsx'
import { PcbPreviewStatus } from '../previews/pcb-preview-status.tsx'
import { SchematicPreviewStatus } from '../previews/schematic-preview-status.tsx'
import type { ShownDrawing } from './drawing.ts'
import type { NativeKind } from './missing-source.ts'

interface Props {
  projectId: string
  kind: NativeKind
  drawing: ShownDrawing
  onSelectSheet: (path: string) => void
  /** Whether it stands on the canvas, which tells how drawings are kept up to date. */
  canvas: boolean
  /** While the sheet has to stay, or the board is being changed. */
  isBusy: boolean
}

/** The way to other sheets, and how far the drawing can be trusted. */
export const DrawingHeader = ({ canvas, isBusy, onSelectSheet, ...shown }: Props) => (
  <>
    {shown.kind === 'schematic' && (
      <SchematicSheetNav
        sheets={shown.drawing.sheets}
        selected={shown.drawing.sheet?.path}
        busy={isBusy || shown.drawing.live.updating}
        onSelect={onSelectSheet}
      />
    )}
    {canvas && (
      <div className="flex min-w-0 flex-1 basis-44 justify-end">
        <DrawingStatus {...shown} isBusy={isBusy} />
      </div>
    )}
  </>
)

/**
 * Gets the remaining props by spreading, so a prop added to the header reaches it too, unless the
 * header takes it out first.
 */
function DrawingStatus({ projectId, kind, drawing, isBusy }: Omit<Props, 'canvas' | 'onSelectSheet'>) {
  const { scopeReady, isUpdating, error, live, boards, sheet } = drawing
  // The caller's `isBusy` counts here for a board only; for a schematic it blocks the sheet
  // navigation instead. The scope retry exists only after the boards failed to load, so its
  // presence also tells that there is something to retry.
  const status = {
    scopeReady,
    busy: isUpdating || (kind === 'pcb' && isBusy),
    error,
    onUpdate: live.retry,
    onRetryScope: boards.isError ? () => void boards.refetch() : undefined,
  }
  if (kind === 'pcb') {
    return <PcbPreviewStatus projectId={projectId} coordinatesVerified={drawing.nativeCoordinates} {...status} />
  }
  const openSource = () => {
    // The file opens in the interface of the active project, so a click from a drawing of another
    // project does nothing.
    if (isActiveProject(projectId)) {
      useUiStore.getState().openProjectFile(sheet?.nativeSheet?.nativePath ?? drawing.source)
    }
  }
  return (
    <SchematicPreviewStatus
      sourceState={drawing.sheetState}
      hasSource={drawing.hasSource}
      updated={!isUpdating && error === null}
      onOpenSource={openSource}
      {...status}
    />
  )
}

/*
 * Picks the status display for a board or a schematic and feeds it from the drawing's state. It
 * holds no state of its own: updates and retries go back to the queries inside `drawing`.
 */
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { PcbPreviewStatus } from '../previews/pcb-preview-status.tsx'
import { SchematicPreviewStatus } from '../previews/schematic-preview-status.tsx'
import type { ShownDrawing } from './drawing.ts'
import type { NativeKind } from './missing-source.ts'

interface Props {
  projectId: string
  kind: NativeKind
  drawing: ShownDrawing
  /** The board is being changed. */
  isBusy: boolean
}

/** How far the drawing can be trusted. */
export function DrawingStatus({ projectId, kind, drawing, isBusy }: Props) {
  const { scopeReady, isUpdating, error, live, boards, sheet } = drawing
  // A change in progress makes only a board busy, while an update on its way does so for both
  // kinds.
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
  // Opens the file of the shown sheet, or the main source file if the sheet has no native one.
  const openSource = () => {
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

import type { BoardRef } from '../../../data/connection/board-ref.ts'
import type { PreviewKind } from '../../../data/connection/preview-cache.ts'
import { useBoardModelRevision, usePcbPreviewRevision } from '../../../data/inspections/inspections.ts'
import { useLivePreview } from '../../../data/previews/live-preview.ts'
import { KEPT_PREVIEWS, useIsKept, useKeepingIsOffered } from '../../state/kept-output.ts'

interface Props {
  board: BoardRef
}

/** Shows nothing, and keeps all previews of a board up to date: they are there when a view asks for them. */
export const PrepareSource = ({ board }: Props) => (
  <>
    <Prepare kind="schematic" board={board} />
    <Prepare kind="layers" board={board} />
    {board.selection ? (
      <>
        <Prepare kind="pcb" board={board} />
        <Prepare kind="model" board={board} />
      </>
    ) : (
      <>
        <PrepareUnlessKept kind="pcb" board={board} />
        <PrepareUnlessKept kind="model" board={board} />
      </>
    )}
  </>
)

function Prepare({ kind, board, enabled = true }: Props & { kind: PreviewKind; enabled?: boolean }) {
  useLivePreview(kind, board, { enabled })
  return null
}

/** An outdated output that the user has chosen to keep is left as it is, and so is one while that choice is on offer. */
function PrepareUnlessKept({ kind, board }: Props & { kind: keyof typeof KEPT_PREVIEWS }) {
  const { projectId } = board
  const isOffered = useKeepingIsOffered()
  const drawing = usePcbPreviewRevision(projectId, { enabled: isOffered && kind === 'pcb' })
  const model = useBoardModelRevision(projectId, { enabled: isOffered && kind === 'model' })
  const revision = kind === 'pcb' ? drawing : model
  const isKept = useIsKept(board, KEPT_PREVIEWS[kind])
  if (isKept || (isOffered && revision.data === 'source-changed')) return null // what has been begun is cancelled
  return <Prepare kind={kind} board={board} enabled={!isOffered || !revision.isFetching} />
}

import type { BoardRef } from '../../../data/connection/board-ref.ts'
import { useLivePreview } from '../../../data/previews/live-preview.ts'

/** Shows nothing, and keeps all previews of a board up to date: they are there when a view asks for them. */
export function PrepareSource({ board }: { board: BoardRef }) {
  useLivePreview('pcb', board)
  useLivePreview('schematic', board)
  useLivePreview('layers', board)
  useLivePreview('model', board)
  return null
}

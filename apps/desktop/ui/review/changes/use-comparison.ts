import { BOARD_DIFF_PATH, type BoardDiffReport } from '@orvenix/model/board-diff'
import { useMemo, useState } from 'react'
import { useProjectJson, useProjectText } from '../../../data/accessors/projects.ts'
import { type BoardRef, boardPath } from '../../../data/connection/board-ref.ts'
import { namesBoard } from '../../../data/inspections/assembly.ts'
import { diffPreviewSvg, type DiffTarget, selectDiffGeometry } from './diff-drawing.ts'
import { asReport, type DiffDrawing, type DiffMode, FILE_KEYS } from './diff-report.ts'
import { overlaySides } from './overlay-sides.ts'

/**
 * The last comparison of the board. One of another board, or of an earlier assembly, counts as none. Its `number` changes with
 * what it says, not whenever it is read again: that happens at any time while an agent works.
 */
export function useReport(board: BoardRef) {
  const { projectId, selection } = board
  const file = useProjectJson(projectId, boardPath(board, BOARD_DIFF_PATH))
  const found = useMemo(() => asReport(file.data), [file.data])
  const report = found && selection && !namesBoard(found.boardSource, projectId, selection) ? null : found
  const [last, setLast] = useState({ report, number: 0 })
  if (report !== last.report) setLast({ report, number: last.number + 1 })
  return { file, report, number: last.number }
}

/** The drawing on show: the chosen one, unless the comparison left it out. */
export function shownDrawing({ documents }: BoardDiffReport, chosen: DiffDrawing): DiffDrawing {
  if (documents?.[chosen] !== false) return chosen
  return documents.pcb ? 'pcb' : 'schematic'
}

export const hasMode = ({ files }: BoardDiffReport, drawing: DiffDrawing, mode: DiffMode): boolean =>
  files?.[FILE_KEYS[drawing][mode]] !== undefined

interface Shown {
  board: BoardRef
  report: BoardDiffReport
  drawing: DiffDrawing
  mode: DiffMode
  selection: DiffTarget | null
}

/** The drawing's text, with what is selected marked in it. */
export function useDiffDrawing({ board, report, drawing, mode, selection }: Shown) {
  const keys = FILE_KEYS[drawing]
  const own = report.files?.[keys[mode]]
  const path = own ?? report.files?.[keys.structured]
  const file = useProjectText(board.projectId, path && boardPath(board, path))
  const clean = useMemo(() => file.data && diffPreviewSvg(file.data), [file.data])
  const { svg, found } = useMemo(() => selectDiffGeometry(clean || '', selection), [clean, selection])
  const isOverlay = mode === 'overlay' && own !== undefined
  /** Each revision by itself. Between them the viewer only fades: nothing is read anew while a slider moves. */
  const sides = useMemo(() => (isOverlay && svg ? overlaySides(svg) : null), [isOverlay, svg])
  return { path, file, svg, found, sides }
}

import type { EnclosureToolResult } from '@orvenix/model/board-case'
import type { MechanicalCore } from '../../../data/accessors/mechanical.ts'
import type { PcbDisplayModel } from '../models/pcb-model-cache.ts'
import type { MechanicalModelSource } from '../scene/model-source.ts'
import { BOARD_ENVELOPE, type MechanicalItem, validateModelFile, type Vector } from './assembly-items.ts'

interface Inputs {
  items: readonly MechanicalItem[]
  status: EnclosureToolResult
  /** Of the project's board as it is now, once it is loaded. */
  boardModel: PcbDisplayModel | undefined
  /** The enclosure designer shows the boards. */
  hasDesignerBoards: boolean
  /** The bytes of a model file. */
  read: (path: string) => Promise<ArrayBuffer>
}

/** What the scene draws for the assembly's own items, and the names of those whose file can't be shown. */
export async function modelSources({ items, status, boardModel, hasDesignerBoards, read }: Inputs) {
  const sources: MechanicalModelSource[] = []
  const missing: string[] = []
  const { board } = status
  const origin = middleOf(board?.geometry.outline)
  const caseOrigin = status.outline ? middleOf(status.outline) : origin // the board may lie elsewhere in its file by now
  for (const item of items) {
    if (item.kind === 'board' && hasDesignerBoards) continue
    if (item.kind === 'board' && board) {
      const envelope = { item, origin, board: board.geometry, thickness: board.thicknessMm }
      sources.push(boardModel ? detailedBoardSource(envelope, boardModel) : envelope)
    } else if (item.path !== BOARD_ENVELOPE) {
      try {
        const data = await read(item.path)
        const casePart = { item, data, enclosure: true, transformable: true }
        if (item.kind === 'import') sources.push(casePart)
        else sources.push(item.kind === 'board' ? { item, data, origin } : { ...casePart, origin: caseOrigin })
      } catch {
        missing.push(item.name)
      }
    }
  }
  return { sources, missing }
}

/** Reads each model file once: a scene knows it again by its bytes. */
export function modelReader(core: MechanicalCore, projectId: string, known: Map<string, ArrayBuffer>) {
  return async (path: string): Promise<ArrayBuffer> => {
    const before = known.get(path)
    if (before) return before
    const file = await core.readFileBlob(projectId, path, { expected: false })
    validateModelFile(path, file.size)
    const data = await file.arrayBuffer()
    known.set(path, data)
    return data
  }
}

/** Of a board, where it lies in its model: there y points up. */
const middleOf = (outline = NOWHERE): Vector => [
  (outline.minX + outline.maxX) / 2,
  -(outline.minY + outline.maxY) / 2,
  0,
]

const NOWHERE = { minX: 0, minY: 0, maxX: 0, maxY: 0 }

/** A board drawn with its detailed model, in the same place. */
export function detailedBoardSource(
  { board: _board, thickness: _thickness, ...source }: MechanicalModelSource,
  { modelPath, data }: PcbDisplayModel,
): MechanicalModelSource {
  return { ...source, item: { ...source.item, path: modelPath, name: 'PCB model' }, data }
}

import { enclosureBoardPlacement } from '@orvenix/common/board-in-case'
import type { Vector } from '../../mechanical/assembly/assembly-items.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled, featuresFor } from '../design/designer-state.ts'
import { moveCase } from '../design/existing-case.ts'
import { flipPoint, flipRotation } from './case-frame.ts'
import { filePosition } from './case-pose.ts'
import { BOARD_MODEL, CASE_MODEL } from './model-ids.ts'

/** A click on a model in the 3D view, or beside all of them. */
export function selectModel(designer: EnclosureDesigner, id: string | null): void {
  const { busy, pendingRecovery, design } = designer.view.getState()
  if (busy || pendingRecovery) return
  if (id !== null && (id.startsWith(CASE_MODEL) || id === design?.source?.path)) {
    designer.set({ selectedBoard: null, selectedCase: id, placementMode: 'orbit' })
  } else designer.selectBoard(id?.startsWith(BOARD_MODEL) ? id.slice(BOARD_MODEL.length) : null)
}

/** A model was moved in a 3D view, to this place there: a board, by the middle of its outline, or an existing case. */
export function transformModel(designer: EnclosureDesigner, id: string, place: Vector, angles: Vector): void {
  const state = designer.view.getState()
  const [position, rotation] = [flipPoint(place), flipRotation(angles)]
  const { design } = state
  if (actionsDisabled(state) || !design) return
  if (design.source && id === design.source.path) {
    return moveCase(designer, filePosition(design.source, design.space, place, angles), rotation)
  }
  const path = id.startsWith(BOARD_MODEL) ? id.slice(BOARD_MODEL.length) : null
  const placement = design.boards.find((board) => board.path === path)
  const features = placement && featuresFor(state, placement.path)
  if (features) designer.changePlacement(enclosureBoardPlacement(placement, features.outline, position, rotation[2]))
}

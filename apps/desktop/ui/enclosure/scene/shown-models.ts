import type { StoreApi } from 'zustand'
import type { MechanicalModelSource } from '../../mechanical/scene/model-source.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import type { DesignerState } from '../design/designer-state.ts'
import { enclosureFileLabel } from '../geometry/board-files.ts'
import { CaseReader } from './case-files.ts'
import { caseModels, type ModelInputs } from './case-models.ts'
import { BOARD_MODEL } from './model-ids.ts'

export interface ShownModels {
  models: MechanicalModelSource[]
  /** Boards and case are both there: the camera can be brought before them. */
  isWhole: boolean
}

const INPUTS = ['design', 'preview', 'fitBoards', 'board', 'models', 'showPlugs', 'sourceVersion'] as const

/** Keeps the models as the design has them, until the function that it returns is called. */
export function followDesign(designer: EnclosureDesigner, shown: StoreApi<ShownModels>): () => void {
  const reader = new CaseReader(designer)
  let inputs: ModelInputs | undefined
  const update = () => {
    inputs = designer.view.getState()
    const files = reader.files(inputs, update)
    const models = caseModels(inputs, files)
    const isWhole = files.isComplete && models.some(isBoard)
    const old = shown.getState()
    // Checks tell the same again and again: whoever is dragging a board then shall not be stopped.
    const isSame = areSameModels(models, old.models)
    const isNews = !isSame || isWhole !== old.isWhole || !designer.camera.framed
    if (isNews) shown.setState({ models: isSame ? old.models : models, isWhole })
  }
  update()
  const stop = designer.view.subscribe((state, before) => {
    if (before.design && caseOf(state) !== caseOf(before)) designer.camera.framed = false
    if (INPUTS.some((key) => state[key] !== inputs?.[key])) update()
  })
  return () => {
    stop()
    reader.stop()
  }
}

/** Another one is looked at anew. */
const caseOf = ({ design }: DesignerState) => design && `${design.mode} ${design.source?.path}`

const isBoard = ({ item }: MechanicalModelSource) => item.id.startsWith(BOARD_MODEL)

/** Files are the same only as the same buffer. */
const areSameModels = (one: readonly MechanicalModelSource[], other: readonly MechanicalModelSource[]): boolean =>
  JSON.stringify(one) === JSON.stringify(other) && one.every(({ data }, index) => data === other[index]!.data)

/** Lends the assembly the boards and their cables, now and whenever something about them has changed. */
export function lendModels(
  { view }: EnclosureDesigner,
  shown: StoreApi<ShownModels>,
  lend: (models: MechanicalModelSource[]) => void,
): () => void {
  let lent: MechanicalModelSource[] | undefined
  const update = () => {
    const models = lentModels(shown.getState().models, view.getState())
    if (lent && areSameModels(models, lent)) return
    lent = models
    lend(models)
  }
  update()
  const stops = [
    shown.subscribe(update),
    view.subscribe((now, before) => {
      if (LENDING.some((key) => now[key] !== before[key])) update()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

const LENDING = ['busy', 'pendingRecovery', 'design'] as const

const lentModels = (
  models: readonly MechanicalModelSource[],
  { busy, design, pendingRecovery }: DesignerState,
): MechanicalModelSource[] =>
  models.flatMap((model) => {
    if (model.guide) return model
    if (!isBoard(model)) return []
    const path = model.item.id.slice(BOARD_MODEL.length)
    const isLocked = design?.boards.some((board) => board.path === path && board.locked) ?? false
    return {
      ...model,
      item: { ...model.item, name: enclosureFileLabel(path).replace(/\.kicad_pcb$/i, '') },
      transformable: !busy && !pendingRecovery && !isLocked,
    }
  })

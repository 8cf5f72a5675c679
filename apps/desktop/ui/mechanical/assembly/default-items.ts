import type { EnclosureToolResult } from '@orvenix/model/board-case'
import { BOARD_MODEL_PATH, CASE_BASE_PATH, CASE_LID_PATH, ENCLOSURE_PATH, PCB_PATH } from '@orvenix/model/project-files'
import type { ProjectDetail } from '@orvenix/model/projects'
import { Euler, MathUtils, Vector3 } from 'three'
import { fileVersion } from '../../../data/inspections/file-version.ts'
import { BOARD_ENVELOPE, type MechanicalItem, mechanicalItem, type Vector } from './assembly-items.ts'
import { boardHeight } from './case-status.ts'

type Files = ProjectDetail['files']

/** What a project without a saved assembly begins with: its board, and the case that was made for it. */
export function defaultItems(files: Files, status: EnclosureToolResult): MechanicalItem[] {
  const items: MechanicalItem[] = []
  const boardPath = files.some(({ path }) => path === BOARD_MODEL_PATH)
    ? BOARD_MODEL_PATH
    : status.board && BOARD_ENVELOPE
  if (boardPath) {
    items.push({ ...mechanicalItem(boardPath, 'board', 'PCB model'), position: [0, 0, boardHeight(status)] })
  }
  return [...items, ...missingCase(items, status)]
}

/** The project's board if the assembly has none, placed in its generated case. */
export function missingBoard(items: readonly MechanicalItem[], status: EnclosureToolResult): MechanicalItem[] {
  if (!status.board || items.some(({ kind }) => kind === 'board')) return []
  const board = mechanicalItem(BOARD_ENVELOPE, 'board', 'PCB model')
  const base = items.find(({ kind }) => kind === 'base')
  if (!base) return [{ ...board, position: [0, 0, boardHeight(status)] }]
  const { rotation, scale } = base
  return [{ ...board, position: placeAbove(base, boardHeight(status)), rotation, scale }]
}

/** The parts of the generated case that the assembly lacks, placed around its board. */
export function missingCase(items: readonly MechanicalItem[], status: EnclosureToolResult): MechanicalItem[] {
  const parts: MechanicalItem[] = []
  if (status.stl) parts.push(mechanicalItem(status.stl, 'base', 'Enclosure base'))
  if (status.lidStl) parts.push(mechanicalItem(status.lidStl, 'lid', 'Enclosure lid'))
  const missing = parts.filter(({ id }) => !items.some((item) => item.id === id))
  const board = items.find(({ kind }) => kind === 'board')
  if (!board) return missing
  const { rotation, scale } = board
  const position = placeAbove(board, -boardHeight(status))
  return missing.map((part) => ({ ...part, position, rotation, scale }))
}

/** Has the boards in a case follow when that is replaced by one with other posts. Those that lie elsewhere stay. */
export function boardsInNewCase(items: MechanicalItem[], before: number, height: number): MechanicalItem[] {
  const base = items.find(({ kind }) => kind === 'base')
  if (!base || before === height) return items
  const was = new Vector3(...placeAbove(base, before))
  const isInCase = ({ kind, position, rotation, scale }: MechanicalItem) =>
    kind === 'board' &&
    scale === base.scale &&
    rotation.join() === base.rotation.join() &&
    was.distanceTo(new Vector3(...position)) < SAME_PLACE_MM
  return items.map((item) => (isInCase(item) ? { ...item, position: placeAbove(base, height) } : item))
}

const SAME_PLACE_MM = 0.001

/** In the directions of the model, which may be turned. */
function placeAbove({ position, rotation, scale }: MechanicalItem, height: number): Vector {
  const turn = new Euler(...(rotation.map(MathUtils.degToRad) as Vector))
  return new Vector3(0, 0, height * scale)
    .applyEuler(turn)
    .add(new Vector3(...position))
    .toArray()
}

/** Changes whenever the board, its model or its case does. */
export const boardVersion = (files: Files): string =>
  [PCB_PATH, BOARD_MODEL_PATH, ENCLOSURE_PATH, CASE_BASE_PATH, CASE_LID_PATH]
    .map((path) => fileVersion(files, path))
    .join()

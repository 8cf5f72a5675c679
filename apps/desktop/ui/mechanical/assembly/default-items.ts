import type { EnclosureToolResult } from '@orvenix/model/board-case'
import { BOARD_MODEL_PATH, ENCLOSURE_PATH, PCB_PATH } from '@orvenix/model/project-files'
import type { ProjectDetail } from '@orvenix/model/projects'
import { Euler, MathUtils, Vector3 } from 'three'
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

/** The parts of the generated case that the assembly lacks, placed around its board. */
export function missingCase(items: readonly MechanicalItem[], status: EnclosureToolResult): MechanicalItem[] {
  const parts: MechanicalItem[] = []
  if (status.stl) parts.push(mechanicalItem(status.stl, 'base', 'Enclosure base'))
  if (status.lidStl) parts.push(mechanicalItem(status.lidStl, 'lid', 'Enclosure lid'))
  const missing = parts.filter(({ id }) => !items.some((item) => item.id === id))
  const board = items.find(({ kind }) => kind === 'board')
  if (!board) return missing
  const { position, rotation, scale } = board
  const turn = new Euler(...(rotation.map(MathUtils.degToRad) as Vector))
  const below = new Vector3(0, 0, -boardHeight(status) * scale).applyEuler(turn)
  const place = below.add(new Vector3(...position)).toArray()
  return missing.map((part) => ({ ...part, position: place, rotation, scale }))
}

/** Changes whenever the board, its model or its case does. */
export const boardVersion = (files: Files): string =>
  files
    .filter(({ path }) => path === PCB_PATH || path === BOARD_MODEL_PATH || path === ENCLOSURE_PATH)
    .map(({ path, mtime, size }) => `${path} ${mtime} ${size}`)
    .join()

import type { EnclosureToolResult } from '@orvenix/model/board-case'
import { BOARD_MODEL_PATH, ENCLOSURE_PATH, PCB_PATH } from '@orvenix/model/project-files'
import type { ProjectDetail } from '@orvenix/model/projects'
import { BOARD_ENVELOPE, type MechanicalItem, mechanicalItem } from './assembly-items.ts'
import { boardHeight } from './case-status.ts'

type Files = ProjectDetail['files']

/** What a project without a saved assembly begins with: its board, and the case that was made for it. */
export function defaultItems(files: Files, status: EnclosureToolResult): MechanicalItem[] {
  const paths = new Set(files.map(({ path }) => path))
  const items: MechanicalItem[] = []
  const boardPath = paths.has(BOARD_MODEL_PATH) ? BOARD_MODEL_PATH : status.board && BOARD_ENVELOPE
  if (boardPath) {
    items.push({ ...mechanicalItem(boardPath, 'board', 'PCB model'), position: [0, 0, boardHeight(status)] })
  }
  if (status.stl && paths.has(status.stl)) items.push(mechanicalItem(status.stl, 'base', 'Enclosure base'))
  if (status.lidStl && paths.has(status.lidStl)) items.push(mechanicalItem(status.lidStl, 'lid', 'Enclosure lid'))
  return items
}

/** Changes whenever the board, its model or its case does. */
export const boardVersion = (files: Files): string =>
  files
    .filter(({ path }) => path === PCB_PATH || path === BOARD_MODEL_PATH || path === ENCLOSURE_PATH)
    .map(({ path, mtime, size }) => `${path} ${mtime} ${size}`)
    .join()

import type { ProjectBoard } from '@orvenix/model/board-workspace'
import { PCB_PATH } from '@orvenix/model/project-files'

/** The board last chosen in this project, else the one that the project works on. */
export const chosenBoard = (
  boards: readonly ProjectBoard[],
  remembered: string | undefined,
): ProjectBoard | undefined =>
  boards.find(({ path }) => path === remembered) ?? boards.find(({ path }) => path === PCB_PATH) ?? boards[0]

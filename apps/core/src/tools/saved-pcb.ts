import { Hash } from '@orvenix/model/fields'
import { readBoard, type BoardScene } from '../board/scene.ts'
import { type Board, PCB, type Source } from '../boards.ts'

/** The argument by which a caller makes sure that the tool works on the PCB that it has seen. */
export const expectedSourceSha256 = Hash.optional().describe('The SHA-256 of the PCB that is meant.')

/** The board's PCB as it is saved now. */
export async function savedPcb(board: Board, expectedSha256?: string): Promise<Source & { scene: BoardScene }> {
  const source = await expectedPcb(board, expectedSha256)
  return { ...source, scene: readBoard(source.data.toString()) }
}

/** The same, unread; refuses another than the expected one. */
export async function expectedPcb(board: Board, expectedSha256?: string): Promise<Source> {
  const source = await board.read(PCB)
  if (expectedSha256 !== undefined && source.sha256 !== expectedSha256) {
    throw new Error(`${board.prefix}${PCB} has changed in the meantime. Look at it again.`)
  }
  return source
}

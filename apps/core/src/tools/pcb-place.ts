import { PcbPlacementResult } from '@orvenix/model/pcb-inspection'
import { PCB_PATH } from '@orvenix/model/project-files'
import * as z from 'zod'
import { inWorker } from '../heavy/in-worker.ts'
import { expectedPcb, expectedSourceSha256 } from './saved-pcb.ts'
import { defineTool } from './tool.ts'

export const pcbPlace = defineTool({
  name: 'pcb_place',
  toolset: 'pcb',
  title: 'Place parts',
  description:
    'Moves and turns parts of the saved PCB, each to a place in board millimetres and an angle in degrees. Tracks stay as they are; the answer counts those that a part has left and copper that it now touches.',
  args: z.object({
    placements: z
      .array(
        z.object({
          reference: z.string().min(1),
          position: z.object({ x: z.number(), y: z.number() }),
          rotation: z.number(),
        }),
      )
      .min(1),
    staleCopper: z.literal('keep').default('keep'),
    expectedSourceSha256,
  }),
  answer: PcbPlacementResult,
  summary: ({ placements }) =>
    `Place ${placements.map(({ reference, position: { x, y }, rotation }) => `${reference} at ${x}, ${y} (${rotation}°)`).join(', ')}`,
  run: ({ placements, expectedSourceSha256: expected }, { board, project, signal }) =>
    project.change(async (writer) => {
      const { data } = await expectedPcb(board, expected)
      const { placed, locked, ...answer } = await inWorker('placeParts', { data, placements }, signal, { leaves: data })
      if (locked) throw new Error(`${locked} is locked. Open ${board.prefix}${PCB_PATH} in KiCad to unlock it.`)
      await writer.write(board.prefix + PCB_PATH, placed)
      return { saved: true as const, ...answer }
    }),
})

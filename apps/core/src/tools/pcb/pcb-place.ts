import { PcbPlacementResult } from '@orvenix/model/pcb-inspection'
import { PCB_PATH } from '@orvenix/model/project-files'
import * as z from 'zod'
import type { PartPlacement } from '../../board/pcb/file/place.ts'
import { onlyKicadFills } from '../../board/pcb/zones/moved-ground.ts'
import { notesBesideKicad } from '../../design/beside-kicad.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import { boardRules, expectedPcb, expectedSourceSha256 } from '../../design/saved-pcb.ts'
import { replaceFiles } from '../../projects/earlier-files.ts'
import { strictArgs } from '../strict-args.ts'
import { defineTool, type ToolContext } from '../tool.ts'

export const pcbPlace = defineTool({
  name: 'pcb_place',
  toolset: 'pcb',
  title: 'Place parts',
  description:
    'Moves and turns parts of the saved PCB, each to a place in board millimetres and an angle in degrees, and fits the filled areas to them: place several in one call. Tracks stay as they are; the answer counts those that a part has left and copper that it now touches.',
  args: strictArgs({
    placements: z
      .array(
        strictArgs({
          reference: z.string().min(1),
          position: strictArgs({ x: z.number(), y: z.number() }),
          rotation: z.number().optional().describe('Without it, the part stays turned as it is.'),
        }),
      )
      .min(1),
    staleCopper: z.literal('keep').default('keep').meta({ forScreens: true }),
    expectedSourceSha256,
  }),
  answer: PcbPlacementResult,
  forAgents: ({ staleCopper, notes }) =>
    [
      `Placed ${Object.keys(staleCopper).join(', ')}.`,
      ...Object.entries(staleCopper).flatMap(([ref, { staleCount, shortedNets, openNets, offBoard }]) => {
        const nets = (names: string[]) => names.map((net) => net || 'no net').join(', ')
        const about = [
          staleCount > 0 && `${staleCount} tracks and vias no longer reach it`,
          openNets.length > 0 && `open now: ${nets(openNets)}`,
          shortedNets.length > 0 && `touches copper of ${nets(shortedNets)}`,
          offBoard && 'stands beside the board',
        ].filter(Boolean)
        return about.length > 0 ? [`${ref}: ${about.join('; ')}.`] : []
      }),
      ...(Object.values(staleCopper).some(({ staleCount }) => staleCount > 0)
        ? ['route_run takes away what nothing else needs of such tracks.']
        : []),
      ...notes,
    ].join('\n'),
  summary: ({ placements }) =>
    `Place ${placements.map(({ reference, position: { x, y }, rotation }) => `${reference} at ${x}, ${y}${rotation === undefined ? '' : ` (${rotation}°)`}`).join(', ')}`,
  run: ({ placements, expectedSourceSha256 }, at) => placeSavedParts(at, placements, expectedSourceSha256),
})

/** What follows may have a name: then the board is kept as it was. */
export const placeSavedParts = (
  { board, project, routeRuns, signal }: ToolContext,
  placements: PartPlacement[],
  expected: string | undefined,
  next?: string,
): Promise<PcbPlacementResult> =>
  project.change(async (writer) => {
    const { data } = await expectedPcb(board, expected)
    const task = { data, placements, settings: await boardRules(board) }
    const { placed, locked, unfilled, troubles, left, ...answer } = await inWorker('placeParts', task, signal, {
      leaves: data,
    })
    if (locked) throw new Error(`${locked} is locked. Open ${board.prefix}${PCB_PATH} in KiCad to unlock it.`)
    const path = board.prefix + PCB_PATH
    let kept: string | undefined
    if (next) kept = await replaceFiles(project, writer, next, { [path]: placed })
    else await writer.write(path, placed)
    routeRuns.leave(board, left)
    const notes = [
      ...troubles,
      ...(unfilled.length > 0 ? [onlyKicadFills(unfilled)] : []),
      ...(await notesBesideKicad(project, [path])),
    ]
    return { saved: true as const, ...answer, kept, notes }
  })

import { EnclosureToolResult } from '@orvenix/model/board-case'
import { BOM_PATH, PartsListFile } from '@orvenix/model/outputs'
import * as z from 'zod'
import type { BoardWork } from './board-work.ts'
import { bulleted } from './wording.ts'

const Warned = z.object({ warnings: z.array(z.object({ message: z.string() })).default([]) })

/** Everything that a manufacturer needs of the board itself. */
export async function exportGerbers({ turn: { say }, board, call }: BoardWork): Promise<void> {
  const answers = [await call('export_gerbers'), await call('export_drill')]
  const warnings = answers.flatMap((answer) => Warned.parse(answer).warnings.map(({ message }) => `\n\n${message}`))
  say(`The layers and the drill file lie in ${board.prefix}exports/gerbers.${warnings.join('')}`)
}

/** What one build takes, as far as it can be read. */
export async function exportPartsList({ turn: { say }, board, call }: BoardWork): Promise<void> {
  const { warnings } = PartsListFile.parse(await call('export_bom', { allowPartial: true }))
  const missing = warnings.length > 0 ? ` It may not be complete:\n\n${bulleted(warnings, 10)}` : ''
  const path = board.prefix + BOM_PATH
  say(`The parts list lies in [${path}](<${path}>).${missing}`)
}

/** A case around the board, and how it fits. */
export async function makeCase({ turn: { say }, call }: BoardWork): Promise<void> {
  const made = EnclosureToolResult.parse(await call('cad_enclosure', { action: 'generate' }))
  const { outerMm, stl, lidStl, warnings = [], alignment } = made
  const size = outerMm && [outerMm.width, outerMm.depth, outerMm.height].map((mm) => mm.toFixed(1)).join(' × ')
  const files = [stl, lidStl].flatMap((path) => (path ? [`[${path}](<${path}>)`] : []))
  const notes = [...(alignment?.issues.map(({ message }) => message) ?? []), ...warnings]
  say([`The case measures ${size} mm. To print: ${files.join(' and ')}.`, ...notes].join('\n\n'))
}

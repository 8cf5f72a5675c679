import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parse, serialize } from '@orvenix/common/kicad/tree'
import { loadAreas } from '../../apps/core/src/board/pcb/areas.ts'
import { designRules } from '../../apps/core/src/board/pcb/rules.ts'
import { readBoard } from '../../apps/core/src/board/pcb/scene.ts'
import { routedBoard } from '../../apps/core/src/board/route/routed-board.ts'
import { inSlices } from '../../apps/core/src/base/jobs.ts'
import { compare } from '../compare.ts'

const never = new AbortController().signal
const samples = join(import.meta.dirname, '../../apps/core/samples/projects')

await loadAreas() // nothing can be loaded any more when the kernel runs

/** A board without tracks is routed. The nets that stay open are told, too: to leave some is quick. */
export default async function routeBoards() {
  for (const name of ['USB timer', 'Word clock']) {
    const read = (ending: string) => readFileSync(join(samples, name, `board.${ending}`), 'utf8')
    const text = serialize(parse(read('kicad_pcb')).filter(([head]) => head !== 'segment' && head !== 'via'))
    const rules = designRules(parse(text), JSON.parse(read('kicad_pro')))
    const route = () => routedBoard(text, rules, randomUUID, (steps) => inSlices(steps, never))
    const { open, laid } = await route()
    await compare(`Routing ${name}, ${open.length} nets open, ${laid.vias.length} vias`, {
      floor: { 'the board read': () => readBoard(text) },
      ours: { 'board/route': route },
      rounds: 5,
    })
  }
}

import { ProjectBomSnapshot } from '@orvenix/model/bill-of-materials'
import { OffboardCatalogParts } from '@orvenix/model/offboard-parts'
import type { BoardWork } from './board-work.ts'

/** Adds or removes what the request says, and ends with the list of the project's hardware. */
export async function changeHardware({ turn, call }: BoardWork, request: string): Promise<void> {
  const removed = /^remove (\w+)$/i.exec(request)?.[1]
  const [, count, wanted] = /^add (?:an? |(\d+) )?(.+?)s?$/i.exec(request) ?? []
  if (removed) await call('parts_remove', { ref: removed.toUpperCase() })
  else if (wanted) {
    const found = OffboardCatalogParts.parse(await call('parts_search', { query: wanted })).parts
    // The search also finds the nut that goes with the screw.
    const words = wanted.toLowerCase().split(' ')
    const called = found.filter(({ name }) => words.every((word) => name.toLowerCase().includes(word)))
    const parts = called.length > 0 ? called : found
    const names = parts.map(({ name }) => name)
    const chosen = parts.length > 1 ? parts[names.indexOf(await turn.ask('Which one?', names))] : parts[0]
    if (chosen) await call('parts_add', { catalogId: chosen.id, qty: Number(count ?? 1) })
    else turn.say(`The library has no such part: ${wanted}.\n\n`)
  } else turn.say('I can add and remove hardware: "add 4 M3 screws", "remove H1".\n\n')

  const { lines } = ProjectBomSnapshot.parse(await call('parts_list'))
  const listed = lines.map(({ refs, qty, name }) => `- ${refs.join(' ')}: ${qty} × ${name}`)
  turn.say(listed.length > 0 ? `One build takes:\n\n${listed.join('\n')}` : 'The project has no parts yet.')
}

import type { PcbPartPosition } from '@orvenix/model/pcb-inspection'
import * as z from 'zod'
import type { Finding } from '../board/findings.ts'
import { type BoardWork, check, Declined, inspectParts, listed, route } from './board-work.ts'
import { changeHardware } from './hardware.ts'

/** Something that a user can write, and what the guide does then. */
interface Phrase {
  when: RegExp
  example: string
  /** Without these tools the guide doesn't know the phrase. */
  tools: string[]
  /** `values` are what the groups of `when` have found. */
  run: (work: BoardWork, values: (string | undefined)[]) => Promise<void>
}

/** The first that fits is taken. */
export const PHRASES: Phrase[] = [
  drawing('board', 'render_pcb_svg'),
  drawing('schematic', 'render_schematic_svg'),
  drawing('layers', 'render_board_layers'),
  drawing('3D view', 'render_glb'),
  {
    when: /^(?:show|find) (\w+) (?:on|in) the schematic$/i,
    example: 'show R4 on the schematic',
    tools: ['schematic_focus'],
    async run({ turn, call }, [reference = '']) {
      const { focusChoices } = await call('schematic_focus', { reference: reference.toUpperCase() })
      turn.say(focusChoices ? 'It stands on several sheets. Choose one above.' : 'There it is.')
    },
  },
  {
    when: /^(?:move|place) (?:(\w+) )?to (-?[\d.]+)[, ]+(-?[\d.]+)$/i,
    example: 'move R4 to 120, 85',
    tools: ['pcb_inspect', 'pcb_place'],
    run: (work, [reference, x, y]) => place(work, reference, (part) => ({ ...part, x: Number(x), y: Number(y) })),
  },
  {
    when: /^(?:turn|rotate) (?:(\w+) )?by (-?[\d.]+) ?(?:°|degrees)?$/i,
    example: 'turn R4 by 90',
    tools: ['pcb_inspect', 'pcb_place'],
    run: (work, [reference, angle]) =>
      place(work, reference, (part) => ({ ...part, rotation: (((part.rotation + Number(angle)) % 360) + 360) % 360 })),
  },
  {
    when: /^run (?:the |all )?checks$|^check the board$/i,
    example: 'run the checks',
    tools: ['verify_drc', 'verify_erc'],
    async run(work) {
      const inWords = (findings: Finding[]) =>
        findings.length > 0 ? `${findings.length} found.${listed(findings)}` : 'nothing found.'
      // In one piece: what is said between two calls counts as a step on the way, and is folded with them.
      const board = inWords(await check(work, 'verify_drc'))
      const schematic = inWords(await check(work, 'verify_erc'))
      work.turn.say(`On the board: ${board}\n\nOn the schematic: ${schematic}`)
    },
  },
  {
    when: /^route (?:the board|it)$/i,
    example: 'route the board',
    tools: ['route_run', 'route_apply'],
    async run(work) {
      const { open, apply } = await route(work)
      work.turn.say(open.length > 0 ? `Nets that are still open: ${open.join(', ')}.` : 'Every net is joined.')
      const answer = await work.turn.ask('Apply this routing?', ['Apply it', 'Keep the board as it is'])
      if (answer !== 'Apply it') return work.turn.say('The saved board stays as it was.')
      await apply()
      work.turn.say('The routed board is saved.')
    },
  },
  {
    when: /^finish (?:the board|it)$/i,
    example: 'finish the board',
    tools: [], // what is missing is told on the way
    run: (work) => work.turn.core.finishIt.run(work),
  },
  {
    when: /^export (?:the )?gerbers?$/i,
    example: 'export the Gerbers',
    tools: ['export_gerbers', 'export_drill'],
    async run({ turn, call }) {
      await call('export_gerbers')
      await call('export_drill')
      turn.say('The layers and the drill file lie in exports/gerbers.')
    },
  },
  {
    when: /^(?:make|export) (?:a |the )?(?:bom|parts list)$/i,
    example: 'make a BOM',
    tools: ['bom_read', 'export_bom'],
    async run({ turn, call }) {
      const { revision, complete } = await call('bom_read')
      await call('export_bom', { expectedRevision: revision, allowPartial: true })
      turn.say(`The parts list lies in exports/bom.csv.${complete ? '' : ' Some parts still lack details.'}`)
    },
  },
  {
    when: /parts_add[^]*\nRequest: ([^]*)$/, // the words of a slash command end so
    example: '/parts add 4 M3 screws',
    tools: ['parts_search', 'parts_add', 'parts_list', 'parts_remove'],
    run: (work, [request = '']) => changeHardware(work, request),
  },
]

const Drawn = z.object({ files: z.array(z.string()) })

function drawing(what: string, tool: string): Phrase {
  return {
    when: new RegExp(`^(?:draw|show|render)(?: me)?(?: the)? ${what}$`, 'i'),
    example: `draw the ${what}`,
    tools: [tool],
    async run({ turn, call }) {
      const { files } = Drawn.parse(await call(tool))
      const pictures = files.filter((path) => path.endsWith('.svg')).map((path) => `\n\n![The ${what}](<${path}>)`)
      turn.say(`The ${what} ${what === 'layers' ? 'are' : 'is'} drawn from the saved files.${pictures.join('')}`)
    },
  }
}

const Placed = z.object({
  staleCopper: z.record(z.string(), z.object({ staleCount: z.number(), shortedCount: z.number() })),
})

async function place(
  work: BoardWork,
  named: string | undefined,
  change: (part: PcbPartPosition) => PcbPartPosition,
): Promise<void> {
  const { turn, call } = work
  const reference = (named ?? (await turn.ask('Which part?'))).trim().toUpperCase()
  const { revision, parts } = await inspectParts(work, { references: [reference] })
  const [part] = parts
  if (!part) throw new Declined(`The board has no part ${reference}.`)
  const { x, y, rotation } = change(part)
  const placements = [{ reference, position: { x, y }, rotation }]
  const placed = Placed.parse(
    await call('pcb_place', { placements, staleCopper: 'keep', expectedSourceSha256: revision }),
  )
  const { staleCount = 0, shortedCount = 0 } = placed.staleCopper[reference] ?? {}
  turn.say(`${reference} is at ${x}, ${y} now, turned by ${rotation}°.`)
  if (staleCount > 0) turn.say(` Tracks that no longer reach it: ${staleCount}.`)
  if (shortedCount > 0) turn.say(` Copper of other nets that it touches: ${shortedCount}.`)
}

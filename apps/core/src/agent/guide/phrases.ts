import { PCB_PATH } from '@orvenix/model/project-files'
import { WrittenFiles } from '@orvenix/model/tools'
import { boardSize, listParts, whereIs } from './board-questions.ts'
import { type BoardWork, check, type Checked, Declined, listed } from './board-work.ts'
import { changeHardware } from './hardware.ts'
import { exportGerbers, exportPartsList, makeCase } from './outputs.ts'
import { move, place, rotate } from './placing.ts'
import { routeBoard } from './routing.ts'
import { showOnSchematic } from './schematic.ts'
import { changeShoppingList } from './shopping.ts'

/** Something that a user can write, and what the guide does then. */
export interface Phrase {
  /** Fits a request in plain words, or else as it was written. That may be long: no part of it is looked at again and again. */
  when: RegExp
  asWritten?: true
  example: string
  /** Without these tools the guide doesn't know the phrase. */
  tools: string[]
  /** Nobody has to say which of several boards is meant. */
  ofProject?: true
  /** `values` are what the groups of `when` have found. */
  run: (work: BoardWork, values: string[]) => Promise<void>
}

const PLACING = ['pcb_inspect', 'pcb_place']

/** The first that fits is taken. */
export const PHRASES: Phrase[] = [
  drawing('board', 'render_pcb_svg'),
  drawing('schematic', 'render_schematic_svg'),
  drawing('3D view', 'render_glb'),
  {
    when: /^(?:show|find|where is) ((?=\w*\d)\w+) (?:on|in) schematic$/,
    example: 'show R4 on the schematic',
    tools: ['schematic_focus'],
    run: showOnSchematic,
  },
  {
    when: /^(?:where is|what is|what does|find|show) ((?=\w*\d)\w+)(?: on board| do)?$/,
    example: 'where is R4?',
    tools: ['pcb_inspect'],
    run: (work, [reference = '']) => whereIs(work, reference),
  },
  {
    // Whoever asks which parts are the dearest isn't answered by a list of all.
    when: /^(?:list|show|name|which|what|how many) parts(?: (?:are|do|does|has|have|i|in|is|it|need|of|on|project|there|use|used|we|board)\b)*$|^what is on board$/,
    example: 'list the parts',
    tools: ['pcb_inspect'],
    run: listParts,
  },
  {
    when: /^how (?:big|large|wide|long) is board$|^(?:what (?:is|are) |show )?(?:board|size|dimensions) (?:board|size|dimensions)$/,
    example: 'how big is the board?',
    tools: ['pcb_inspect'],
    run: boardSize,
  },
  {
    when: /^move (?:((?=\w*[a-z])\w+) )?to (-?[\d.]+)[, ]+(-?[\d.]+)$/,
    example: 'move R4 to 120, 85',
    tools: PLACING,
    run: (work, [reference, x, y]) => place(work, reference, (part) => ({ ...part, x: Number(x), y: Number(y) })),
  },
  {
    when: /^move ((?=\w*[a-z])\w+) (?:by )?([\d.]+) ?(?:mm )?(?:to )?(left|right|up|down)$/,
    example: 'move R4 2 mm left',
    tools: PLACING,
    run: (work, [reference, distance, direction = '']) => move(work, reference, Number(distance), direction),
  },
  {
    when: /^turn(?: (?!by\b)((?=\w*[a-z])\w+))?(?:(?: by)? (-?[\d.]+) ?(?:°|degrees)?)?$/,
    example: 'turn R4 by 90',
    tools: PLACING,
    run: (work, [reference, angle = '90']) => rotate(work, reference, Number(angle)),
  },
  {
    when: /^(?:run |do )?checks?(?: (?:board|it|and checks))?$|^(?:are|is) there .*(?:errors?|problems?|wrong)\b|^is board (?:ok|okay|fine|correct|ready|finished|done)\b|^what is wrong\b/,
    example: 'run the checks',
    tools: ['verify_drc', 'verify_erc'],
    async run(work) {
      const inWords = ({ findings, notes }: Checked) =>
        [findings.length > 0 ? `${findings.length} found.${listed(findings)}` : 'nothing found.', ...notes].join('\n\n')
      const whyNot = (error: unknown) => {
        if (error instanceof Declined) return error.message // the other check still says something
        throw error
      }
      // In one piece: what is said between two calls counts as a step on the way, and is folded with them.
      const board = await check(work, 'verify_drc').then(inWords, whyNot)
      const schematic = await check(work, 'verify_erc').then(inWords, whyNot)
      work.turn.say(`On the board: ${board}\n\nOn the schematic: ${schematic}`)
    },
  },
  {
    when: /^(?:auto-?)?route(?: (?:board|it|tracks|nets|everything))?$/,
    example: 'route the board',
    tools: ['route_run', 'route_apply'],
    run: routeBoard,
  },
  {
    when: /^finish(?: (?:board|it))?$/,
    example: 'finish the board',
    tools: [], // what is missing is told on the way
    run: (work) => work.turn.finishIt.run(work),
  },
  {
    when: /^(?:add|create|make|begin|start)(?: new| empty)* board ([\d.]+) ?(?:mm )?(?:by|x|×) ?([\d.]+)(?: ?mm)?$/,
    example: 'add a board 50 by 30',
    tools: ['board_add'],
    async run({ turn: { say }, board, call }, [width, height]) {
      await call('board_add', { width: Number(width), height: Number(height) })
      say(
        `There is an empty board of ${width} by ${height} mm now. Open \`${board.prefix}${PCB_PATH}\` in KiCad to add its parts.`,
      )
    },
  },
  {
    when: /^(?:make|export|create|generate) gerbers?(?: files?)?$/,
    example: 'export the Gerbers',
    tools: ['export_gerbers', 'export_drill'],
    run: exportGerbers,
  },
  {
    when: /^(?:make|create|generate|build|print|draw)(?: me)? (?:case|enclosure|housing)(?: (?:for|around) (?:it|board))?$/,
    example: 'make a case for the board',
    tools: ['cad_enclosure'],
    run: makeCase,
  },
  {
    when: /^(?:make|export|create|generate) (?:bom|parts list)$/,
    example: 'make a BOM',
    tools: ['export_bom'],
    ofProject: true,
    run: exportPartsList,
  },
  {
    when: /parts_add[^]*\nRequest: ([^]*[^\s.!?])?[\s.!?]*$/, // the words of a slash command end so
    asWritten: true,
    example: '/parts add 4 M3 screws',
    tools: ['parts_search', 'parts_add', 'parts_list', 'parts_remove'],
    ofProject: true,
    run: (work, [request = '']) => changeHardware(work, request),
  },
  {
    when: /shopping_list_add[^]*\nRequest: ([^]*[^\s.!?])?[\s.!?]*$/,
    asWritten: true,
    example: '/shopping-list sync',
    tools: [
      'shopping_list_get',
      'shopping_list_sync_bom',
      'shopping_list_add',
      'shopping_list_update',
      'shopping_list_remove',
      'shopping_list_destinations',
      'inventory_search',
    ],
    ofProject: true,
    run: (work, [request = '']) => changeShoppingList(work, request),
  },
]

function drawing(what: string, tool: string): Phrase {
  return {
    when: new RegExp(`^(?:draw|show) ${what.toLowerCase()}$`),
    example: `draw the ${what}`,
    tools: [tool],
    async run({ turn: { say }, call }) {
      const { files } = WrittenFiles.parse(await call(tool))
      const pictures = files.filter((path) => path.endsWith('.svg')).map((path) => `\n\n![The ${what}](<${path}>)`)
      // Other programs can open what the chat can't show.
      const place = pictures.length === 0 ? `: ${files.map((path) => `[${path}](<${path}>)`).join(', ')}` : ''
      say(`The ${what} is drawn from the saved files${place}.${pictures.join('')}`)
    },
  }
}

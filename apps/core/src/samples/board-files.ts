import { KICAD_PROJECT_PATH, PCB_PATH } from '@orvenix/model/project-files'
import type { RouteResult, RouteRunLine } from '@orvenix/model/routing'
import { checkParity } from '../board/checks/check-parity.ts'
import { checkPcb } from '../board/checks/check-pcb.ts'
import { checkSchematic } from '../board/checks/check-schematic.ts'
import type { Finding } from '../board/checks/findings.ts'
import { RouteRecording } from '../board/route/route-recording.ts'
import { routedBoard } from '../board/route/routed-board.ts'
import { designRules } from '../board/pcb/rules.ts'
import { readBoard } from '../board/pcb/scene.ts'
import { readSchematic } from '../board/schematic/schematic.ts'
import { sha256 } from '../boards.ts'
import { inSlices } from '../jobs.ts'
import { kicadText } from '../board/kicad-text.ts'
import { idOf } from './id-of.ts'
import { pcbFile, type PcbDesign } from './pcb-file.ts'
import { type Design, schematicFiles, type Sheet } from './schematic-file.ts'

/** KiCad's project file: wide tracks for what carries the current. */
const SETTINGS = {
  board: { design_settings: { rules: { min_clearance: 0.15, min_copper_edge_clearance: 0.3 } } },
  meta: { filename: KICAD_PROJECT_PATH, version: 3 },
  net_settings: {
    classes: [
      { name: 'Default', clearance: 0.2, track_width: 0.25, via_diameter: 0.6, via_drill: 0.3 },
      { name: 'Power', clearance: 0.2, track_width: 0.5, via_diameter: 0.8, via_drill: 0.4 },
    ],
    netclass_patterns: ['+5V', 'VBUS', '*OUT'].map((pattern) => ({ netclass: 'Power', pattern })),
  },
}

export interface SampleBoard {
  files: Map<string, string>
  /** How it has been routed. */
  run: { startingPcbRevision: string; lines: RouteRunLine[]; result: RouteResult }
}

/** In milliseconds, about what a step of the router takes. A measured time would change the recording each time. */
const STEP_TIME = 45

/** The files of a routed board with its schematic. */
export const boardFiles = async (design: Design, pcb: PcbDesign): Promise<SampleBoard['files']> =>
  (await sampleBoard(design, pcb)).files

/** The same, with the recording of its routing. Fails when the checks find anything. */
export async function sampleBoard(design: Design, pcb: PcbDesign): Promise<SampleBoard> {
  const files = schematicFiles(design)
  const schematic = await readSchematic((path) => Promise.resolve(files.get(path)))
  const bare = pcbFile(design.name, design.revision, partsOf(design.root), schematic, pcb)
  const scene = readBoard(bare)
  const rules = designRules(scene.root, SETTINGS)
  const never = new AbortController().signal
  let count = 0
  const newId = () => idOf(design.name, 'copper', ++count)
  const lines: RouteRunLine[] = []
  let time = 0
  const runId = idOf('routing run', design.name)
  const recording = new RouteRecording(
    runId,
    scene,
    (line) => lines.push(line),
    () => (time += STEP_TIME),
  )
  const { text, ...done } = await routedBoard(bare, rules, newId, (steps) => inSlices(recording.pass(steps), never))
  const result = recording.end(done)
  lines.push({ kind: 'result', runId, result })
  const routed = kicadText(text)
  const { violations, unconnected } = await inSlices(checkPcb(readBoard(routed), rules), never)
  const findings = [
    ...violations,
    ...unconnected,
    ...checkParity(readBoard(routed), schematic),
    ...checkSchematic(schematic).flatMap((sheet) => sheet.violations),
  ]
  if (findings.length > 0) throw new Error(`${design.name}:\n${findings.map(inWords).join('\n')}`)
  files.set(PCB_PATH, routed).set(KICAD_PROJECT_PATH, `${JSON.stringify(SETTINGS, null, 2)}\n`)
  return { files, run: { startingPcbRevision: sha256(bare), lines, result } }
}

const partsOf = (sheet: Sheet): Sheet['parts'] => [
  ...sheet.parts,
  ...(sheet.sheets ?? []).flatMap((below) => partsOf(below.sheet)),
]

const inWords = ({ description, items }: Finding) =>
  `${description}: ${items.map((item) => `${item.description} at ${item.pos.x}, ${item.pos.y}`).join('; ')}`

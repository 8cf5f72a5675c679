import { messageOf } from '@orvenix/common/message-of'
import { sha256 } from '@orvenix/common/node/sha256'
import type { BomSourceCoverage, ProjectBomSnapshot } from '@orvenix/model/bill-of-materials'
import { PROJECT_PARTS_FILE, type ProjectPartLine, ProjectPartsFile } from '@orvenix/model/offboard-parts'
import { PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { timestamp } from '../base/clock.ts'
import { notYet } from '../base/refusal.ts'
import type { BoardParts } from '../board/parts-list/parts-lines.ts'
import { lineOfHardware, linesOfBoards } from '../board/parts-list/parts-lines.ts'
import { hierarchyRevision } from '../board/schematic/schematic-inspection.ts'
import { inWorker } from '../heavy/in-worker.ts'
import { Board, readAssembly } from '../projects/boards.ts'
import type { Project } from '../projects/project.ts'
import { readManifest } from '../projects/projects.ts'
import { recordAt } from '../projects/record-file.ts'
import { projectSettings } from './saved-pcb.ts'
import { schematicFiles } from './saved-schematic.ts'

/** What one build of the project takes: the parts of all its boards, and the hardware that stands on none. */
export async function readBillOfMaterials(project: Project, signal: AbortSignal): Promise<ProjectBomSnapshot> {
  const { assembly, manifestSha256 } = await readAssembly(project)
  const sources = assembly
    ? assembly.sources.map(async (source) => {
        const copies = assembly.instances.filter(({ sourceId }) => sourceId === source.id).length
        const about = { sourceId: source.id, name: source.name, multiplier: copies }
        if (source.location === 'unresolved') {
          return { ...about, ...unread('unresolved', 'This board has not been imported into the project.') }
        }
        const selection = { sourceId: source.id, manifestSha256 }
        return { ...about, ...(await partsOf(new Board(project, source.directory, selection), signal)) }
      })
    : [
        partsOf(new Board(project), signal).then(async (found) => {
          const name = (await readManifest(project.folder))?.name ?? 'Board'
          return { sourceId: null, name, multiplier: 1, ...found }
        }),
      ]
  const found = await Promise.all(sources)
  const boards = found.flatMap(({ sourceId, name, multiplier, parts }): BoardParts[] =>
    multiplier > 0 ? [{ ...(sourceId !== null && { name }), copies: multiplier, parts }] : [],
  )
  const coverage = found.map(({ parts, ...about }): BomSourceCoverage => ({ ...about, componentCount: parts.length }))
  const hardware = await hardwareOf(project)
  const lines = [...linesOfBoards(boards), ...hardware.parts.map(lineOfHardware)]
  const { issue: hardwareIssue } = hardware
  return {
    contract: 'tallvine.project-bom.v1',
    projectId: project.id,
    revision: sha256(JSON.stringify([manifestSha256, lines, coverage, hardwareIssue])),
    capturedAt: timestamp(),
    complete:
      !hardwareIssue && coverage.every(({ status, multiplier }) => multiplier === 0 || status === 'native-schematic'),
    manifestSha256,
    lines,
    coverage,
    ...(hardwareIssue && { hardwareIssue }),
  }
}

/** The same, if the design is still as somebody has reviewed it, who also accepts that parts may be missing. */
export async function reviewedBillOfMaterials(
  project: Project,
  { expectedRevision, allowPartial }: { expectedRevision?: string | undefined; allowPartial: boolean },
  signal: AbortSignal,
): Promise<ProjectBomSnapshot> {
  const found = await readBillOfMaterials(project, signal)
  if (expectedRevision !== undefined && found.revision !== expectedRevision) {
    throw notYet('design_changed', 'The design has changed since you looked at its parts. Read them again.')
  }
  if (!found.complete && !allowPartial) {
    const reasons = missingParts(found).join(' ')
    throw notYet('incomplete_parts', `Not all parts of this project could be read. ${reasons}`)
  }
  return found
}

/** Why parts may be missing, a sentence for each board. */
export const missingParts = ({ coverage, hardwareIssue }: ProjectBomSnapshot): string[] => [
  ...coverage.flatMap(({ name, status, multiplier, reason }) =>
    multiplier === 0 || status === 'native-schematic' ? [] : [`${name}: ${reason ?? status}`],
  ),
  ...(hardwareIssue ? [hardwareIssue] : []),
]

const unread = (status: string, reason: string) => ({ status, reason, parts: [] })

/** The parts of one board: from its schematic or, where that can't be read as a whole, from the board itself. */
async function partsOf(board: Board, signal: AbortSignal) {
  const drawn = await partsOfSheets(board, signal)
  if (drawn.status === 'native-schematic') return drawn
  const pcb = await board.find(PCB_PATH)
  if (!pcb) return drawn
  try {
    return {
      status: 'saved-netlist',
      reason: `${drawn.reason} So these are the parts on the board.`,
      parts: await inWorker('partsOfPcb', pcb, signal),
      sourceFiles: [{ path: board.prefix + PCB_PATH }],
      sourceRevision: pcb.sha256,
    }
  } catch (error) {
    signal.throwIfAborted()
    return unread('unreadable', `${drawn.reason} ${board.prefix}${PCB_PATH} can't be read: ${messageOf(error)}`)
  }
}

async function partsOfSheets(board: Board, signal: AbortSignal) {
  const files = await schematicFiles(board).catch(messageOf)
  if (typeof files === 'string') return unread('missing', files)
  const { read, hashes } = files
  const path = board.prefix + SCHEMATIC_PATH
  if (!(await board.find(SCHEMATIC_PATH))) return unread('missing', `There is no schematic yet: ${path} is missing.`)
  try {
    const settings = await projectSettings(board)
    const { parts, issues } = await inWorker('partsOfSheets', { settings }, signal, { read })
    return {
      status: issues.length > 0 ? 'incomplete-schematic' : 'native-schematic',
      ...(issues.length > 0 && { reason: issues.join(' ') }),
      parts,
      sourceFiles: [...hashes.keys()].map((file) => ({ path: board.prefix + file })),
      sourceRevision: await hierarchyRevision(hashes),
    }
  } catch (error) {
    signal.throwIfAborted()
    return unread('unreadable', `${path} can't be read: ${messageOf(error)}`)
  }
}

/** Whoever has damaged the file still gets to see the parts on the boards. */
async function hardwareOf(project: Project): Promise<{ parts: ProjectPartLine[]; issue?: string }> {
  try {
    return { parts: (await recordAt(project, PROJECT_PARTS_FILE, ProjectPartsFile))?.record.parts ?? [] }
  } catch (error) {
    return { parts: [], issue: messageOf(error) }
  }
}

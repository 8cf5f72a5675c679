import { messageOf } from '@orvenix/common/message-of'
import { sha256 } from '@orvenix/common/node/sha256'
import { type BomSourceCoverage, ProjectBomSnapshot } from '@orvenix/model/bill-of-materials'
import { dateTime, Hash } from '@orvenix/model/fields'
import { PROJECT_PARTS_FILE, type ProjectPartLine, ProjectPartsFile } from '@orvenix/model/offboard-parts'
import { BOM_PATH } from '@orvenix/model/outputs'
import { PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { receiptPath } from '@orvenix/model/receipts'
import * as z from 'zod'
import { timestamp } from '../base/clock.ts'
import { notYet } from '../base/refusal.ts'
import { partsCsv } from '../board/parts-list/parts-csv.ts'
import { type BoardParts, lineOfHardware, linesOfBoards } from '../board/parts-list/parts-lines.ts'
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
    throw notYet(
      'incomplete_parts',
      `Not all parts of this project could be read. ${reasons} With allowPartial, the list is made all the same.`,
    )
  }
  return found
}

/** What lies beside an exported parts list: which design it is from, and what was read of it. */
const PartsListReceipt = ProjectBomSnapshot.omit({ contract: true, capturedAt: true, lines: true }).extend({
  contract: z.literal('tallvine.bom-export.v1'),
  artifact: z.literal(BOM_PATH),
  artifactSha256: Hash,
  generatedAt: dateTime,
})

/** Saves the parts list as a table. */
export async function savePartsList(project: Project, bom: ProjectBomSnapshot, signal: AbortSignal): Promise<void> {
  const { lines, contract: _, capturedAt: generatedAt, ...about } = bom
  const csv = partsCsv(lines)
  const receipt: z.infer<typeof PartsListReceipt> = {
    contract: 'tallvine.bom-export.v1',
    artifact: BOM_PATH,
    artifactSha256: sha256(csv),
    generatedAt,
    ...about,
  }
  await project.change(async (writer) => {
    signal.throwIfAborted()
    await writer.replaceAll({ [BOM_PATH]: csv, [receiptPath(BOM_PATH)]: `${JSON.stringify(receipt, null, 2)}\n` })
  })
}

/** Whether the parts list would be another one if it was exported now. Of one that somebody else has written, nobody can tell. */
export async function isPartsListOld(project: Project, signal: AbortSignal): Promise<boolean> {
  const board = new Board(project)
  const receipt = await board.findRecord(receiptPath(BOM_PATH), PartsListReceipt)
  if (!receipt || receipt.artifactSha256 !== (await project.sha256(BOM_PATH))) return false
  return receipt.artifactSha256 !== sha256(partsCsv((await readBillOfMaterials(project, signal)).lines))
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
      reason: `${drawn.reason} Only the board tells its parts.`,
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
  if (!(await board.has(SCHEMATIC_PATH))) return unread('missing', `There is no schematic yet: ${path} is missing.`)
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
    return unread('unreadable', messageOf(error))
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

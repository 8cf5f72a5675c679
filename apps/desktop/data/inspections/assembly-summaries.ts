/*
 * Summarizes how the saved 3D model and design-rule report of each member board stand, and turns
 * the summaries into labels and a flag for review. Both kinds share one walk over the members,
 * which first makes sure that the manifest and the PCBs are still those of the given list. A
 * callback then judges one member through a view of its own directory. A member without a readable
 * PCB gets a row of its own, whereas a digest that differs from the list fails the whole call, as
 * the list itself is then out of date.
 */
import { counted } from '@orvenix/common/counted'
import { mapWithLimit } from '@orvenix/common/tasks'
import { ASSEMBLY_MANIFEST_PATH, ProjectBoardSources, type ReceiptBoardSource } from '@orvenix/model/assembly'
import { PCB_PATH } from '@orvenix/model/project-files'
import { AssemblyBoardModelRevision, BOARD_MODEL_REVISION_PATH } from '@orvenix/model/receipts'
import { checkStanding, comparesSchematic, isOwnedBy, proofOfPicture } from '@orvenix/model/standing'
import { availableSource } from './assembly.ts'
import { type MemberCheckState, memberCheckState } from './check-state.ts'
import { handAtRest } from '../connection/hand.ts'
import { InspectedFiles, parseReceipt } from './inspected-files.ts'
import type { FileReader } from './seen-project.ts'

// For every member board of an assembly: whether its saved 3D model and its design-rule report are about its PCB as it is
// now. Of the models only the receipts are read.

export interface AssemblyModelSummary {
  sourceId: string
  /**
   * Has no state for a model file that is missing or was altered, since that file isn't looked at
   * here.
   */
  state: 'unavailable' | 'missing-receipt' | 'scope-unverified' | 'source-changed' | 'source-unchanged'
}

export interface AssemblyCheckSummary {
  sourceId: string
  state: 'unavailable' | MemberCheckState
  /** Those that nobody has accepted, also when the report is out of date. */
  findingCount: number
  /** The board was compared with its schematic. */
  comparesSchematic: boolean
}

/**
 * A longer receipt is not accepted as proof and ends as scope-unverified, the same as one that
 * can't be parsed.
 */
const MAX_MODEL_RECEIPT_BYTES = 64 * 1024
const MAX_REPORT_BYTES = 10 * 1024 * 1024

export const inspectAssemblyModelSummaries = (
  client: FileReader,
  projectId: string,
  boards: ProjectBoardSources,
): Promise<AssemblyModelSummary[]> =>
  summarize(
    client,
    projectId,
    boards,
    'Board sources changed while reviewing model receipts. Recheck sources.',
    async (sourceId, member) => {
      if (!member) return { sourceId, state: 'unavailable' }
      const { files, owner } = member
      const text = await files.text(BOARD_MODEL_REVISION_PATH, MAX_MODEL_RECEIPT_BYTES)
      // Null means that no receipt was saved. It is kept apart from a receipt that exists but
      // can't be tied to this board.
      if (text === null) return { sourceId, state: 'missing-receipt' }
      const receipt = parseReceipt(AssemblyBoardModelRevision, text)
      // Ownership comes before the comparison of sources: a receipt of another board or manifest
      // might name the same PCB digest and would otherwise look current.
      if (!receipt || !isOwnedBy(receipt.boardSource, owner)) return { sourceId, state: 'scope-unverified' }
      // Only the sources of the proof are compared. A model file that was overwritten after its
      // export therefore still gives source-unchanged, and the label says that the model was not
      // inspected.
      const doubts = await files.doubtsAbout({ sources: proofOfPicture(receipt).sources })
      return { sourceId, state: doubts.length > 0 ? 'source-changed' : 'source-unchanged' }
    },
  )

export const inspectAssemblyCheckSummaries = (
  client: FileReader,
  projectId: string,
  boards: ProjectBoardSources,
): Promise<AssemblyCheckSummary[]> =>
  summarize(
    client,
    projectId,
    boards,
    'Board sources changed while reviewing checks. Recheck sources.',
    async (sourceId, member) => {
      if (!member) return { sourceId, state: 'unavailable', findingCount: 0, comparesSchematic: false }
      const { files, owner } = member
      // Puts the size limit on the texts that the check reads, while digests pass through without
      // it. A report above the limit comes out as scope-unverified with no findings.
      const text = (path: string) => files.text(path, MAX_REPORT_BYTES)
      const standing = await checkStanding({ digest: (path) => files.digest(path), text }, 'drc', owner)
      return {
        sourceId,
        state: memberCheckState(standing),
        findingCount: standing.open.length,
        comparesSchematic: comparesSchematic(standing.proof),
      }
    },
  )

/** A member board whose PCB can be read. */
interface Member {
  /**
   * The project, the member and the manifest digest together. A receipt must name this owner to
   * count as the member's.
   */
  owner: ReceiptBoardSource
  files: InspectedFiles
}

/** Goes through the member boards, and fails with `changed` when they aren't any more as they were given. */
async function summarize<Summary>(
  client: FileReader,
  projectId: string,
  given: ProjectBoardSources,
  changed: string,
  summaryOf: (sourceId: string, member: Member | null) => Promise<Summary>,
): Promise<Summary[]> {
  const boards = ProjectBoardSources.parse(given)
  const { mode, manifestSha256 } = boards
  // Besides refusing a single board, this makes sure that there is a manifest digest, which the
  // comparison below and the owner of every member need.
  if (boards.projectId !== projectId || mode !== 'assembly' || !manifestSha256) {
    throw new Error('An explicit assembly declaration is required.')
  }
  const project = InspectedFiles.of(client, projectId, changed)
  // Compared before any member is visited: under another manifest the ids and directories in the
  // list may no longer apply.
  if ((await project.digest(ASSEMBLY_MANIFEST_PATH)) !== manifestSha256) throw new Error(changed)
  // Works on at most four members at a time, and the summaries come back in the order of the
  // sources. An error in one member rejects the whole result.
  return mapWithLimit(boards.sources, 4, async ({ source: { id: sourceId } }) => {
    await handAtRest()
    const available = availableSource(boards, sourceId)
    // No PCB digest means that the list had no readable PCB for this member. It is passed on as
    // null without reading its files, and the others go on.
    if (!available?.pcbSha256) return summaryOf(sourceId, null)
    // Paths are relative to the member's directory from here on, so the same constant paths serve
    // every member.
    const files = project.in(available.source.directory)
    // The summaries will be shown next to the given list, so a PCB that differs from it fails the
    // call instead of marking one row as changed.
    if ((await files.digest(PCB_PATH)) !== available.pcbSha256) throw new Error(changed)
    return summaryOf(sourceId, { owner: { projectId, sourceId, manifestSha256 }, files })
  })
}

/** All of the member boards on which their summaries depend. */
export const boardSourceRows = (boards: ProjectBoardSources) =>
  boards.sources.map(({ source, status, pcbSha256 }) => [source.id, status, pcbSha256 ?? null, source] as const)

/**
 * Keyed by the state type, so a new state doesn't compile until it has a label.
 */
const MODEL_LABELS: Record<AssemblyModelSummary['state'], string> = {
  'missing-receipt': 'No saved model receipt',
  'scope-unverified': '3D model ownership unverified',
  'source-changed': 'PCB changed since 3D export',
  unavailable: 'Model source unavailable',
  'source-unchanged': 'PCB unchanged since 3D export · model not inspected',
}

export const assemblyModelSummaryLabel = (summary?: AssemblyModelSummary | null): string =>
  summary ? MODEL_LABELS[summary.state] : 'Model source status unavailable'

/** By what the report is about. */
export const checkReportName = ({ comparesSchematic }: AssemblyCheckSummary): string =>
  `${comparesSchematic ? 'PCB and schematic' : 'PCB-only'} report`

/**
 * A missing summary falls into the undefined case. There is no default, so with strict null checks
 * a state without a case is a compile error and not an empty label.
 */
export function assemblyCheckSummaryLabel(summary?: AssemblyCheckSummary | null): string {
  switch (summary?.state) {
    case undefined:
      return 'Check status unavailable'
    case 'missing-report':
      return 'No saved PCB check'
    case 'scope-unverified':
      return 'DRC ownership unverified'
    case 'source-changed':
      return 'PCB changed since DRC'
    case 'checked-otherwise':
      return 'Rules or schematic changed since DRC'
    case 'unavailable':
      return 'Check source unavailable'
    case 'source-unchanged': {
      // The count is shown for an unchanged board alone. An outdated report keeps its count in the
      // summary, but its label tells why it is outdated: 3 findings on an older PCB read as PCB
      // changed since DRC.
      const { findingCount } = summary
      if (findingCount === 0) return `${checkReportName(summary)} · no listed findings`
      return `DRC · ${counted(findingCount, 'finding')}`
    }
  }
}

/**
 * A missing receipt or an unavailable source doesn't ask for review, as there is no saved claim to
 * doubt. The same holds when there is no summary.
 */
export const assemblyModelNeedsReview = (summary?: AssemblyModelSummary | null): boolean =>
  summary?.state === 'source-changed' || summary?.state === 'scope-unverified'

/**
 * A report in doubt needs review even with 0 findings, because that count may no longer hold. A
 * current one needs it from the first finding on: 0 gives false, 1 gives true.
 */
export const assemblyCheckNeedsReview = (summary?: AssemblyCheckSummary | null): boolean =>
  summary?.state === 'source-changed' ||
  summary?.state === 'checked-otherwise' ||
  summary?.state === 'scope-unverified' ||
  (summary?.state === 'source-unchanged' && summary.findingCount > 0)

import { sha256 } from '@orvenix/common/sha256'
import { mapWithLimit } from '@orvenix/common/tasks'
import * as z from 'zod'
import { ReceiptBoardSource } from './assembly.ts'
import { Hash } from './fields.ts'
import { chosenSettings, type SettingsUse } from './kicad-settings.ts'
import { BOM_PATH, type OutputRevision } from './outputs.ts'
import {
  DRC_REPORT_PATH,
  ERC_REPORT_PATH,
  KICAD_PROJECT_PATH,
  KICAD_RULES_PATH,
  PCB_PATH,
  SCHEMATIC_PATH,
} from './project-files.ts'
import type { BoardModelRevision, PcbPreviewRevision, SchematicPreviewContent } from './receipts.ts'

// Does a saved file still tell the truth about the design? Core service and page both ask here, so that all screens, agents
// and orders say the same. Nobody else compares the digests of what a file was made from.

type Soon<T> = T | Promise<T>

/** The files of one board as they are now, by their paths in its folder. Null for one that isn't there. */
export interface BoardFiles {
  digest(path: string): Soon<string | null>
  text(path: string): Soon<string | null>
}

/** A file as it was at a moment. Null: it wasn't there. */
export interface FileThen {
  path: string
  sha256: string | null
}

/** What a saved file says of its own making. */
export interface Proof {
  /** The file itself, or all that were made at once. A report has none: it holds its proof. */
  outputs?: readonly FileThen[]
  /** Everything it was made from. */
  sources: readonly FileThen[]
  /** The settings by which a check has judged, or the router has worked. */
  settings?: { use: SettingsUse; sha256: string }
}

export const CHECKS = ['drc', 'erc'] as const
export type Check = (typeof CHECKS)[number]

/** Why a saved file can't be relied on. */
export interface Doubt {
  /**
   * "changed": what it was made from is different now. "damaged": the file itself isn't the one that was made. "missing": it,
   * or what it was made from, isn't there. "unproven": nobody can tell what it was made from.
   */
  why: 'changed' | 'damaged' | 'missing' | 'unproven'
  path: string
}

/** Whether a saved file holds: nothing where it does, else all reasons why not. */
export async function doubtsAbout(files: BoardFiles, { outputs = [], sources, settings }: Proof): Promise<Doubt[]> {
  const compare = (then: readonly FileThen[], why: Doubt['why']) =>
    mapWithLimit(then, AT_ONCE, async ({ path, sha256: known }): Promise<Doubt[]> => {
      const now = await files.digest(path)
      return now === known ? [] : [{ why: now === null ? 'missing' : why, path }]
    })
  const found = [...(await compare(outputs, 'damaged')), ...(await compare(sources, 'changed'))].flat()
  if (settings && (await settingsRevision(files, settings.use)) !== settings.sha256) {
    found.push({ why: 'changed', path: KICAD_PROJECT_PATH })
  }
  return found
}

const AT_ONCE = 4

// What the receipts of outputs prove

export const proofOfOutput = ({ artifact, artifactSha256, inputs, pcbSha256 }: OutputRevision): Proof => ({
  outputs: [{ path: artifact, sha256: artifactSha256 }],
  // What a package holds may be exported again of the same board, with another date in it.
  sources: pcbSha256
    ? [{ path: PCB_PATH, sha256: pcbSha256 }, ...inputs.filter(({ path }) => path === BOM_PATH)]
    : inputs,
})

export const proofOfPicture = (receipt: PcbPreviewRevision | BoardModelRevision): Proof => ({
  outputs: [{ path: receipt.artifact, sha256: receipt.artifactSha256 }],
  sources: [{ path: receipt.source, sha256: receipt.sourceSha256 }, ...(receipt.dependencySnapshot?.files ?? [])],
})

export const proofOfSheets = ({ sheets, sourceFiles, dependencySnapshot }: SchematicPreviewContent): Proof => ({
  outputs: sheets,
  sources: [
    ...sourceFiles,
    // A project file that has appeared since would change the drawings, too.
    ...(sourceFiles.some(({ path }) => path === KICAD_PROJECT_PATH)
      ? []
      : [{ path: KICAD_PROJECT_PATH, sha256: null }]),
    ...(dependencySnapshot?.files ?? []),
  ],
})

/** Of what the router has made: it was told a PCB and its rules. Runs of earlier versions don't name these. */
export const proofOfRouting = (run: { startingPcbRevision: string; rulesSha256?: string | undefined }): Proof => ({
  sources: [{ path: PCB_PATH, sha256: run.startingPcbRevision }],
  ...(run.rulesSha256 && { settings: { use: 'routing', sha256: run.rulesSha256 } }),
})

// Checks

/** What a report of our checks says beside its findings. Whoever concludes something from it keeps this as well. */
export const CheckProof = z.object({
  /** Everything that was checked. A sheet that was missing has no digest. */
  sources: z.array(z.object({ path: z.string(), sha256: Hash.nullable() })),
  settingsSha256: Hash,
})
export type CheckProof = z.infer<typeof CheckProof>

export const proofOfCheck = (check: Check, { sources, settingsSha256 }: CheckProof): Proof => ({
  sources,
  settings: { use: check, sha256: settingsSha256 },
})

/** Whether a check of the board has compared it with its schematic. One that lacked a sheet hasn't. */
export const comparesSchematic = (proof: CheckProof | undefined): boolean =>
  proof !== undefined &&
  proof.sources.some(({ path }) => path === SCHEMATIC_PATH) &&
  proof.sources.every(({ sha256 }) => sha256 !== null)

const Findings = z
  .array(
    z.object({
      type: z.string(),
      severity: z.string(),
      description: z.string(),
      /** What is concerned, in words. */
      items: z.array(z.object({ description: z.string() })).default([]),
      excluded: z.boolean().optional(),
    }),
  )
  .default([])
const Report = z.object({
  boardSource: ReceiptBoardSource.optional(),
  /** Reports of earlier versions name nothing else that was checked. */
  pcbRevision: z.object({ sha256: Hash }).optional(),
  violations: Findings,
  unconnected_items: Findings,
  schematic_parity: Findings,
  sheets: z.array(z.object({ violations: Findings })).default([]),
  note: z.string().optional(),
})

export type OpenFinding = Omit<z.infer<typeof Findings>[number], 'excluded'>

/** How a check stands: whether its report holds, and what it leaves to do. */
export interface CheckStanding {
  doubts: Doubt[]
  /** What it has found and nobody has accepted. */
  open: OpenFinding[]
  /** What nobody has looked at, in a sentence. */
  unchecked?: string
  proof?: CheckProof
}

const REPORTS: Record<Check, string> = { drc: DRC_REPORT_PATH, erc: ERC_REPORT_PATH }

/** How the last check of a board stands. `owner` is named by the reports of a member of an assembly. */
export async function checkStanding(
  files: BoardFiles,
  check: Check,
  owner?: ReceiptBoardSource,
): Promise<CheckStanding> {
  const path = REPORTS[check]
  const text = await files.text(path)
  if (text === null) return { doubts: [{ why: 'missing', path }], open: [] }
  const content = parsed(text)
  const report = Report.safeParse(content).data
  if (!report || !isOwnedBy(report.boardSource, owner)) return { doubts: [{ why: 'unproven', path }], open: [] }
  const found = [
    ...report.unconnected_items,
    ...report.violations,
    ...report.schematic_parity,
    ...report.sheets.flatMap(({ violations }) => violations),
  ]
  const open = found.flatMap(({ excluded, ...finding }) => (excluded ? [] : [finding]))
  const proof = CheckProof.safeParse(content).data
  const pcb = report.pcbRevision && { path: PCB_PATH, sha256: report.pcbRevision.sha256 }
  const doubts = await doubtsAbout(files, proof ? proofOfCheck(check, proof) : { sources: pcb ? [pcb] : [] })
  if (!proof && doubts.length === 0) doubts.push({ why: 'unproven', path })
  return { doubts, open, unchecked: report.note, proof }
}

/**
 * One digest for everything in a project file by which a check judges: rules, severities, what the designer accepts, and the
 * rules that he has written himself. The router goes by the rules of the project file alone. It stays the same when KiCad
 * saves the file and no rule has changed.
 */
export async function settingsRevision(files: Pick<BoardFiles, 'text'>, use: SettingsUse): Promise<string> {
  const [project, own] = await Promise.all([
    files.text(KICAD_PROJECT_PATH),
    use === 'drc' ? files.text(KICAD_RULES_PATH) : null,
  ])
  const settings = parsed(project)
  const isDamaged = typeof project === 'string' && settings === undefined // then others were taken than once it is mended
  return sha256(JSON.stringify([isDamaged ? project : chosenSettings(settings, use), own ?? '']))
}

function parsed(text: string | null): unknown {
  try {
    return text === null ? undefined : JSON.parse(text)
  } catch {
    return undefined
  }
}

/** Whether a receipt names this board as its owner. Those of the board at a project's root name none. */
export const isOwnedBy = (named: ReceiptBoardSource | undefined, own: ReceiptBoardSource | undefined): boolean =>
  named?.projectId === own?.projectId &&
  named?.sourceId === own?.sourceId &&
  named?.manifestSha256 === own?.manifestSha256

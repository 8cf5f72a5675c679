import * as z from 'zod'
import { ReceiptBoardSource } from './assembly.ts'
import { count, someText } from './fields.ts'

/** A state of a board that can be compared with others: "worktree" for its files as they are now. */
export const RevisionEntry = z.object({ ref: someText, title: z.string() })
export type RevisionEntry = z.infer<typeof RevisionEntry>

/** The answer of "board_revision_list": the files as they are now first, then the others, the newest first. */
export const BoardRevisionList = z.object({
  revisions: z.array(RevisionEntry),
  /** Why others can't be told, a sentence each. */
  problems: z.array(z.string()).optional(),
})
export type BoardRevisionList = z.infer<typeof BoardRevisionList>

/** The answer of "board_revision_checkpoint". */
export const BoardCheckpoint = z.object({
  revision: RevisionEntry,
  /** False when the same files had been kept before: then it is that point. */
  created: z.boolean(),
})
export type BoardCheckpoint = z.infer<typeof BoardCheckpoint>

/** A pin of a net. */
export const NetNode = z.object({ ref: z.string(), pin: z.string().optional() })
export type NetNode = z.infer<typeof NetNode>

const nodes = z.array(NetNode)

export const ListedComponent = z.object({ ref: z.string(), value: z.string().optional() })
export type ListedComponent = z.infer<typeof ListedComponent>

/** A part that is there in both revisions. */
export const ChangedComponent = z.object({
  ref: z.string(),
  /** What has changed, in a few words each. */
  reasons: z.array(z.string()),
})
export type ChangedComponent = z.infer<typeof ChangedComponent>

export const ListedNet = z.object({ name: z.string(), nodes: nodes.optional() })
export type ListedNet = z.infer<typeof ListedNet>

export const ChangedNet = z.object({
  name: z.string(),
  addedNodes: nodes,
  removedNodes: nodes,
  before: z.object({ nodes }).optional(),
  after: z.object({ nodes }).optional(),
})
export type ChangedNet = z.infer<typeof ChangedNet>

export const BoardDiff = z.object({
  components: z.object({
    added: z.array(ListedComponent),
    removed: z.array(ListedComponent),
    changed: z.array(ChangedComponent),
  }),
  nets: z.object({ added: z.array(ListedNet), removed: z.array(ListedNet), changed: z.array(ChangedNet) }),
})
export type BoardDiff = z.infer<typeof BoardDiff>

export const BoardDiffSummary = z.object({
  added: count,
  removed: count,
  changed: count,
  /** Parts that are the same but for their places: they aren't among the changed ones. */
  moved: count,
  netsAdded: count,
  netsRemoved: count,
  netsChanged: count,
})
export type BoardDiffSummary = z.infer<typeof BoardDiffSummary>

/** The drawings of a comparison, by their paths in the board's folder. */
export const BoardDiffFiles = z.object({
  pcbStructured: someText.optional(),
  pcbOverlay: someText.optional(),
  pcbSideBySide: someText.optional(),
  schematicStructured: someText.optional(),
  schematicOverlay: someText.optional(),
  schematicSideBySide: someText.optional(),
})
export type BoardDiffFiles = z.infer<typeof BoardDiffFiles>

/** Where each board keeps its last comparison. */
export const BOARD_DIFF_PATH = 'reports/board-diff.json'
export const BOARD_DIFF_DRAWINGS = 'renders/diff/'

/** A field that others may have written in their own way: then it counts as missing. */
const sound = <Field extends z.ZodType>(field: Field) => field.optional().catch(undefined)

/**
 * The answer of "board_revision_diff", and what it leaves in the project. Any JSON object is a report: what it lacks can't be
 * shown.
 */
export const BoardDiffReport = z.object({
  /** The member of an assembly that was compared. */
  boardSource: sound(ReceiptBoardSource),
  from: sound(RevisionEntry.partial({ title: true })),
  to: sound(RevisionEntry.partial({ title: true })),
  /** False for what wasn't compared. */
  documents: sound(z.object({ pcb: z.boolean().optional(), schematic: z.boolean().optional() })),
  files: sound(BoardDiffFiles),
  summary: sound(BoardDiffSummary),
  diff: sound(BoardDiff),
  /** What couldn't be compared and why, a sentence each. */
  problems: sound(z.array(z.string())),
})
export type BoardDiffReport = z.infer<typeof BoardDiffReport>

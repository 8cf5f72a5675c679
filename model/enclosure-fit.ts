import * as z from 'zod'
import { DrawingBounds } from './board-workspace.ts'
import { BoardPlacement, edge } from './enclosure.ts'
import { anyJson, Hash } from './fields.ts'
import { StepPreview } from './mechanical.ts'
import type { PcbDisplay } from './pcb-display.ts'
import { ReplacedBoard } from './tools.ts'

// What "cad_fit" answers. Lengths are millimetres. What is told of a board is in the coordinates of its file, whatever
// belongs to a case in those of the case.

const BoardHole = z.object({
  /** Stays the same for as long as the hole is there. */
  id: z.string().optional(),
  x: z.number(),
  y: z.number(),
  diameterMm: z.number(),
  /** "slot" for one that isn't round. */
  shape: z.string(),
  drillWidthMm: z.number().optional(),
  drillHeightMm: z.number().optional(),
  /** "mounting", "unclassified", or something that no screw goes through. */
  purpose: z.string().optional(),
  /** The part that it belongs to. */
  ref: z.string().optional(),
})
export type BoardHole = z.infer<typeof BoardHole>

const BoardConnector = z.object({
  ref: z.string(),
  footprint: z.string().optional(),
  /** Whatever its name says, it lies so that only somebody outside can use it. */
  isForOutside: z.boolean().optional(),
  x: z.number(),
  y: z.number(),
  /** The side of the board to which it looks. */
  edge,
  widthMm: z.number(),
  heightMm: z.number(),
  /** Its body. */
  bounds: DrawingBounds.optional(),
  /** Where it is plugged in, as far as that is known; `centerZ` counts from the board's surface. */
  face: z.object({ bounds: DrawingBounds, heightMm: z.number(), centerZ: z.number(), source: z.string() }).optional(),
})
export type BoardConnector = z.infer<typeof BoardConnector>

/** What a case has to know of a board. */
export const BoardFeatures = z.object({
  /** Changes with the text of the board's file. */
  pcbRevision: z.string(),
  thicknessMm: z.number(),
  /** `closed` tells whether it is one closed shape. */
  outline: DrawingBounds.extend({ widthMm: z.number(), heightMm: z.number(), closed: z.boolean().optional() }),
  holes: z.array(BoardHole),
  components: z
    .array(
      z.object({
        ref: z.string(),
        x: z.number(),
        y: z.number(),
        bounds: DrawingBounds,
        heightMm: z.number(),
        bottom: z.boolean(),
      }),
    )
    .optional(),
  /** Those on the top, in older records without `components`. */
  tallParts: z.array(z.object({ ref: z.string(), bounds: DrawingBounds, heightMm: z.number() })).optional(),
  connectors: z.array(BoardConnector).optional(),
  warnings: z.array(z.string()).optional(),
})
export type BoardFeatures = z.infer<typeof BoardFeatures>

/** A board at its place in a case. */
export const CheckedBoard = z.object({ placement: BoardPlacement, features: BoardFeatures })
export type CheckedBoard = z.infer<typeof CheckedBoard>

export const EnclosureFitIssue = z.object({
  code: z.string(),
  /** "error" keeps the case from being built, "review" wants a look before it is printed. There may be others. */
  severity: z.string(),
  /** Begins with the path of its board and ": ", or of the first of two and " and ". */
  message: z.string(),
  /** Where it is. */
  regions: z
    .array(
      z.object({
        name: z.string().optional(),
        x: z.number(),
        y: z.number(),
        z: z.number(),
        width: z.number(),
        depth: z.number(),
        height: z.number(),
      }),
    )
    .optional(),
})
export type EnclosureFitIssue = z.infer<typeof EnclosureFitIssue>

export const EnclosureFitReport = z.object({
  /** "blocked" when the case can't be built like this. */
  status: z.string(),
  issues: z.array(EnclosureFitIssue),
  /** Whether the case is one solid piece. */
  geometry: z.object({ closed: z.boolean() }).optional(),
  outsideSize: z.object({ width: z.number(), depth: z.number(), height: z.number() }).optional(),
  /** Of the boards that were checked, by their paths. */
  boardRevisions: z.record(z.string(), z.string()),
})
export type EnclosureFitReport = z.infer<typeof EnclosureFitReport>

export const EnclosurePreviewResult = z.object({
  /** STL files as Base64. */
  meshes: z.object({ base: z.string().optional(), lid: z.string().optional() }).optional(),
  report: EnclosureFitReport.optional(),
  boards: z.array(CheckedBoard).optional(),
  /** Names the design, its boards and its case file as they were. */
  revision: z.string().optional(),
  /** The shape is there, its checks aren't. */
  verificationPending: z.boolean().optional(),
})
export type EnclosurePreviewResult = z.infer<typeof EnclosurePreviewResult>

/** The answers of "cad_fit", by the action that was asked for. */
export const CadFitAnswers = {
  status: z.object({
    /** As it is stored, which may be by another version. */
    design: anyJson,
    designRevision: Hash.optional(),
    /** The project's own board. */
    board: BoardFeatures.optional(),
    /** Whether boards can be edited, and whether existing cases can be worked on. */
    capabilities: z.object({ pcb: z.boolean(), cad: z.boolean() }).optional(),
  }),
  save: z.object({ designRevision: Hash.optional() }),
  check: z.object({
    report: EnclosureFitReport.optional(),
    boards: z.array(CheckedBoard).optional(),
    revision: z.string().optional(),
    /** Of the existing case. */
    sourceRevision: z.string().optional(),
    /** Where boards can be in the existing case, as far as its file shows that. */
    room: DrawingBounds.extend({ minZ: z.number(), maxZ: z.number() }).optional(),
  }),
  preview_shape: EnclosurePreviewResult,
  preview: EnclosurePreviewResult,
  /** The path of the file that holds the case and its boards. */
  build: z.object({ archive: z.string().optional() }),
  edit_board: ReplacedBoard.extend({
    /** What to know about the saved board, in sentences. */
    notes: z.array(z.string()).default([]),
  }),
  model_preview: StepPreview,
}
export type CadFitAction = keyof typeof CadFitAnswers
export type CadFitAnswer<Action extends CadFitAction> = z.infer<(typeof CadFitAnswers)[Action]>

/** A board as layouts and clearances see it. */
export interface EnclosureBoardInput extends CheckedBoard {
  /** The room that its detailed model takes, as long as that shows the board as it is. */
  modelBounds?: ModelBounds
}

export type ModelBounds = NonNullable<PcbDisplay['bounds']>

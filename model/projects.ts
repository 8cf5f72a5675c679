import * as z from 'zod'
import { AgentId } from './agents.ts'
import { dateTime, Hash, someText, text } from './fields.ts'
import { ContributionReceipt } from './sharing.ts'

export const ProjectId = someText
export type ProjectId = z.infer<typeof ProjectId>

const length = z.number().positive()

export const BoardRules = z.object({
  traceWidthMm: length.optional(),
  clearanceMm: z.number().min(0).optional(),
  viaDrillMm: length.optional(),
  viaDiameterMm: length.optional(),
})
export type BoardRules = z.infer<typeof BoardRules>

/** A board blank with drilled vias. They are the only vias that a board made from it may have. */
export const BoardTemplate = z.enum(['duraver-9055'])
export type BoardTemplate = z.infer<typeof BoardTemplate>

export const BoardSettings = z.object({
  /** Copper layers. */
  layers: z.int().min(1).max(32).default(2),
  widthMm: length.optional(),
  heightMm: length.optional(),
  rules: BoardRules.optional(),
  template: BoardTemplate.optional(),
})
export type BoardSettings = z.infer<typeof BoardSettings>

/** The manifest that the core service keeps in each project. */
export const ProjectManifest = z.object({
  schema: z.literal(1),
  id: ProjectId,
  name: someText,
  /** Present while the project is an idea draft, whose engineering tools stay locked until it is promoted. */
  ideaDraft: z.object({ requestedBuild: text(0, 12_000).optional() }).optional(),
  promotedAt: dateTime.optional(),
  createdAt: z.string(),
  updatedAt: z.string(),
  board: BoardSettings,
  /** The published revision on which each board is based. The board of a single-board project is "main". */
  contributions: z.record(z.string(), ContributionReceipt).optional(),
  /** The shared board of which this project is a copy. */
  contributionSource: ContributionReceipt.optional(),
  /** The items of each organisation's shopping list that stand for parts of this design, by the organisation's id. */
  shoppingItems: z.record(z.string(), z.array(z.string())).optional(),
  /** The board file chosen when the project was imported. The board may have changed since. */
  importedBoard: z
    .object({ path: someText, adoptedAt: z.string(), pcbSha256: Hash, schematicSha256: Hash.optional() })
    .optional(),
  /** "capacity" is an older name of "qel_router". Absent: Freerouting, falling back to "qel_router". */
  router: z.enum(['qel_router', 'capacity', 'freerouting', 'wirewright']).optional(),
  agent: z.object({ lastUsed: AgentId.optional() }).default({}),
  /** Design-rule warnings that the project accepts. */
  allowedDrcWarnings: z.array(z.string()).default([]),
})
export type ProjectManifest = z.infer<typeof ProjectManifest>

export const ProjectSummary = z.object({
  id: ProjectId,
  name: z.string(),
  /** Where the project lies on disk. */
  path: z.string(),
  createdAt: z.string(),
  updatedAt: z.string(),
  isDraft: z.boolean().optional(),
})
export type ProjectSummary = z.infer<typeof ProjectSummary>

export const FileEntry = z.object({
  path: z.string(),
  size: z.int(),
  mtime: z.string(),
  /** When an exporter wrote the file. Present only while the file is still the one that it wrote. */
  generatedAt: dateTime.optional(),
})
export type FileEntry = z.infer<typeof FileEntry>

export const ProjectDetail = ProjectSummary.extend({
  manifest: ProjectManifest,
  files: z.array(FileEntry),
  /** The imported board or its schematic, if it has been saved since: the project works on copies of them. */
  changedOriginal: z.string().optional(),
})
export type ProjectDetail = z.infer<typeof ProjectDetail>

export const CreateProjectInput = z.object({
  name: z.string().trim().pipe(text(1, 80)),
  parentDirectory: someText.optional(),
  draft: z.boolean().optional(),
})
export type CreateProjectInput = z.infer<typeof CreateProjectInput>

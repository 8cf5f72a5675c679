import { counted } from '@orvenix/common/counted'
import { WEB_APP_ORIGIN } from '@orvenix/common/addresses'
import { isBase64 } from '@orvenix/common/base64'
import * as z from 'zod'
import { count, dateTime, someText, text, url, uuid } from './fields.ts'

const MIB = 1024 * 1024
const MAX_EMBEDDED_LENGTH = 28 * MIB
const MAX_EDITABLE_BYTES = 16 * MIB

/** The start of every PNG file in Base64. */
const PNG_START = 'iVBORw0KGgo'

/** Identifies an unlisted share: whoever knows it can view the project. */
export const ShareId = z.string().regex(/^[A-Za-z0-9_-]{16,80}$/)

const boardId = text(1, 80)
const publishedRevision = text(1, 128)

/** Who can open the published snapshot of a project. */
export const ProjectShareState = z.discriminatedUnion('visibility', [
  z.strictObject({ visibility: z.literal('private') }),
  z.strictObject({
    visibility: z.literal('restricted'),
    /** The project in the cloud. */
    projectId: uuid,
    publishedAt: dateTime,
    revision: publishedRevision,
  }),
  z.strictObject({
    visibility: z.literal('unlisted'),
    shareId: ShareId,
    publishedAt: dateTime,
    revision: publishedRevision,
  }),
])
export type ProjectShareState = z.infer<typeof ProjectShareState>

/** One board of a published snapshot. */
export const SharedBoard = z.strictObject({
  id: boardId,
  name: text(1, 120),
  /** Older snapshots say only this about the source: read it through `sharedSourceLabel`. */
  sourceAvailable: z.boolean(),
  sourceState: z.enum(['pcb', 'schematic-only', 'missing', 'unavailable']).optional(),
  /** What is known of the saved 3D model, and whether the board or the file changed since its export. */
  modelState: z
    .enum(['no-model', 'unverified', 'source-changed', 'source-unchanged', 'artifact-changed', 'unavailable'])
    .optional(),
  /** What is known of the saved board check, and whether the board changed since. */
  checks: z.strictObject({
    state: z.enum(['no-report', 'unverified', 'source-changed', 'source-unchanged', 'unavailable']),
    findingCount: count.nullable(),
  }),
  model: z
    .strictObject({
      contentType: z.literal('model/gltf-binary'),
      dataBase64: text(0, 14 * MIB).refine(isBase64),
    })
    .nullish(),
  preview: z
    .strictObject({
      contentType: z.literal('image/png'),
      dataBase64: text(0, 8 * MIB).refine((data) => data.startsWith(PNG_START) && isBase64(data), {
        error: 'Expected a base64 PNG preview',
      }),
    })
    .nullable(),
})
export type SharedBoard = z.infer<typeof SharedBoard>

/** What a share publishes; also the core service's summary of a project's boards. */
export const ProjectShareSnapshot = z
  .strictObject({
    schema: z.literal('tallvine.project-share.v1'),
    name: text(1, 120),
    capturedAt: dateTime,
    boards: z.array(SharedBoard).min(1).max(128),
  })
  .refine(({ boards }) => new Set(boards.map((board) => board.id)).size === boards.length, {
    error: 'Shared board IDs must be unique',
    path: ['boards'],
  })
  .refine(({ boards }) => embeddedLength(boards) <= MAX_EMBEDDED_LENGTH, {
    error: 'Shared project previews and models exceed the size limit',
    path: ['boards'],
  })
export type ProjectShareSnapshot = z.infer<typeof ProjectShareSnapshot>

/** Tells a viewer whether the published project changed, without sending it again. */
export const SharedProjectStatus = z.strictObject({
  shareId: ShareId,
  publishedAt: dateTime,
  revision: publishedRevision,
})
export type SharedProjectStatus = z.infer<typeof SharedProjectStatus>

/** A published project as a viewer receives it. */
export const SharedProject = SharedProjectStatus.extend({ snapshot: ProjectShareSnapshot })
export type SharedProject = z.infer<typeof SharedProject>

/** The KiCad files of one board as contributors exchange them. */
export const EditableBoardFiles = z
  .strictObject({
    pcb: text(1, 10 * MIB).refine((file) => /^\s*\(kicad_pcb\s/.test(file), { error: 'Expected a KiCad PCB file' }),
    schematic: text(1, 5 * MIB)
      .refine((file) => /^\s*\(kicad_sch\s/.test(file), { error: 'Expected a KiCad schematic file' })
      .optional(),
  })
  .refine((files) => new TextEncoder().encode(JSON.stringify(files)).length <= MAX_EDITABLE_BYTES, {
    error: 'Editable board files exceed 16 MiB',
  })
export type EditableBoardFiles = z.infer<typeof EditableBoardFiles>

/** Publishes one board to a team project. */
export const ContributionUpload = z.strictObject({
  /** The board revision that the publisher knows as the latest; null when there should be none. */
  expectedRevision: uuid.nullable(),
  files: EditableBoardFiles,
  board: SharedBoard,
})
export type ContributionUpload = z.infer<typeof ContributionUpload>

/** Ties a local board to a board of a team project. */
export const ContributionReceipt = z.strictObject({
  /** The cloud that holds the team project. */
  apiOrigin: url,
  projectId: uuid,
  boardId,
  /** The board revision on which the local copy is based. */
  revision: uuid,
})
export type ContributionReceipt = z.infer<typeof ContributionReceipt>

export const ContributionBoardDownload = z.strictObject({
  projectId: uuid,
  boardId,
  name: z.string(),
  revision: uuid,
  files: EditableBoardFiles,
})
export type ContributionBoardDownload = z.infer<typeof ContributionBoardDownload>

/** What the signed-in account may do in a team project. */
export const TeamRole = z.enum(['owner', 'viewer', 'contributor'])
export type TeamRole = z.infer<typeof TeamRole>

/** The boards of one team project. */
export const ContributionBoards = z.object({
  role: TeamRole,
  boards: z.array(
    z.object({
      id: boardId,
      name: someText,
      /** The latest published revision. */
      revision: uuid.nullable(),
      publishedAt: dateTime.nullable(),
      publishedBy: z.string().nullable(),
    }),
  ),
})
export type ContributionBoards = z.infer<typeof ContributionBoards>

/** All team projects that the signed-in account can reach. */
export const TeamProjects = z.object({
  projects: z.array(
    z.object({
      id: uuid,
      name: z.string(),
      role: TeamRole,
      publishedAt: z.string().nullable(),
      /** The project on this computer that belongs to it. */
      localProjectId: z.string().nullish(),
    }),
  ),
})
export type TeamProjects = z.infer<typeof TeamProjects>

/** The link of an unlisted share. Of `appOrigin` only scheme, host and port count. */
export function sharedProjectUrl(shareId: string, appOrigin = WEB_APP_ORIGIN): string {
  return `${new URL(appOrigin).origin}/share/${ShareId.parse(shareId)}`
}

/** What there is of a shared board's source, in a few words. */
export function sharedSourceLabel(board: Pick<SharedBoard, 'sourceState' | 'sourceAvailable'>): string {
  switch (board.sourceState ?? (board.sourceAvailable ? 'pcb' : 'missing')) {
    case 'pcb':
      return 'PCB available'
    case 'schematic-only':
      return 'Schematic only'
    case 'unavailable':
      return 'Source unavailable'
    case 'missing':
      return 'PCB source missing'
  }
}

/** What the saved check of a shared board tells. It never claims that the board is good. */
export function sharedCheckLabel({ state, findingCount }: SharedBoard['checks']): string {
  switch (state) {
    case 'no-report':
      return 'No saved PCB check'
    case 'unavailable':
      return 'Check source unavailable'
    case 'unverified':
      return 'Saved report · revision unverified'
    case 'source-changed':
      return 'PCB changed since check'
    case 'source-unchanged':
      if (!findingCount) return 'PCB-only report · no listed findings'
      return counted(findingCount, 'PCB finding')
  }
}

/** What is known of the saved 3D model of a shared board. */
export function sharedModelLabel({ modelState, model }: Pick<SharedBoard, 'modelState' | 'model'>): string {
  switch (modelState) {
    case 'unavailable':
      return 'Model status unavailable'
    case 'source-changed':
      return 'PCB changed since export'
    case 'artifact-changed':
      return 'Model changed · unverified'
    case 'source-unchanged':
      return 'Saved · PCB unchanged'
    case 'unverified':
      return 'Saved · unverified'
    case 'no-model':
    case undefined:
      return model ? 'Saved · unverified' : 'No saved model'
  }
}

/** Whether a board that is shown without its 3D model has one: it would have come along had there been room. */
export const hasLargeModel = ({ modelState }: Pick<SharedBoard, 'modelState'>): boolean =>
  modelState !== undefined && modelState !== 'no-model' && modelState !== 'unavailable'

function embeddedLength(boards: SharedBoard[]): number {
  return boards.reduce(
    (sum, { preview, model }) => sum + (preview?.dataBase64.length ?? 0) + (model?.dataBase64.length ?? 0),
    0,
  )
}

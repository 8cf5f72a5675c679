/** Answers of the core service that the page uses as they come. */
import type { AgentId } from './agents.ts'
import type { BoardSourceSelection } from './assembly.ts'
import type { ProjectSummary } from './projects.ts'
import type { RouteResult } from './routing.ts'
import type { TeamRole } from './sharing.ts'
import type { Cart, PurchaseDestination } from './shopping.ts'
import type { MessageRecord, RunRecord, ThreadRecord } from './threads.ts'

export type { BomLine, BomSourceCoverage, ProjectBomSnapshot } from './bill-of-materials.ts'
export type { BomSyncSummary, Cart, CartItem, InventoryItem } from './shopping.ts'

/** What a tool gives back. It has failed when `isError` is true or `ok` is false; `text` then says why. */
export interface ToolResult {
  text?: string
  json?: unknown
  isError?: boolean
  ok?: boolean
}

/** The answer to a tool call: its result, or the job that will carry it. */
export interface ToolCallReply {
  jobId?: string
  result?: ToolResult
}

/** A thread with its runs. */
export interface ThreadDetail extends ThreadRecord {
  running: boolean
  run: RunRecord | null
  runs: RunRecord[]
}

/** An agent run in progress. */
export interface LiveRunRecord {
  runId: string
  threadId: string
  agentId: AgentId
  startedAt: string
}

export interface ChatSearchHit {
  thread: ThreadRecord
  message: MessageRecord
  snippet: string
}

export interface ChatSearchPage {
  /** Threads whose title matches. */
  titles: ThreadRecord[]
  messages: ChatSearchHit[]
  /** Missing on the last page. */
  nextOffset?: number | null
}

/** The folder that an import would create. */
export interface ImportDestination {
  path: string
  exists: boolean
}

export interface ImportedRepository {
  project: ProjectSummary
  /** Its board files. */
  boards: string[]
  /** The one that has become the working board already. */
  adoptedBoard?: string | null
}

/** Whether a saved output may be moved into the trash. */
export interface OutputTrashCheck {
  path: string
  eligible: boolean
  /** Sent back to move the file, so that only the reviewed version is moved. */
  token?: string
  reason: string
  size?: number
}

/** A file in the trash, under the path that it came from. */
export interface OutputTrashEntry {
  id: string
  path: string
  size: number
  trashedAt: string
}

/** How moving one file into the trash, or back, went. */
export interface OutputTrashResult {
  ok: boolean
  path: string
  id?: string
  reason: string
}

export interface RouteRunRecord {
  id: string
  projectId: string
  /** The four active states come first. */
  status:
    | 'queued'
    | 'running'
    | 'cancel_requested'
    | 'cancelling'
    | 'completed'
    | 'failed'
    | 'timed_out'
    | 'interrupted'
  /** The board that was routed, in a project with several. */
  board?: BoardSourceSelection
  router: string
  error?: string
  startedAt?: string
  /** The digest of the board that it began with. */
  startingPcbRevision?: string
  candidate?: { available: boolean }
  /** The digest of the routed board. */
  candidateSha256?: string
  /** Whether the candidate has become the saved board. */
  applied?: boolean
  result?: RouteResult
}

export interface CloudStatus {
  /** Whether the core service has a cloud to read from. */
  available: boolean
  signedIn: boolean
  orgs: { id: string; name: string; personal: boolean }[]
  activeOrgId?: string | null
  dashboardUrl?: string
  /** Why nothing can be changed there at the moment. What can be read is as it was last. */
  error?: string
}

export interface ShoppingList {
  /** Null while the project has none. */
  cart: Cart | null
  cartUrl?: string
}

export interface CloudDestinations {
  destinations: PurchaseDestination[]
}

export interface LocalContributionBoard {
  sourceId: string
  /** The board's id in the cloud. */
  id: string
  name: string
  /** The shared revision; null while the board's files aren't shared. */
  revision: string | null
  /** The shared revision on which the local files are based. */
  baseRevision: string | null
  publishedAt?: string | null
  publishedBy?: string | null
  canPublish: boolean
  /** Whether there are design files to publish. */
  available: boolean
}

/** How the boards of a local project stand to its team project. */
export interface LocalContributionState {
  projectId: string
  role: TeamRole
  boards: LocalContributionBoard[]
}

import type { Point } from '@orvenix/common/polygons'
import type { PlacementSession } from '../board/session.ts'
import type { ClearanceGap, ConnectedNeighbor, PlacementAnalysis, PlacementReview } from './results.ts'

/** What the placement worker does without changing a session. */
interface Questions {
  load: { text: string; name: string }
  analyze: { session: PlacementSession }
  context: { session: PlacementSession; ids: string[] }
  export: { session: PlacementSession }
}

/** What it proposes. Each works on a copy of the present session. */
interface Edits {
  /** Without ids the whole board. */
  improve: { ids: string[]; allowRotation: boolean }
  resize: { w: number; h: number; adjust: boolean }
  add: { text: string; name: string; at?: Point | undefined }
  relax: object
  space: { ids: string[]; axis: 'x' | 'y'; gap: number }
  replace: { id: string; text: string; name: string }
}

type Named<Kinds> = { [Kind in keyof Kinds]: { kind: Kind } & Kinds[Kind] }[keyof Kinds]

/** An edit that is shown before it is applied. */
export type PlacementEdit = Named<Edits>
export type PlacementJob = Named<Questions> | (PlacementEdit & { session: PlacementSession })

export interface PlacementComparison {
  /** Length of all connections. */
  before: number
  after: number
  /** The same, each net counted with its weight. */
  beforeScore: number
  afterScore: number
  /** Whether the search ended with its time. */
  timedOut: boolean
}

export interface PlacementProposal {
  session: PlacementSession
  review: PlacementReview
  analysis: PlacementAnalysis
  comparison: PlacementComparison
}

export interface PlacementContext {
  neighbors: ConnectedNeighbor[]
  gap: ClearanceGap | null
}

interface Answers extends Record<keyof Edits, PlacementProposal> {
  load: { session: PlacementSession }
  analyze: { analysis: PlacementAnalysis }
  context: { context: PlacementContext }
  export: { text: string }
}

/** The answer to a job of this kind. */
export type PlacementJobResult<Kind extends PlacementJob['kind'] = PlacementJob['kind']> = Answers[Kind]

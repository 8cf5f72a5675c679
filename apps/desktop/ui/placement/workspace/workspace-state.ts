import type { Point } from '@orvenix/common/polygons'
import type { ProjectDetail } from '@orvenix/model/projects'
import type { DraftState } from '../drafts/draft-state.ts'
import type { PlacementPart, PlacementSession } from '../geometry/board/session.ts'
import type { PlacementContext, PlacementProposal } from '../geometry/moves/jobs.ts'
import { EMPTY_ANALYSIS, type NetEdge, type PlacementAnalysis } from '../geometry/moves/results.ts'
import { expanded } from '../geometry/moves/units.ts'
import type { FootprintChoice } from '../library/footprint-choice.ts'

/** A proposal that is shown in place of the draft until the user takes or leaves it. */
export interface PlacementPreview extends Pick<PlacementProposal, 'session' | 'review' | 'comparison'> {
  label: string
}

/** What the footprint library was opened for. */
export interface LibraryRequest {
  /** The part whose footprint is to be replaced; null adds one. */
  target: string | null
  initial?: FootprintChoice
  /** Where an added part is to stand. */
  at?: Point
}

export type InspectorTab = 'parts' | 'review' | 'board'

/** What the user sets at any time, without any effect on the draft. */
export interface PlacementChoices {
  /** Filters the list of parts. */
  query: string
  inspector: InspectorTab
  inspectorOpen: boolean
  /** Over the canvas it opens at the left when it would lie on the selected parts at the right. */
  inspectorAtStart: boolean
  side: 'both' | 'F' | 'B'
  /** Whose connections are drawn: "selected", "off", the name of a net, or empty for all. */
  net: string
  /** In millimetres; 0 is off. */
  grid: number
  /** Whether parts that are moved push others away. */
  push: boolean
  mode: 'select' | 'pan' | 'area'
  /** Whether suggestions may turn parts. */
  allowRotation: boolean
  /** Whether parts move along when the board gets another size. */
  adjust: boolean
  /** The part that waits for another to change places with. */
  swap: string | null
  /** Of exact spacing, in millimetres. */
  gap: number
  axis: 'x' | 'y'
  /** In the fields for another size of the board, in millimetres. */
  width: number
  height: number
  /** Told by the canvas. */
  zoomPercent: number
  dialog: 'export' | 'copy' | 'leave' | 'replace' | 'case' | 'help' | null
  library: LibraryRequest | null
  /** Of the project that becomes the working copy. */
  copyName: string
  error: string | null
  notice: string | null
}

export interface PlacementState extends PlacementChoices, DraftState {
  /** With the project's files; null until they are known. */
  project: ProjectDetail | null
  /** What the draft was last opened from. */
  source: string
  /** What is being done, in words; empty when nothing is. */
  busy: string
  preview: PlacementPreview | null

  selection: readonly string[]
  /** Of the session on show once the `checks` are done, before that of an earlier one. */
  analysis: PlacementAnalysis
  checks: 'running' | 'done' | 'failed'
  /** The estimated connections as far as their parts still stand where they stood. */
  airwires: readonly NetEdge[]
  /** Of what is selected. */
  context: PlacementContext
  /** What the canvas is asked to bring into sight; without ids the whole board. Each request has another nonce. */
  focus: { ids: readonly string[]; nonce: number }
  zoom: { factor: number; nonce: number }
}

export const EMPTY_CONTEXT: PlacementContext = { neighbors: [], gap: null }

const INITIAL_CHOICES: PlacementChoices = {
  query: '',
  inspector: 'parts',
  inspectorOpen: true,
  inspectorAtStart: false,
  side: 'both',
  net: 'selected',
  grid: 0.25,
  push: true,
  mode: 'select',
  allowRotation: true,
  adjust: true,
  swap: null,
  gap: 1,
  axis: 'x',
  width: 30,
  height: 20,
  zoomPercent: 100,
  dialog: null,
  library: null,
  copyName: '',
  error: null,
  notice: null,
}

export const INITIAL_STATE: PlacementState = {
  ...INITIAL_CHOICES,
  project: null,
  history: null,
  savedRevision: -1,
  source: '',
  recovery: '',
  busy: '',
  preview: null,
  exported: null,
  selection: [],
  analysis: EMPTY_ANALYSIS,
  checks: 'done',
  airwires: [],
  context: EMPTY_CONTEXT,
  focus: { ids: [], nonce: 0 },
  zoom: { factor: 1, nonce: 0 },
}

/** The preview's while there is one. */
export const shownSession = ({ preview, history }: PlacementState): PlacementSession | null =>
  preview?.session ?? history?.present ?? null

/** Nothing can be edited, proposed or saved meanwhile. */
export const isBlocked = ({ busy, preview }: PlacementState): boolean => busy !== '' || preview !== null

/** The part whose fields are shown: there are none for several. */
export function singlePart(state: PlacementState): PlacementPart | undefined {
  const [id, ...more] = state.selection
  return more.length > 0 ? undefined : shownSession(state)?.parts.find((part) => part.id === id)
}

/** What is selected, with the groups to which it belongs. */
export function wholeSelection(session: PlacementSession | null, selection: readonly string[]): PlacementPart[] {
  if (!session || selection.length === 0) return []
  const ids = new Set(expanded(session, selection))
  return session.parts.filter(({ id }) => ids.has(id))
}

export const netNames = ({ edges }: PlacementAnalysis): string[] =>
  [...new Set(edges.map(({ name }) => name))].toSorted()

export function visibleEdges(
  { net, selection }: Pick<PlacementState, 'net' | 'selection'>,
  edges: readonly NetEdge[],
): readonly NetEdge[] {
  if (net === 'off') return []
  if (net === 'selected') {
    const selected = new Set(selection)
    return edges.filter(({ a, b }) => selected.has(a.id) || selected.has(b.id))
  }
  return net ? edges.filter(({ name }) => name === net) : edges
}

export function listedParts(
  session: PlacementSession | null,
  { side, query }: Pick<PlacementState, 'side' | 'query'>,
): PlacementPart[] {
  const wanted = query.toLowerCase()
  return (session?.parts ?? []).filter(
    (part) =>
      (side === 'both' || part.side === side) &&
      `${part.ref} ${part.value} ${part.footprint}`.toLowerCase().includes(wanted),
  )
}

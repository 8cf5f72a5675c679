import { record } from '@orvenix/common/record'
import {
  ASSEMBLY_MANIFEST_PATH,
  type AssemblyBoardInstance,
  type AssemblyConnection,
  BoardSourceSelection,
  type InspectedBoardSource,
  type ProjectBoardSources,
} from '@orvenix/model/assembly'
import { text } from '@orvenix/model/fields'
import * as z from 'zod'
import type { BoardRef } from '../connection/board-ref.ts'
import { isMissing } from '../connection/http-error.ts'
import type { PcbPreviewState } from './board-revisions.ts'

/** The member board that the screens of a project show, at the revision of the manifest at which it was chosen. */
export interface AssemblySelection extends BoardSourceSelection {
  projectId: string
  /** Several instances may show one source: the user has chosen this one. */
  instanceId: string
}

/** "unavailable": still declared, but its files can't be read. "stale": chosen from another revision of the manifest. */
export type AssemblySelectionState = 'owned' | 'unavailable' | 'stale'

const declaredInstances = ({ mode, assembly }: ProjectBoardSources): AssemblyBoardInstance[] =>
  (mode === 'assembly' && assembly?.instances) || []

/** An older core service can't tell of boards and knows of no assemblies: without a manifest the project has one board. */
export const hasNoBoardRoute = (error: unknown, project: { files: readonly { path: string }[] } | undefined): boolean =>
  isMissing(error) && project !== undefined && !project.files.some(({ path }) => path === ASSEMBLY_MANIFEST_PATH)

/** The declared board if its files can be read in the project. */
export function availableSource(boards: ProjectBoardSources, sourceId: string) {
  const row = boards.sources.find(({ source }) => source.id === sourceId)
  if (row?.status !== 'available' || row.source.location !== 'project') return null
  return { source: row.source, pcbSha256: row.pcbSha256 }
}

/** The chosen board, unless the assembly has changed since or the board's files can't be read. */
export function selectedSource(boards: ProjectBoardSources, projectId: string, board: BoardSourceSelection) {
  const isCurrent =
    boards.projectId === projectId && boards.mode === 'assembly' && boards.manifestSha256 === board.manifestSha256
  return isCurrent ? availableSource(boards, board.sourceId) : null
}

/** The chosen member. One whose files lie elsewhere stands for the root, where nothing is made for it. */
export function memberBoard(boards: ProjectBoardSources, { sourceId, manifestSha256 }: BoardSourceSelection): BoardRef {
  const source = boards.sources.find((row) => row.source.id === sourceId)?.source
  return {
    projectId: boards.projectId,
    directory: source?.location === 'project' ? source.directory : '.',
    selection: { sourceId, manifestSha256 },
  }
}

/** Whether a receipt or a tool's answer names this board, at the same revision of the manifest. */
export function namesBoard(owner: unknown, projectId: string, board: BoardSourceSelection): boolean {
  const named = record(owner)
  return (
    named?.projectId === projectId && named.sourceId === board.sourceId && named.manifestSha256 === board.manifestSha256
  )
}

export function captureAssemblySelection(boards: ProjectBoardSources, instanceId: string): AssemblySelection | null {
  const { projectId, manifestSha256 } = boards
  const instance = declaredInstances(boards).find(({ id }) => id === instanceId)
  return instance && manifestSha256 ? { projectId, instanceId, sourceId: instance.sourceId, manifestSha256 } : null
}

export function assemblySelectionState(
  boards: ProjectBoardSources,
  { projectId, instanceId, sourceId, manifestSha256 }: AssemblySelection,
): AssemblySelectionState {
  const isCurrent =
    boards.projectId === projectId &&
    boards.manifestSha256 === manifestSha256 &&
    declaredInstances(boards).some((instance) => instance.id === instanceId && instance.sourceId === sourceId)
  if (!isCurrent) return 'stale'
  return availableSource(boards, sourceId) ? 'owned' : 'unavailable'
}

/** The same choice once the assembly is declared anew, if it still means the same board in the same folder. */
export function renewedAssemblySelection(
  before: ProjectBoardSources,
  now: ProjectBoardSources,
  selection: AssemblySelection,
): AssemblySelection | null {
  const { sourceId } = selection
  const renewed = captureAssemblySelection(now, selection.instanceId)
  const folder = availableSource(now, sourceId)?.source.directory
  const isSame = folder !== undefined && folder === availableSource(before, sourceId)?.source.directory
  return assemblySelectionState(before, selection) === 'owned' && renewed?.sourceId === sourceId && isSame
    ? renewed
    : null
}

/** A saved choice, if it still holds. For a "review" it also holds for a board whose files are missing. */
export function restoreAssemblySelection(
  boards: ProjectBoardSources,
  saved: unknown,
  purpose: 'owned' | 'review' = 'owned',
): AssemblySelection | null {
  const { projectId, instanceId, sourceId, manifestSha256 } = record(saved) ?? {}
  const board = BoardSourceSelection.safeParse({ sourceId, manifestSha256 }).data
  if (!board || typeof projectId !== 'string' || typeof instanceId !== 'string') return null
  const selection = { projectId, instanceId, ...board }
  const state = assemblySelectionState(boards, selection)
  return state === 'owned' || (state === 'unavailable' && purpose === 'review') ? selection : null
}

/** The choice of a source where no instance is named: the earlier choice if it shows this source, else the first instance. */
export function captureAssemblySourceSelection(
  boards: ProjectBoardSources,
  sourceId: string,
  previous?: unknown,
): AssemblySelection | null {
  const earlier = restoreAssemblySelection(boards, previous)
  if (earlier?.sourceId === sourceId) return earlier
  const instance = declaredInstances(boards).find((candidate) => candidate.sourceId === sourceId)
  return instance ? restoreAssemblySelection(boards, captureAssemblySelection(boards, instance.id)) : null
}

/** Goes round the boards that wait for a review, each source once. */
export function nextAssemblyReviewSelection(
  boards: ProjectBoardSources,
  pendingSourceIds: readonly string[],
  current?: AssemblySelection | null,
): AssemblySelection | null {
  const pending = new Map<string, string>()
  for (const { id, sourceId } of declaredInstances(boards)) {
    if (pendingSourceIds.includes(sourceId) && !pending.has(sourceId)) pending.set(sourceId, id)
  }
  const holds = current && assemblySelectionState(boards, current) !== 'stale'
  const position = holds ? [...pending.keys()].indexOf(current.sourceId) : -1
  const next = [...pending.values()][(position + 1) % pending.size]
  return next === undefined ? null : captureAssemblySelection(boards, next)
}

/** The sources that can't be used or whose PCB drawing is out of date. The states are those of their drawings. */
export function assemblySourcesToReview(
  boards: ProjectBoardSources,
  previewStates: Readonly<Record<string, PcbPreviewState | undefined>>,
): string[] {
  return boards.sources
    .filter(({ source, status }) => {
      const preview = previewStates[source.id]
      return status !== 'available' || preview === 'source-changed' || preview === 'artifact-changed'
    })
    .map(({ source }) => source.id)
}

const mapCoordinate = z.number().min(-1_000_000).max(1_000_000)

/** Where the user has put a board's card on the map. These are pixels of the map, never a place in the product. */
export const AssemblyMapPosition = z.object({
  units: z.literal('canvas-px'),
  /** What the instance showed then. Once it shows another board, the position no longer counts. */
  sourceId: text(1, 80),
  x: mapCoordinate,
  y: mapCoordinate,
})
export type AssemblyMapPosition = z.infer<typeof AssemblyMapPosition>

export const parseAssemblyMapPosition = (value: unknown): AssemblyMapPosition | null =>
  AssemblyMapPosition.safeParse(value).data ?? null

/** Under this key the UI store keeps the card positions of a project. `endpoint` is the core service's base URL. */
export const assemblyMapLayoutKey = (endpoint: string, projectId: string): string =>
  JSON.stringify([endpoint, projectId])

/** The saved card positions that still count, by instance. */
export function restoreAssemblyMapLayout(
  boards: ProjectBoardSources,
  saved: unknown,
): Record<string, AssemblyMapPosition> {
  const layout = record(saved) ?? {}
  const positions = declaredInstances(boards).flatMap(({ id, sourceId }) => {
    const position = Object.hasOwn(layout, id) ? parseAssemblyMapPosition(layout[id]) : null
    return position?.sourceId === sourceId ? [[id, position] as const] : []
  })
  return Object.fromEntries(positions)
}

/** The card of one board instance on the map. */
export interface AssemblyNode {
  instance: AssemblyBoardInstance
  source?: InspectedBoardSource
  x: number
  y: number
  width: number
  height: number
}

export interface AssemblyLink {
  connection: AssemblyConnection
  a: AssemblyNode
  b: AssemblyNode
}

export interface AssemblyScene {
  nodes: AssemblyNode[]
  links: AssemblyLink[]
  bounds: { x: number; y: number; width: number; height: number }
}

const CARD = { width: 270, height: 200 }
const COLUMNS = 3
const GAP = { x: 20, y: 30 }
const MARGIN = 24

/** The map of an assembly: its boards as cards, and what connects them. */
export function assemblyScene(boards: ProjectBoardSources, layout?: unknown): AssemblyScene {
  const { mode, assembly, sources } = boards
  if (mode !== 'assembly' || !assembly) throw new Error('An explicit assembly declaration is required')
  const saved = new Map(Object.entries(restoreAssemblyMapLayout(boards, layout)))
  const sourcesById = new Map(sources.map((row) => [row.source.id, row]))
  const nodes = assembly.instances.map((instance, index) => {
    const { x, y } = saved.get(instance.id) ??
      instance.presentation ?? {
        x: (index % COLUMNS) * (CARD.width + GAP.x),
        y: Math.floor(index / COLUMNS) * (CARD.height + GAP.y),
      }
    return { instance, source: sourcesById.get(instance.sourceId), x, y, ...CARD }
  })
  const nodesById = new Map(nodes.map((node) => [node.instance.id, node]))
  const nodeOf = (instanceId: string) => {
    const node = nodesById.get(instanceId)
    if (!node) throw new Error('A connection endpoint is not declared')
    return node
  }
  const links = assembly.connections.map((connection) => ({
    connection,
    a: nodeOf(connection.a.instanceId),
    b: nodeOf(connection.b.instanceId),
  }))
  const x = Math.min(...nodes.map((node) => node.x)) - MARGIN
  const y = Math.min(...nodes.map((node) => node.y)) - MARGIN
  const right = Math.max(...nodes.map((node) => node.x)) + CARD.width + MARGIN
  const bottom = Math.max(...nodes.map((node) => node.y)) + CARD.height + MARGIN
  return { nodes, links, bounds: { x, y, width: right - x, height: bottom - y } }
}

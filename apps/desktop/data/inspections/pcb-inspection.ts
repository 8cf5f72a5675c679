import { record } from '@orvenix/common/record'
import { BoardSourceSelection } from '@orvenix/model/assembly'
import {
  PcbInspection,
  type PcbInspectionQuery,
  PcbPartPosition,
  type StaleCopper,
} from '@orvenix/model/pcb-inspection'
import { PCB_SVG_COORDINATE_SYSTEM } from '@orvenix/model/receipts'
import * as z from 'zod'
import type { CoreClient } from '../connection/client.ts'
import { pcbToolJson, pcbToolJsonForSource } from './tool-reply.ts'

/** Whoever reads a list judges its rows: a core service of another version may know less of them. */
const OpenInspection = PcbInspection.extend({ results: z.record(z.string(), z.unknown()) })

type ListKind = keyof PcbInspection['results']

/** Inspects a saved PCB: the root board's, or that of the chosen board. The answer is as the tool gave it. */
export const callPcbInspect = (
  client: Pick<CoreClient, 'callTool'>,
  projectId: string,
  query: Omit<PcbInspectionQuery, 'limitPerKind'>,
  board?: BoardSourceSelection,
) => client.callTool('pcb_inspect', { projectId, board, ...query, limitPerKind: 200 })

/** A list of the inspection: parts ("components") or copper and outlines ("board_geometry"). */
export interface InspectedRows {
  sourceSha256: string
  rows: unknown[]
  /** What else the inspection says of the list, unchecked. */
  returned: unknown
  total: unknown
  truncated: unknown
}

/** One list of a "pcb_inspect" answer; null when the answer isn't an inspection in the form that is read here. */
export function inspectedRows(reply: unknown, kind: ListKind): InspectedRows | null {
  const inspection = OpenInspection.safeParse(pcbToolJson(reply)).data
  const list = record(inspection?.results[kind])
  if (!inspection || !list || !Array.isArray(list.rows)) return null
  const { rows, returned, total, truncated } = list
  return { sourceSha256: inspection.revision, rows: rows as unknown[], returned, total, truncated }
}

export interface PcbPartInspection {
  /** The PCB in which the parts were found. */
  sourceSha256: string
  parts: PcbPartPosition[]
  /** There are more parts than these. */
  truncated: boolean
}

/** Asks for the parts of a board, for those near a point, or for a single one. */
export async function inspectPcbParts(
  client: Pick<CoreClient, 'callTool'>,
  projectId: string,
  { near, reference }: Pick<PcbInspectionQuery, 'near'> & { reference?: string } = {},
  selection?: BoardSourceSelection | null,
): Promise<PcbPartInspection> {
  const board = selection ? BoardSourceSelection.parse(selection) : undefined
  const references = reference ? [reference] : undefined
  const reply = await callPcbInspect(client, projectId, { kinds: ['components'], near, references }, board)
  return parsePcbPartInspection(pcbToolJsonForSource(reply, projectId, board))
}

export function parsePcbPartInspection(reply: unknown): PcbPartInspection {
  const components = inspectedRows(reply, 'components')
  if (!components) throw new Error('A saved PCB inspection is required before positioning parts.')
  const parts = z.array(PcbPartPosition).parse(components.rows)
  if (new Set(parts.map(({ ref }) => ref)).size < parts.length) {
    throw new Error('Duplicate part references need resolving before positioning parts.')
  }
  return { sourceSha256: components.sourceSha256, parts, truncated: components.truncated === true }
}

const NUMBER = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i
const MAX_COORDINATE = 10_000
const MAX_ROTATION = 360_000

/** The position that somebody has typed, its rotation brought into one turn; null when it can't be meant. */
export function parsePartPositionInput(typed: { x: string; y: string; rotation: string }) {
  const [x, y, rotation] = [typed.x, typed.y, typed.rotation].map((text) =>
    NUMBER.test(text.trim()) ? Number(text) : Number.NaN,
  ) as [number, number, number]
  const isPossible =
    Math.abs(x) <= MAX_COORDINATE && Math.abs(y) <= MAX_COORDINATE && Math.abs(rotation) <= MAX_ROTATION
  return isPossible ? { x, y, rotation: ((rotation % 360) + 360) % 360 } : null
}

/** What moving a part has done to the copper around it. */
export function pcbPlacementWarnings(reply: unknown): { affectedCopper: number; possibleShorts: number } {
  const nets = Object.values(record(pcbToolJson(reply).staleCopper) ?? {}).map(record)
  const sum = (name: keyof StaleCopper) =>
    nets
      .map((net) => net?.[name])
      .filter((value): value is number => Number.isFinite(value) && Number(value) > 0)
      .reduce((total, value) => total + value, 0)
  return { affectedCopper: sum('staleCount'), possibleShorts: sum('shortedCount') }
}

const COORDINATE_SYSTEM = new RegExp(`\\sdata-tallvine-coordinate-system=(["'])${PCB_SVG_COORDINATE_SYSTEM}\\1`)

/** Whether the units of a PCB drawing are the board's own millimetres. */
export function pcbSvgHasNativeCoordinates(svg: string): boolean {
  const [root = ''] = /<svg\b[^>]*>/i.exec(svg) ?? []
  return COORDINATE_SYSTEM.test(root)
}

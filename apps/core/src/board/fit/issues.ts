import { type Box, grown } from '@orvenix/common/polygons'
import type { EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import { matingAllowance, type EnclosureDesign, type MechanicalBox } from '@orvenix/model/enclosure'
import { placeBoard, type PlacedBoard } from '../case/placed-board.ts'
import type { Room } from '../draw/part-boxes.ts'
import type { DesignBoard } from './design-plan.ts'

/** A design with its boards where they lie in the case. */
export interface FitQuestion {
  design: EnclosureDesign
  boards: SeenBoard[]
  inner: Box
  /** How near things may come to each other. */
  clearance: number
}

export interface SeenBoard extends DesignBoard {
  path: string
  placed: PlacedBoard
  /** The board itself and its parts, in the case. */
  rooms: NamedRoom[]
}

export interface NamedRoom extends Room {
  name: string
}

/** A connector among those of all boards. */
export const portName = (path: string, ref: string): string => `${path} ${ref}`

export function fitQuestion(design: EnclosureDesign, boards: DesignBoard[]): FitQuestion {
  const { x, y, width, depth, clearance } = design.space
  return {
    design,
    inner: { minX: x, minY: y, maxX: x + width, maxY: y + depth },
    clearance: clearance + matingAllowance(design),
    boards: boards.map((board) => {
      const placed = placeBoard(board.features, board.placement)
      const at = (name: string, box: Box, low: number, high: number): NamedRoom => {
        const { minX, minY, maxX, maxY } = box
        return { name, minX, minY, maxX, maxY, minZ: placed.z + low, maxZ: placed.z + high }
      }
      return {
        ...board,
        path: board.placement.path,
        placed,
        rooms: [
          at('Board', placed.outline, 0, placed.thicknessMm),
          ...placed.parts.map(({ ref, room }) => at(ref, room, room.minZ, room.maxZ)),
        ],
      }
    }),
  }
}

export const issue = (
  severity: 'error' | 'review',
  code: string,
  message: string,
  rooms: NamedRoom[] = [],
): EnclosureFitIssue => ({
  code,
  severity,
  message,
  ...(rooms.length > 0 && { regions: rooms.slice(0, MOST_REGIONS).map(regionOf) }),
})

const MOST_REGIONS = 20

const regionOf = ({ name, minX, minY, minZ, maxX, maxY, maxZ }: NamedRoom): MechanicalBox => ({
  name,
  x: minX,
  y: minY,
  z: minZ,
  width: maxX - minX,
  depth: maxY - minY,
  height: maxZ - minZ,
})

export const roomOf = ({ name, x, y, z, width, depth, height }: MechanicalBox): NamedRoom => ({
  name,
  minX: x,
  minY: y,
  minZ: z,
  maxX: x + width,
  maxY: y + depth,
  maxZ: z + height,
})

const SLACK = 1e-3

/** Whether two rooms come nearer to each other than `gap` on all three axes. */
export function tooNear(a: Room, b: Room, gap: number): boolean {
  const { minX, minY, maxX, maxY } = grown(b, gap - SLACK)
  return (
    a.minX < maxX &&
    a.maxX > minX &&
    a.minY < maxY &&
    a.maxY > minY &&
    a.minZ < b.maxZ + gap - SLACK &&
    a.maxZ > b.minZ - gap + SLACK
  )
}

/** The rooms of two lists that come too near to each other, the first list's ones. */
export function clashes(some: NamedRoom[], others: NamedRoom[], gap: number): { found: NamedRoom[]; pair: string } {
  const found = new Set<NamedRoom>()
  let pair = ''
  for (const one of some) {
    for (const other of others) {
      if (!tooNear(one, other, gap)) continue
      pair ||= `${one.name} and ${other.name}`
      found.add(one)
    }
  }
  return { found: [...found], pair }
}

export const mm = (value: number): string => String(Math.round(value * 100) / 100)

import { boardVersion, moveOutlines, pose, setPose, turnItems } from '@orvenix/common/kicad/pose'
import { patch, parse, type KicadList } from '@orvenix/common/kicad/tree'
import { type WrittenBoard, withLists, writtenBoard } from './last-board.ts'
import { notOne, numberedName } from '../part-names.ts'
import { referenceOf } from '../scene.ts'
import { FOOTPRINTS, mentions, readList, textIn, type WrittenList } from './written-lists.ts'

export interface PartPlacement {
  reference: string
  position: { x: number; y: number }
  /** Degrees; without them, the part stays turned as it is. */
  rotation?: number | undefined
}

/** A board after some of its parts were moved. */
export interface PlacedParts extends WrittenBoard {
  /** The footprints that have moved, as they were and as they are. */
  moved: { reference: string; from: KicadList; to: KicadList; written: WrittenList }[]
}

/** As KiCad writes them: to a millionth of a millimetre. */
const DECIMALS = 6

/**
 * Puts some parts of a board at new places, with everything that belongs to them. Every other byte of its file stays, and
 * only these parts are read. A reference that several parts share is refused without its number.
 */
export function placeParts(data: Buffer, placements: PartPlacement[]): PlacedParts {
  const before = writtenBoard(data)
  const version = boardVersion(before.lists.filter(({ name }) => name === 'version').map(readList))
  const parts = before.lists.filter(({ name }) => FOOTPRINTS.has(name))
  const places = new Map<WrittenList, WrittenList>()
  const partsCalled = (reference: string) =>
    parts.flatMap((part) => {
      if (!mayBeCalled(part, reference)) return []
      const text = textIn(part)
      const from = parse(text)
      return referenceOf(from) === reference ? [{ part, text, from }] : []
    })
  const moved = placements.map(({ reference, position, rotation }) => {
    const numbered = numberedName(reference)
    const found = numbered
      ? partsCalled(numbered.ref).slice(numbered.number - 1, numbered.number)
      : partsCalled(reference)
    const [one] = found
    if (!one || found.length > 1) throw new Error(notOne(reference, found.length))
    const { part, text, from } = one
    const to = structuredClone(from)
    const old = pose(from)
    const now = { ...position, angle: rotation ?? old.angle }
    setPose(to, now, version, DECIMALS)
    moveOutlines(to, old, now, DECIMALS)
    if (now.angle !== old.angle) turnItems(to, ['pad', 'property', 'fp_text'], now.angle - old.angle)
    const placed = Buffer.from(patch(text, from, to))
    const written = { name: part.name, data: placed, start: 0, end: placed.length }
    places.set(part, written)
    return { reference, from, to, written }
  })
  return { ...withLists(before, places), moved }
}

/** Without a backslash, a name stands in the file as it is. */
const mayBeCalled = (part: WrittenList, reference: string) => mentions(part, reference) || mentions(part, '\\')

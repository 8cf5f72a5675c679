import type { BoardPart, DrawingBounds, ListedPartLink, ProjectBoard } from '@orvenix/model/board-workspace'
import { netName } from '@orvenix/model/net-names'
import type { PartEndpoint } from '@orvenix/model/part-links'
import { PCB_PATH } from '@orvenix/model/project-files'
import { type PinKind, type PinMapCheck, sameEndpoint } from '@orvenix/model/pin-map'
import type { Point } from '../../drawings/viewer/svg-geometry.ts'

/** From a point of the left board to one of the right board, each in its own millimetres. */
export interface PairLine {
  id: string
  tone: 'linked' | 'review' | 'missing' | 'draft' | PinKind
  left: Point
  right: Point
  selected?: boolean
  label?: string
}

export const centerOf = ({ minX, minY, maxX, maxY }: DrawingBounds): Point => ({
  x: (minX + maxX) / 2,
  y: (minY + maxY) / 2,
})

export const boardFileLabel = (path: string): string =>
  path.slice(path.lastIndexOf('/') + 1).replace(/\.kicad_pcb$/i, '')

/** By its path. The boards of an assembly have files of the same name: one that is missing is called after its folder. */
export function boardNameOf(path: string, boards: readonly ProjectBoard[]): string {
  const [file, folder] = path.split('/').toReversed()
  return (
    boards.find((board) => board.path === path)?.name ?? (file === PCB_PATH && folder ? folder : boardFileLabel(path))
  )
}

/** A board's name, with its path when another has the same name. */
export function boardPickerLabel({ name, path }: ProjectBoard, boards: readonly ProjectBoard[]): string {
  return boards.some((other) => other.name === name && other.path !== path) ? `${name} · ${path}` : name
}

/** The first connection of a part, and the part at its other end. */
export function partLinkPeer<Link extends { a: PartEndpoint; b: PartEndpoint }>(
  links: readonly Link[],
  endpoint: PartEndpoint,
): { link: Link; peer: PartEndpoint } | null {
  for (const link of links) {
    if (sameEndpoint(link.a, endpoint)) return { link, peer: link.b }
    if (sameEndpoint(link.b, endpoint)) return { link, peer: link.a }
  }
  return null
}

const LINK_TONES = { current: 'linked', 'needs-review': 'review', missing: 'missing' } as const

/** Saved connections between the two boards, from part to part. */
export function pairLinkLines(
  links: readonly Pick<ListedPartLink, 'id' | 'a' | 'b' | 'state'>[],
  leftBoard: string,
  rightBoard: string,
  leftParts: readonly BoardPart[],
  rightParts: readonly BoardPart[],
  selectedId: string | null,
): PairLine[] {
  const [leftByRef, rightByRef] = [leftParts, rightParts].map((parts) => new Map(parts.map((part) => [part.ref, part])))
  return links.flatMap(({ id, a, b, state }) => {
    const isForward = a.boardPath === leftBoard && b.boardPath === rightBoard
    const isBackward = b.boardPath === leftBoard && a.boardPath === rightBoard
    if (!isForward && !isBackward) return []
    const left = leftByRef?.get((isForward ? a : b).ref)
    const right = rightByRef?.get((isForward ? b : a).ref)
    if (!left || !right) return []
    const ends = { left: centerOf(left.bounds), right: centerOf(right.bounds) }
    return [{ id, tone: LINK_TONES[state], ...ends, ...(id === selectedId && { selected: true }) }]
  })
}

/** The pins of two parts that are joined, from pad to pad. */
export function pairPinLines(
  { rows }: Pick<PinMapCheck, 'rows'>,
  sourceIsLeft: boolean,
  source: BoardPart | undefined,
  target: BoardPart | undefined,
): PairLine[] {
  const [sourcePads, targetPads] = [firstPads(source), firstPads(target)]
  return rows.flatMap(({ a, b, aNet, kind }) => {
    const [from, to] = [sourcePads.get(a), targetPads.get(b)]
    if (!from || !to) return []
    const [left, right] = sourceIsLeft ? [from, to] : [to, from]
    return [{ id: `pin:${a}:${b}`, tone: kind, left, right, ...(aNet && { label: netName(aNet) }) }]
  })
}

function firstPads(part: BoardPart | undefined): Map<string, Point> {
  // Of a pin with several pads the first is meant, so it is entered last.
  return new Map(part?.pads.toReversed().map(({ pin, bounds }) => [pin, centerOf(bounds)]))
}

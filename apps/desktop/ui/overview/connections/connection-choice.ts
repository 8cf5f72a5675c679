import type { ListedPartLink, ProjectBoard } from '@orvenix/model/board-workspace'
import type { PartEndpoint } from '@orvenix/model/part-links'
import { sameEndpoint } from '@orvenix/model/pin-map'
import { partLinkPeer } from '../pairs/part-lines.ts'

export type SideName = 'left' | 'right'
type Sides<T> = Record<SideName, T>

export const otherSide = (side: SideName): SideName => (side === 'left' ? 'right' : 'left')

/** What the user has chosen, and what follows from it without a look at the boards. */
export interface Choice {
  /** The boards on show; none until it is known which there are. */
  boards: Sides<string | null>
  refs: Sides<string | null>
  /** Where the part is that is being connected; the other side has its partner. */
  sourceSide: SideName
  /** The saved connection on show. */
  linkId: string | null
  /** The source's pin that waits for its partner. */
  activePin: string | null
}

export const NOTHING_CHOSEN: Choice = {
  boards: { left: null, right: null },
  refs: { left: null, right: null },
  sourceSide: 'left',
  linkId: null,
  activePin: null,
}

type Ends = Pick<ListedPartLink, 'id' | 'a' | 'b'>

/** The boards of the first saved connection, else the one last looked at beside another one. */
export function defaultBoards(
  boards: readonly ProjectBoard[],
  links: readonly Ends[],
  remembered: string | undefined,
): Choice['boards'] {
  const isKnown = (path: string | undefined) => boards.some((board) => board.path === path)
  const linked = links.find(({ a, b }) => isKnown(a.boardPath) && isKnown(b.boardPath))
  if (linked) return { left: linked.a.boardPath, right: linked.b.boardPath }
  const left = (isKnown(remembered) ? remembered : boards[0]?.path) ?? null
  return { left, right: boards.find(({ path }) => path !== left)?.path ?? left }
}

export const endOn = ({ boards, refs }: Pick<Choice, 'boards' | 'refs'>, side: SideName): PartEndpoint | null => {
  const [boardPath, ref] = [boards[side], refs[side]]
  return boardPath !== null && ref !== null ? { boardPath, ref } : null
}

/** The saved connection of two parts, whichever of them it begins at. */
export const linkBetween = <Link extends Ends>(
  links: readonly Link[],
  one: PartEndpoint | null,
  other: PartEndpoint | null,
): Link | null =>
  links.find(
    ({ a, b }) => (sameEndpoint(a, one) && sameEndpoint(b, other)) || (sameEndpoint(a, other) && sameEndpoint(b, one)),
  ) ?? null

/** Begins at a part. One that is connected already brings its partner into sight. */
export function withSource(choice: Choice, links: readonly Ends[], side: SideName, ref: string): Choice {
  const other = otherSide(side)
  const boardPath = choice.boards[side]
  const found = boardPath === null ? null : partLinkPeer(links, { boardPath, ref })
  return {
    ...choice,
    activePin: null,
    sourceSide: side,
    linkId: found?.link.id ?? null,
    boards: found ? { ...choice.boards, [other]: found.peer.boardPath } : choice.boards,
    refs: { ...choice.refs, [side]: ref, [other]: found?.peer.ref ?? null },
  }
}

export function withTarget(choice: Choice, links: readonly Ends[], ref: string | null): Choice {
  const side = otherSide(choice.sourceSide)
  const chosen = { ...choice, activePin: null, refs: { ...choice.refs, [side]: ref } }
  const link = ref === null ? null : linkBetween(links, endOn(chosen, choice.sourceSide), endOn(chosen, side))
  return { ...chosen, linkId: link?.id ?? null }
}

/** Shows another board in place of one. Its part goes with it, so the other side's part is the one to begin at. */
export function withBoard(choice: Choice, side: SideName, path: string): Choice {
  return {
    ...choice,
    activePin: null,
    linkId: null,
    sourceSide: otherSide(side),
    boards: { ...choice.boards, [side]: path },
    refs: { ...choice.refs, [side]: null },
  }
}

/** Looks for the partner on another board. */
export function withTargetBoard(choice: Choice, path: string): Choice {
  const side = otherSide(choice.sourceSide)
  return {
    ...choice,
    activePin: null,
    linkId: null,
    boards: { ...choice.boards, [side]: path },
    refs: { ...choice.refs, [side]: null },
  }
}

/** Shows both ends of a connection, whether it is saved or only declared or suggested. */
export function withLink(
  choice: Choice,
  links: readonly Ends[],
  { id, a, b }: Partial<Ends> & Omit<Ends, 'id'>,
): Choice {
  return {
    ...choice,
    activePin: null,
    sourceSide: 'left',
    boards: { left: a.boardPath, right: b.boardPath },
    refs: { left: a.ref, right: b.ref },
    linkId: links.some((link) => link.id === id) ? (id ?? null) : null,
  }
}

export function withPeer(choice: Choice, { id, a, b }: Ends): Choice {
  const side = otherSide(choice.sourceSide)
  const peer = sameEndpoint(a, endOn(choice, choice.sourceSide)) ? b : a
  return {
    ...choice,
    activePin: null,
    linkId: id,
    boards: { ...choice.boards, [side]: peer.boardPath },
    refs: { ...choice.refs, [side]: peer.ref },
  }
}

export const withNothing = (choice: Choice): Choice => ({
  ...choice,
  activePin: null,
  linkId: null,
  refs: { left: null, right: null },
})

import { mountAtHole } from '@orvenix/common/board-in-case'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { CheckedBoard } from '@orvenix/model/enclosure-fit'
import { mountingCandidates } from './board-files.ts'

interface Place {
  x: number
  y: number
}

/** A post this close to a hole belongs to it. */
export const isSamePlace = (post: Place, hole: Place): boolean => Math.hypot(post.x - hole.x, post.y - hole.y) < 0.05

/** Whether the hole for which a post would be made like this has one. */
export const hasPost = ({ mounts }: EnclosureDesign, post: ReturnType<typeof mountAtHole>): boolean =>
  mounts.some(
    (mount) =>
      isSamePlace(mount, post) ||
      (post.holeId !== undefined && mount.holeId === post.holeId && mount.boardPath === post.boardPath),
  )

/** Moves the posts that belong to holes below these, however the boards lie now. */
export function alignEnclosureMounts(design: EnclosureDesign, boards: readonly CheckedBoard[]): EnclosureDesign {
  const mounts = design.mounts.map((mount) => {
    const board = boards.find(({ placement }) => placement.path === mount.boardPath)
    const hole = board?.features.holes.find(({ id }) => id !== undefined && id === mount.holeId)
    if (!board || !hole) return mount
    const { x, y, height } = mountAtHole(board, hole, design.space.floor)
    return { ...mount, x, y, height }
  })
  return { ...design, mounts }
}

/** Ties posts to the holes below which they stand, where there is no doubt which one it is. */
export function linkEnclosureMounts(design: EnclosureDesign, boards: readonly CheckedBoard[]): EnclosureDesign {
  const places = boards.flatMap((board) =>
    mountingCandidates(board.features).flatMap((hole) => (hole.id ? mountAtHole(board, hole, design.space.floor) : [])),
  )
  const mounts = design.mounts.map((mount) => {
    if (mount.boardPath || mount.holeId) return mount
    const [place, ...others] = places.filter((hole) => mount.diameter <= hole.diameter && isSamePlace(mount, hole))
    return place && others.length === 0 ? { ...mount, boardPath: place.boardPath, holeId: place.holeId } : mount
  })
  return { ...design, mounts }
}

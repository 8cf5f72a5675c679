import { mountAtHole, placeRect } from '@orvenix/common/board-in-case'
import type { FitRegion } from '../../mechanical/scene/model-source.ts'
import type { HoleMarker } from '../../mechanical/scene/scene-types.ts'
import type { ViewportInsets } from '../../mechanical/scene/viewport-frame.ts'
import { type DesignerState, type FitReviewTarget, mountingBoards } from '../design/designer-state.ts'
import { reviewTarget } from '../fit/review-focus.ts'
import { mountingCandidates } from '../geometry/board-files.ts'
import { isSamePlace } from '../geometry/mounts.ts'
import { flipBox, flipPoint } from './case-frame.ts'

// What is drawn over the models, as the scene shows it.

const isReviewing = ({ advanced, focusedIssue, reviewOpen }: DesignerState): boolean =>
  focusedIssue !== null && (advanced || reviewOpen)

/** The place of the issue that is looked at, if it has one. */
export function reviewedPlace(state: DesignerState): FitReviewTarget | null {
  const { focusedIssue, focusedTarget } = state
  return focusedIssue && isReviewing(state) ? (focusedTarget ?? reviewTarget(state, focusedIssue)) : null
}

/** Whether a place lies under a board, which hides it from above. */
export const isUnderBoard = (state: DesignerState, { regions }: FitReviewTarget): boolean =>
  mountingBoards(state).some(({ placement, features }) => {
    const { minX, minY, maxX, maxY } = placeRect(placement, features.outline)
    return regions.every(({ x, y, z, width, depth, height }) => {
      const [middleX, middleY] = [x + width / 2, y + depth / 2]
      const isBeneath = middleX > minX && middleX < maxX && middleY > minY && middleY < maxY
      return isBeneath && z + height < placement.z + features.thicknessMm / 2
    })
  })

const ON_SURFACES = ['shell-surface', 'shell-clearance']

/** Where something doesn't fit: of the issue that is looked at, or else of all that block. */
export function riskRegions(state: DesignerState): FitRegion[] {
  const { report, showRisks } = state
  if (!showRisks) return []
  const regions = isReviewing(state)
    ? reviewedPlace(state)?.regions
    : report?.issues.flatMap(({ code, severity, regions: places = [] }) =>
        severity === 'error' || ON_SURFACES.includes(code) ? places : [],
      )
  return (regions ?? []).map(flipBox)
}

/** The room that the case leaves inside. */
export function usableInterior({ design, showSpace }: DesignerState): FitRegion | null {
  if (!design || !showSpace) return null
  const { x, y, floor: z, width, depth, height } = design.space
  const isBox = [x, y, z, width, depth, height].every(Number.isFinite) && width > 0 && depth > 0 && height > 0
  return isBox ? flipBox({ name: 'Usable interior', x, y, z, width, depth, height }) : null
}

/** Above the surface of the board, in millimetres. */
const RING_HEIGHT = 0.05

/** The holes that can take a screw post, while posts are being placed. */
export function holeMarkers(state: DesignerState): HoleMarker[] {
  const { caseDetails, design, step } = state
  if (!design || step !== 'Start' || !caseDetails) return []
  return mountingBoards(state).flatMap((board) =>
    mountingCandidates(board.features).map((hole) => {
      const post = mountAtHole(board, hole, design.space.floor)
      const [x, y, z] = flipPoint([post.x, post.y, board.placement.z + board.features.thicknessMm + RING_HEIGHT])
      const linked = design.mounts.some((mount) => isSamePlace(mount, post))
      return { x, y, z, diameter: hole.diameterMm, linked }
    }),
  )
}

/** A narrower view has its cards above the case. */
const ROOMY = 650

/** What the panels cover of a view of this width. `behind` of it lies behind the bar above them. */
export function viewportInsets({ advanced, reviewOpen }: DesignerState, width: number, behind: number): ViewportInsets {
  if (advanced) return { left: 0, right: 0, top: behind, bottom: 0 }
  if (reviewOpen) return { left: 0, right: 390, top: behind + 30, bottom: 76 }
  const isRoomy = width >= ROOMY
  return { left: isRoomy ? 300 : 0, right: 20, top: behind + (isRoomy ? 30 : 330), bottom: 76 }
}

/** How far the lid is lifted, in millimetres. */
export function lidLift({ design, openLid, preview }: DesignerState): number {
  if (!design || !openLid || !preview?.meshes?.lid) return 0
  const { width, depth } = design.space
  return Math.max(25, Math.min(180, 0.65 * Math.max(width, depth)))
}

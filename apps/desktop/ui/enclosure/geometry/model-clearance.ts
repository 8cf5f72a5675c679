/*
 * Measures the box around each board's loaded model against the space in the case, and reports an
 * error when the smallest of the six gaps is less than the design requires. Boards without model
 * bounds are passed over.
 */
import { placeRect } from '@orvenix/common/board-in-case'
import { type EnclosureDesign, matingAllowance } from '@orvenix/model/enclosure'
import type { EnclosureBoardInput, EnclosureFitIssue } from '@orvenix/model/enclosure-fit'

/**
 * In millimetres. With 2 required, a gap of 1.9995 still passes.
 */
const SLACK = 0.001

/** Finds boards whose detailed models come too close to the case: the core service knows only the rough shapes of parts. */
export function nativeEnclosureClearanceIssues(
  design: EnclosureDesign,
  boards: readonly EnclosureBoardInput[],
): EnclosureFitIssue[] {
  const { x, y, width, depth, height, floor, clearance } = design.space
  const required = clearance + matingAllowance(design)
  return boards.flatMap(({ placement, modelBounds }) => {
    if (!modelBounds) return []
    const room = placeRect(placement, modelBounds)
    const [low, high] = [placement.z + modelBounds.minZ, placement.z + modelBounds.maxZ]
    // Negative as soon as the box pokes through a side. Gaps of 4, 6, 3, 5, 2 and 9 give 2, which
    // fails when 2.5 is required.
    const least = Math.min(
      room.minX - x,
      room.minY - y,
      x + width - room.maxX,
      y + depth - room.maxY,
      low - floor,
      floor + height - high,
    )
    if (least >= required - SLACK) return []
    return {
      code: 'native-clearance',
      severity: 'error',
      message: `${placement.path}: loaded native geometry has ${least.toFixed(2)} mm minimum cavity clearance; ${required} mm is required. Reposition the board or enlarge the case.`,
      regions: [
        {
          name: 'Native PCB bounds',
          x: room.minX,
          y: room.minY,
          z: low,
          width: room.maxX - room.minX,
          depth: room.maxY - room.minY,
          height: high - low,
        },
      ],
    }
  })
}

import type { Box } from '@orvenix/common/polygons'

/** In millimetres; printed cases and drilled holes are no more exact. */
export const PLAY = 0.3

/** Rounded twice: a board that has moved as a whole must not lie beside itself by the smallest fraction. */
export const rounded = (length: number): number => Math.round(Number((length * 10).toFixed(4))) / 10
export const mm = (length: number): string => `${rounded(length)} mm`

/** How far a box stands out of another one. */
export const beyond = (box: Box, room: Box): number =>
  Math.max(room.minX - box.minX, room.minY - box.minY, box.maxX - room.maxX, box.maxY - room.maxY)

interface Dot {
  x: number
  y: number
  radius: number
}

const COLUMNS = 13
const ROWS = 9
const PITCH = 7

/** A round halftone around (80, 54), whose dots shrink to the right and left of x = 69. */
export const HALFTONE_DOTS: readonly Dot[] = Array.from({ length: COLUMNS * ROWS }, (_, index) => {
  const x = 38 + (index % COLUMNS) * PITCH
  const y = 26 + Math.floor(index / COLUMNS) * PITCH
  return { x, y, radius: Math.max(0.65, 2.9 - Math.abs(x - 69) / 18) }
}).filter(({ x, y }) => Math.hypot(x - 80, y - 54) < 34)

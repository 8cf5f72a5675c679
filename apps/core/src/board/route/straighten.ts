/**
 * Takes the jogs out of a way over the cells of a grid: from each corner straight to the farthest one that a single bend
 * reaches over free cells. Gives the corners that are left.
 */
export function straighten(way: number[], columns: number, isFree: (cell: number) => boolean): number[] {
  const corners = withoutMiddles(way, columns)
  const kept = corners.slice(0, 1)
  for (let at = 0; at < corners.length - 1;) {
    let next = corners.length - 1
    let bend: number | undefined
    for (; next > at + 1; next--) {
      bend = bendBetween(corners[at] as number, corners[next] as number, columns, isFree)
      if (bend !== undefined) break
    }
    if (bend !== undefined) kept.push(bend)
    kept.push(corners[next] as number)
    at = next
  }
  return withoutMiddles(kept, columns)
}

/** All cells on the way from corner to corner, the last one included. */
export function cellsAlong(corners: number[], columns: number): number[] {
  const cells = corners.slice(0, 1)
  for (let index = 1; index < corners.length; index++) {
    const [from, to] = [corners[index - 1] as number, corners[index] as number]
    const { across, down } = between(from, to, columns)
    const steps = Math.max(Math.abs(across), Math.abs(down))
    const step = Math.sign(down) * columns + Math.sign(across)
    for (let count = 1; count <= steps; count++) cells.push(from + step * count)
  }
  return cells
}

/** The corner of a way with one slanting and one straight part, all of whose cells are free. */
function bendBetween(from: number, to: number, columns: number, isFree: (cell: number) => boolean) {
  const { across, down } = between(from, to, columns)
  const slant = Math.min(Math.abs(across), Math.abs(down)) * (Math.sign(down) * columns + Math.sign(across))
  return [to - slant, from + slant].find((bend) => cellsAlong([from, bend, to], columns).every(isFree))
}

function between(from: number, to: number, columns: number) {
  const across = (to % columns) - (from % columns)
  return { across, down: (to - from - across) / columns }
}

function withoutMiddles(way: number[], columns: number): number[] {
  const direction = (from: number | undefined, to: number | undefined) => {
    if (from === undefined || to === undefined) return NaN
    const { across, down } = between(from, to, columns)
    return Math.atan2(down, across)
  }
  const different = way.filter((cell, index) => cell !== way[index - 1])
  return different.filter(
    (cell, index) => direction(different[index - 1], cell) !== direction(cell, different[index + 1]),
  )
}

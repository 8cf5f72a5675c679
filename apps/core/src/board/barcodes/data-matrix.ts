/** Modules a side, regions a side, and how many bytes of data and of correction a symbol has room for. */
const SIZES = [
  [10, 1, 3, 5], [12, 1, 5, 7], [14, 1, 8, 10], [16, 1, 12, 12], [18, 1, 18, 14], [20, 1, 22, 18], [22, 1, 30, 20],
  [24, 1, 36, 24], [26, 1, 44, 28], [32, 2, 62, 36], [36, 2, 86, 42], [40, 2, 114, 48], [44, 2, 144, 56], [48, 2, 174, 68],
] as const // prettier-ignore

/** Dark and light modules, row by row; undefined for a text that is too long or has other than plain letters. */
export function dataMatrix(text: string): boolean[][] | undefined {
  if (!/^[\0-\x7f]+$/.test(text)) return undefined
  const data = (text.match(/\d\d|[^]/g) ?? []).map((part) =>
    part.length === 2 ? 130 + Number(part) : part.charCodeAt(0) + 1,
  )
  const size = SIZES.find(([, , room]) => room >= data.length)
  if (!size) return undefined
  const [side, regions, room, correction] = size
  const inner = side - 2 * regions
  const placed = placeBits(inner, inner, [...padded(data, room), ...correctionOf(padded(data, room), correction)])
  const step = side / regions
  return Array.from({ length: side }, (_row, y) =>
    Array.from({ length: side }, (_module, x) => {
      const [inX, inY] = [x % step, y % step]
      // Each region has two whole edges, and two on which dark and light take turns.
      if (inX === 0 || inY === step - 1) return true
      if (inY === 0) return inX % 2 === 0
      if (inX === step - 1) return inY % 2 === 1
      return placed[y - 1 - 2 * Math.floor(y / step)]![x - 1 - 2 * Math.floor(x / step)]!
    }),
  )
}

function padded(data: number[], room: number): number[] {
  const all = [...data]
  while (all.length < room) {
    const value = 129 + ((149 * (all.length + 1)) % 253) + 1
    all.push(all.length === data.length ? 129 : value > 254 ? value - 254 : value)
  }
  return all
}

/** Reed-Solomon codes: powers in the field of 256 elements in which errors are corrected. */
const POWERS: number[] = []
for (let value = 1; POWERS.length < 255; value = value & 128 ? (value << 1) ^ 0x12d : value << 1) POWERS.push(value)
const EXPONENTS = new Map(POWERS.map((value, exponent) => [value, exponent]))

const times = (a: number, b: number) =>
  a === 0 || b === 0 ? 0 : POWERS[(EXPONENTS.get(a)! + EXPONENTS.get(b)!) % 255]!

function correctionOf(data: number[], length: number): number[] {
  let generator = [1]
  for (let root = 1; root <= length; root++) {
    const factor = POWERS[root]!
    generator = [...generator, 0].map((value, index) => value ^ times(generator[index - 1] ?? 0, factor))
  }
  let rest: number[] = Array<number>(length).fill(0)
  for (const value of data) {
    const lead = value ^ rest[0]!
    rest = [...rest.slice(1), 0].map((other, index) => other ^ times(generator[index + 1]!, lead))
  }
  return rest
}

/** The places of a byte's bits around its last one: down and to the right. */
const AROUND = [[-2, -2], [-2, -1], [-1, -2], [-1, -1], [-1, 0], [0, -2], [0, -1], [0, 0]] as const // prettier-ignore

/** Lays the bytes in slanting rows over the symbol. What leaves it on one side comes back on the other. */
function placeBits(rows: number, columns: number, bytes: number[]): boolean[][] {
  const grid: (boolean | undefined)[][] = Array.from({ length: rows }, () => Array(columns).fill(undefined))
  let next = 0
  const put = (places: readonly (readonly [number, number])[]) => {
    const byte = bytes[next++]!
    for (const [bit, [row, column]] of places.entries()) {
      let [y, x] = [row, column]
      if (y < 0) [y, x] = [y + rows, x + 4 - ((rows + 4) % 8)]
      if (x < 0) [y, x] = [y + 4 - ((columns + 4) % 8), x + columns]
      grid[y]![x] = ((byte >> (7 - bit)) & 1) === 1
    }
  }
  const [r, c] = [rows, columns]
  const corners = (row: number, column: number) => {
    if (row === r && column === 0) put([[r - 1, 0], [r - 1, 1], [r - 1, 2], [0, c - 2], [0, c - 1], [1, c - 1], [2, c - 1], [3, c - 1]]) // prettier-ignore
    if (row === r - 2 && column === 0 && c % 4 !== 0) put([[r - 3, 0], [r - 2, 0], [r - 1, 0], [0, c - 4], [0, c - 3], [0, c - 2], [0, c - 1], [1, c - 1]]) // prettier-ignore
    if (row === r - 2 && column === 0 && c % 8 === 4) put([[r - 3, 0], [r - 2, 0], [r - 1, 0], [0, c - 2], [0, c - 1], [1, c - 1], [2, c - 1], [3, c - 1]]) // prettier-ignore
    if (row === r + 4 && column === 2 && c % 8 === 0) put([[r - 1, 0], [r - 1, c - 1], [0, c - 3], [0, c - 2], [0, c - 1], [1, c - 3], [1, c - 2], [1, c - 1]]) // prettier-ignore
  }
  const lay = (row: number, column: number) => {
    if (row < 0 || row >= r || column < 0 || column >= c || grid[row]![column] !== undefined) return
    put(AROUND.map(([down, right]) => [row + down, column + right] as const))
  }
  let [row, column] = [4, 0]
  do {
    corners(row, column)
    do {
      lay(row, column)
      row -= 2
      column += 2
    } while (row >= 0 && column < c)
    row += 1
    column += 3
    do {
      lay(row, column)
      row += 2
      column -= 2
    } while (row < r && column >= 0)
    row += 3
    column += 1
  } while (row < r || column < c)
  // Some sizes have a corner left over.
  grid[r - 1]![c - 1] ??= grid[r - 2]![c - 2] = true
  return grid.map((line) => line.map((module) => module ?? false))
}

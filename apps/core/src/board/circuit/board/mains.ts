const MAINS = /^(?:AC_[LN]|(?:AC_?)?(?:MAINS|(?:1[12]0|2[234]0)V)(?:_?AC)?(?:_?(?:IN|OUT|L|N|\d))*)$/i
const [LINE, NEUTRAL] = [/^(?:L|LINE|LIVE)$/i, /^(?:N|NEUTRAL)$/i]
/** In millimetres: whoever has set nets so far apart knows what they carry. */
const LEAST = 1.5

/** Checks compare with the rules of a board, and these know no voltages. */
export function mainsNote(
  names: string[],
  /** How the board calls a net. */
  onBoard: (name: string) => string,
  clearanceOf: (net: string) => number,
): string[] {
  const pair = [LINE, NEUTRAL].map((kind) => names.filter((name) => kind.test(name)))
  const mains = [
    ...names.filter((name) => MAINS.test(name)),
    ...(pair.every(({ length }) => length > 0) ? pair.flat() : []),
  ]
  const near = mains.map((name) => ({ name, net: onBoard(name) })).filter(({ net }) => clearanceOf(net) < LEAST)
  if (near.length === 0) return []
  const gap = Math.min(...near.map(({ net }) => clearanceOf(net)))
  const called = near.map(({ name }) => name).join(', ')
  const nets = near.map(({ net }) => JSON.stringify(net)).join(', ')
  return [
    `${called}: other copper may come as near as ${gap} mm. Mains needs 3 mm, and 6 mm to what people can touch: in board.kicad_pro, give ${nets} and what a fuse or a switch joins to them a net class with that clearance, then route.`,
  ]
}

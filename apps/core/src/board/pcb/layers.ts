/** A layer of a board. */
export interface BoardLayer {
  /** KiCad's own name, such as "F.Cu". */
  name: string
  /** The name that the board's designer gave it. */
  label: string
  /** What the file calls it, if that is another name: before KiCad 6 copper layers could be renamed. */
  written?: string
}

/** KiCad's own names of the layers by those in the file. */
export type LayerNames = ReadonlyMap<string, string>

/** For the outer copper layers that a board's file calls by other names, what it calls the one on the other side. */
export function oppositeCopper(layers: BoardLayer[]): ReadonlyMap<string, string> {
  const [front = '', back = ''] = ['F.Cu', 'B.Cu'].map((own) => layers.find(({ name }) => name === own)?.written ?? own)
  return new Map([
    [front, back],
    [back, front],
  ])
}

/** The room that something takes, y downwards: on a board in millimetres, on a sheet in squares. */
export type Box = [left: number, top: number, right: number, bottom: number]

export const around = (boxes: Box[]): Box => [
  Math.min(...boxes.map(([left]) => left)),
  Math.min(...boxes.map(([, top]) => top)),
  Math.max(...boxes.map(([, , right]) => right)),
  Math.max(...boxes.map(([, , , bottom]) => bottom)),
]

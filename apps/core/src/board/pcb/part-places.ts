import type { BoardPart, BoardScene } from './scene.ts'

/** Where a part stands, and the room that it takes. */
export type PartPlace = Pick<BoardPart, 'uuid' | 'ref' | 'x' | 'y' | 'angle' | 'flipped' | 'box'>

export const partPlaces = ({ parts }: BoardScene): PartPlace[] =>
  parts.map(({ uuid, ref, x, y, angle, flipped, box }) => ({ uuid, ref, x, y, angle, flipped, box }))

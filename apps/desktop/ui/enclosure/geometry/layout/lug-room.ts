import type { EnclosureDesign, MechanicalBox } from '@orvenix/model/enclosure'
import { chooseLidScrews } from '@orvenix/model/enclosure-lid-screws'
import { enclosureOpeningBounds, portEnvelopes } from '@orvenix/model/enclosure-ports'
import { staysInPlace } from '../design-boards.ts'
import type { PlacedBoard } from './layout-records.ts'
import { boardOpenings, caseHeight, inCase } from './placed-boards.ts'
import type { Spacing } from './spacing.ts'

/** Whether the lid's screws still find room beside the openings, plugs and obstacles of a case that is being filled. */
export class LugRoom {
  readonly #design: EnclosureDesign
  readonly #spacing: Spacing
  readonly #placed: PlacedBoard[] = []
  readonly #access: MechanicalBox[]

  constructor(design: EnclosureDesign, spacing: Spacing, width: number, depth: number) {
    this.#design = {
      ...design,
      space: { ...design.space, width, depth },
      openings: design.openings.filter(staysInPlace),
    }
    this.#spacing = spacing
    this.#access = [...enclosureOpeningBounds(this.#design), ...design.obstacles]
  }

  add(board: PlacedBoard) {
    this.#placed.push(board)
    this.#access.push(...this.#accessOf(board))
  }

  isFreeWith(board: PlacedBoard): boolean {
    // Nothing is plugged into such a board, so all is as it was before.
    if (board.ports.length === 0 && this.#placed.length > 0) return true
    const { fixedCase, margin } = this.#spacing
    const height = caseHeight(this.#design, [...this.#placed, board], fixedCase, margin)
    const space = { ...this.#design.space, height }
    return chooseLidScrews({ ...this.#design, space }, [...this.#access, ...this.#accessOf(board)]).conflicts === 0
  }

  /** What a board needs in and before the walls. */
  #accessOf(board: PlacedBoard): MechanicalBox[] {
    const { width, depth } = this.#design.space
    const { openings } = boardOpenings(this.#design, board, width, depth, this.#spacing.margin)
    const plugs = board.ports.some(({ reach }) => reach !== undefined)
      ? portEnvelopes(this.#design, [inCase(board, this.#design)]).flatMap(({ plug }) => plug ?? [])
      : []
    return [...enclosureOpeningBounds({ ...this.#design, openings }), ...plugs]
  }
}

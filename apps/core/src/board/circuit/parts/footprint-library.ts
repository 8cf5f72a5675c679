import { footprintNode } from '@orvenix/common/kicad/footprint-figure'
import { parse, type KicadList } from '@orvenix/common/kicad/tree'
import { USUAL_FOOTPRINTS } from '@orvenix/common/kicad/usual-footprints'
import type { BoardScene } from '../../pcb/scene.ts'
import { unplaced } from '../board/part-node.ts'
import { namedFootprint } from './named-footprints.ts'

/** Gives a footprint's text by its library and name, if it is there. */
export type FootprintSource = (library: string, name: string) => Promise<string | undefined>

/**
 * The footprints that a design may use: those of libraries that are there, else usual ones of our own, else those of its board:
 * many designs come without their libraries.
 */
export class FootprintLibrary {
  readonly #source: FootprintSource
  readonly #board: Pick<BoardScene, 'parts' | 'version'> | undefined
  readonly #known = new Map<string, Promise<KicadList | undefined>>()

  constructor(source: FootprintSource, board?: Pick<BoardScene, 'parts' | 'version'>) {
    this.#source = source
    this.#board = board
  }

  /** As a library keeps it: at the origin, and not to be changed. */
  find(id: string): Promise<KicadList | undefined> {
    let known = this.#known.get(id)
    if (!known) {
      const [library = '', name = ''] = id.split(/:(.*)/s)
      known = this.#source(library, name).then((text) => {
        if (text !== undefined) return parse(text)
        const own = USUAL_FOOTPRINTS.find((figure) => figure.name === id) ?? namedFootprint(id)
        if (own) return footprintNode(own)
        const placed = this.#board?.parts.find(({ footprint }) => footprint === id)
        return placed && unplaced(placed, this.#board!.version)
      })
      this.#known.set(id, known)
    }
    return known
  }
}

import { type BoardModel, boardModel } from '../../board/draw/board-glb.ts'
import { boardLayers } from '../../board/draw/board-layers.ts'
import { boardSvg, paleBoardSvg } from '../../board/draw/board-svg.ts'
import { boardSize, drawnParts } from '../../board/pcb/drawn-parts.ts'
import type { ViewName } from '../../board/render/camera.ts'
import { cutFilm, planFilm, type VideoWishes } from '../../board/render/film.ts'
import { comparedParts, trackTexts } from '../../board/revisions/compared-parts.ts'
import { shownRoom } from '../../board/circuit/sheet/shown-room.ts'
import { drawingBasis } from '../../board/schematic/drawing-basis.ts'
import { sheetSvg } from '../../board/schematic/schematic-svg.ts'
import { partModels } from '../../kicad/part-models.ts'
import { withPartShapes } from '../../kicad/part-shapes.ts'
import { paintFilm } from '../paint-film.ts'
import { type At, type Pcb, readerOf, revisionOf, type Ruled, sceneOf, schematicOf } from './inputs.ts'

/** In bytes, beside the board itself. */
const ROOM_FOR_SHAPES = 16 * 1024 * 1024

/** Drawings, pictures, models and videos. */
export const drawings = {
  /** `known` tells by their pages what saved drawings were made from: they aren't made again. */
  async drawSheets(
    {
      settings,
      references,
      known,
    }: Ruled & { references?: string[] | undefined; known: ReadonlyMap<number, { basis: string }> },
    at: At,
  ) {
    const texts = new Map<string, string>()
    const read = async (path: string) => {
      const text = await readerOf(at)(path)
      if (text !== undefined) texts.set(path, text)
      return text
    }
    const schematic = await schematicOf({ ...at, read }, settings)
    const basisOf = drawingBasis(schematic, texts, settings)
    return schematic.sheets.map((sheet) => {
      const { name, identity, hierarchyPath, file, pageNumber } = sheet
      const basis = basisOf(sheet)
      const svg = known.get(pageNumber)?.basis === basis ? undefined : sheetSvg(sheet)
      return { name, identity, hierarchyPath, file, pageNumber, basis, svg, room: shownRoom(sheet, references) }
    })
  },

  drawBoard: async (pcb: Pcb) => boardSvg(revisionOf(pcb)),

  /** Everything that two boards side by side show and are compared by. */
  async viewBoard(pcb: Pcb) {
    const scene = revisionOf(pcb)
    return {
      drawing: paleBoardSvg(scene),
      parts: drawnParts(scene),
      size: boardSize(scene),
      compared: comparedParts(scene),
      tracks: trackTexts(scene),
    }
  },

  drawLayers: async ({ sha256, ...pcb }: Pcb & { sha256: string }) =>
    JSON.stringify(boardLayers(revisionOf(pcb), sha256)),

  async pictureBoard({ view, glb, ...pcb }: Pcb & { view: ViewName; glb: Uint8Array | undefined }) {
    // Its library for pictures takes half of the time that a thread needs to begin.
    const { boardPicture } = await import('../../board/render/board-picture.ts')
    return boardPicture(sceneOf(pcb), view, glb)
  },

  /** Paints in further threads, which end with this one. */
  async filmBoard(
    { name, wishes, glb, ...pcb }: Pcb & { name: string; wishes: VideoWishes; glb: Uint8Array },
    { signal, progress }: At,
  ) {
    const { scenes, ...film } = await planFilm(sceneOf(pcb), name, wishes, glb)
    const takes = await paintFilm(film, scenes, signal, (share) => progress?.(share * 0.95, 'Painting the video'))
    progress?.(0.95, 'Writing the video')
    return { ...(await cutFilm(takes, film)), missing: film.model.missing }
  },

  async makeModel(pcb: Pcb) {
    const scene = sceneOf(pcb)
    const hasOutline = scene.outline.loops.length > 0
    return { ...(await boardModel(scene)), hasOutline, models: partModels(scene) }
  },

  addPartShapes: ({
    ours,
    kicads,
    refs,
  }: {
    ours: Pick<BoardModel, 'glb' | 'rooms'>
    kicads: Uint8Array
    refs: string[]
  }) => withPartShapes(ours, kicads, refs, ROOM_FOR_SHAPES),
}

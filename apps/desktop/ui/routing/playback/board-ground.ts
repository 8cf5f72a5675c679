import type { BoardSourceSelection } from '@orvenix/model/assembly'
import type { RouteRunRecord } from '@orvenix/model/core-answers'
import { PCB_SVG_PATH } from '@orvenix/model/project-files'
import { useEffect, useState } from 'react'
import { useProjectText } from '../../../data/accessors/projects.ts'
import { useBoardPartSelection } from '../../drawings/selection/board-part-selection.ts'
import { type LoadedDrawing, useLoadedDrawing } from '../../drawings/viewer/loaded-drawing.ts'
import { svgRasterSize } from '../../drawings/viewer/rasters.ts'
import { type DrawingBox, parseSvgViewBox } from '../../drawings/viewer/svg-geometry.ts'

/** The drawing of a board as pixels, and what it shows of the board, in millimetres. */
export interface BoardGround {
  picture: ImageBitmap
  box: DrawingBox
}

interface RoutedBoard {
  projectId: string
  board?: BoardSourceSelection | undefined
  /** What the paths of its files begin with. */
  prefix: string
}

/** In pixels: sharp enough for what lies faintly under tracks, at any zoom of the film. */
const WIDTH = 2560

/** The saved drawing, as long as it shows the board as the run has found or made it. On another one its parts would lie elsewhere. */
export function useBoardGround({ projectId, board, prefix }: RoutedBoard, run: RouteRunRecord | undefined) {
  const { index } = useBoardPartSelection({ projectId, board })
  const drawn = index.data?.pcb?.sourceSha256
  const isSame = drawn !== undefined && [run?.startingPcbRevision, run?.candidateSha256].includes(drawn)
  const { data: svg = null } = useProjectText(projectId, isSame ? prefix + PCB_SVG_PATH : null)
  const { drawing } = useLoadedDrawing(isSame ? svg : null, 'routing')
  const [ground, setGround] = useState<(BoardGround & { drawing: LoadedDrawing }) | null>(null)
  useEffect(() => {
    const box = drawing && parseSvgViewBox(drawing.svg)
    if (!box) return undefined
    const { image } = drawing
    const height = (WIDTH * image.naturalHeight) / image.naturalWidth
    const size = svgRasterSize({ width: WIDTH, height, dpr: 1 })
    const making = createImageBitmap(image, { resizeWidth: size.width, resizeHeight: size.height })
    const ignore = () => {} // the film is as good without it
    making.then((picture) => setGround({ picture, box, drawing }), ignore)
    return () => void making.then((picture) => picture.close(), ignore)
  }, [drawing])
  // That of an earlier drawing is closed.
  return isSame && drawing?.svg === svg && ground?.drawing === drawing ? ground : null
}

/*
 * Draws one board of the map as an SVG group with its name, a picture and a note. BoardCard is
 * memoized, so a card whose props are unchanged isn't drawn again while others move. BoardImage
 * shows a pixel copy, the full drawing or both, depending on the camera and on how near the board
 * is, and otherwise a placeholder that says why there is no picture.
 */
import type { InspectedBoardSource } from '@orvenix/model/assembly'
import { memo } from 'react'
import { useObjectUrl } from '../../../data/accessors/project-blobs.ts'
import { useTooltip } from '../../kit/popups/tooltip.tsx'
import { useOverviewPicture } from '../summary/overview-image.ts'
import type { BoardFace } from './board-faces.ts'
import { useCardPixels, useIsNear } from './card-picture.ts'
import type { MapCamera } from './map-camera.ts'
import { shortened } from './map-geometry.ts'

const WIDTH = 270
const HEIGHT = 200

interface Props extends BoardFace {
  projectId: string
  instanceId: string
  name: string
  sourceName: string
  status: InspectedBoardSource['status'] | undefined
  /** Where there are so many boards that drawing them takes time: only who looks near needs their drawings. */
  camera: MapCamera | undefined
  selected: boolean
  /** Where Tab enters the cards. Arrow keys lead on from there. */
  isTabStop: boolean
  x: number
  y: number
}

/** A board of the map. The map itself takes what is done with it: the pointer may leave the card meanwhile. */
export const BoardCard = memo(function BoardCard(props: Props) {
  const { instanceId, name, sourceName, status, note, needsReview, selected, isTabStop, x, y } = props
  const [tip, tipLabel] = useTooltip({ text: `${name} — ${sourceName}. ${note}` })
  return (
    <g
      {...tip}
      onPointerDown={tip.onPointerLeave} // it would hang beside a card that is dragged, and take its Escape
      onWheel={tip.onPointerLeave}
      data-assembly-node={instanceId}
      data-state={status === 'available' ? undefined : 'unavailable'}
      data-tone={needsReview ? 'warning' : undefined}
      className="zq-node"
      transform={`translate(${x} ${y})`}
      role="button"
      tabIndex={isTabStop ? 0 : -1}
      aria-pressed={selected}
      aria-label={`${name}. Source ${sourceName}. ${note}. Select to show tools. Drag to arrange the map; Alt or Option plus arrows to nudge.`}
    >
      <rect width={WIDTH} height={HEIGHT} rx={12} />
      <text x={12} y={HEIGHT - 36}>
        {shortened(name, 26)}
      </text>
      <BoardImage {...props} />
      <text x={12} y={HEIGHT - 11}>
        {shortened(note, 34)}
      </text>
      {tipLabel}
    </g>
  )
})

/**
 * Gives 246 by 132. With the margin of 12 the picture ends at 144, which leaves 56 below it for
 * the two lines of text at 164 and 189.
 */
const PICTURE = { width: WIDTH - 24, height: HEIGHT - 68 }

function BoardImage({ projectId, images, status, camera, x, y }: Props) {
  const { candidate, blob, loading, onError } = useOverviewPicture(projectId, images ?? [])
  const pixels = useCardPixels(camera && (candidate ? blob : null), PICTURE)
  const isNear = useIsNear(camera, { x, y, width: WIDTH, height: HEIGHT })
  // Without a camera the drawing is used directly. With one, null pixels fall back to the drawing,
  // and existing pixels get the drawing on top only when near. While pixels are otherwise absent
  // neither is shown, so a far card doesn't load its drawing.
  const drawing = useObjectUrl(!camera || pixels === null || (isNear && pixels) ? blob : null)
  // The pixels come first, so they lie underneath and fill the card until the drawing has loaded.
  if (pixels || drawing) {
    return (
      <>
        {pixels && <image data-picture href={pixels} x={12} y={12} {...PICTURE} />}
        {drawing && <image data-picture href={drawing} x={12} y={12} {...PICTURE} onError={onError} />}
      </>
    )
  }
  // The order of the captions matters: loading comes before any failure, and an empty list of
  // images is told apart from null, which means that the list couldn't be read.
  return (
    <>
      <path
        data-placeholder
        d="M106 34h58a6 6 0 0 1 6 6v40a6 6 0 0 1-6 6h-58a6 6 0 0 1-6-6v-40a6 6 0 0 1 6-6ZM118 34v-9M135 34v-9M152 34v-9M118 86v9M135 86v9M152 86v9M100 50h-9M100 70h-9M170 50h9M170 70h9"
      />
      <text data-caption x={WIDTH / 2} y={122}>
        {loading || blob || images === undefined
          ? 'Loading preview…'
          : status !== 'available'
            ? 'Source unavailable'
            : images?.length === 0
              ? 'No board image'
              : 'Image unavailable'}
      </text>
    </>
  )
}

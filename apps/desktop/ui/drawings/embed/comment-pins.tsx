/*
 * Lays numbered buttons over a drawing, each placed by percentages worked out from the drawing's
 * box and the comment's anchor. The layer itself lets the pointer through and only the pins take
 * it, so the drawing below stays usable. Choosing a comment elsewhere brings its pin into the
 * frame by an effect that waits for the box.
 */
import type { BoardComment } from '@orvenix/model/comments'
import { useEffect, useRef } from 'react'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { commentAnchorLabel, commentPointForDrawing } from '../pins/comment-anchors.ts'
import { bringIntoFrame } from '../viewer/camera.ts'
import { type DrawingBox, type Point, svgPointToPercent } from '../viewer/svg-geometry.ts'
import '../viewer/marks.css'

interface Props {
  /** In the order of their numbers. */
  comments: readonly BoardComment[]
  /** The drawing's own units, as the viewer tells them. */
  box: DrawingBox | null
  selectedId: string | null
  onSelect: (id: string) => void
  /** Where the next comment is being placed. */
  draftPoint?: Point | null
  /** Whether the drawing's units are the board's millimetres. */
  nativePcbCoordinates?: boolean
}

/** Comments as numbers on a drawing. They follow it, since their places are fractions of it. */
export function CommentPins(props: Props) {
  const { comments, box, selectedId, onSelect, draftPoint, nativePcbCoordinates = false } = props
  const boxRef = useRef<HTMLDivElement>(null)
  // The effect depends on this and not on `box`, so a new box object for the same selection
  // doesn't move the view again.
  const isPlaced = box !== null
  useEffect(() => {
    // Ids are escaped because a quote in one would break the selector. With nothing selected the
    // result is false and the effect does nothing.
    const pin = selectedId !== null && boxRef.current?.querySelector(`[data-comment-pin="${CSS.escape(selectedId)}"]`)
    if (isPlaced && pin) bringIntoFrame(pin)
  }, [selectedId, isPlaced])
  // Stands after the hooks, which must run in the same order in each render, with or without a
  // box.
  if (!box) return null
  const placeOf = (point: Point | null | undefined) => {
    const percent = point && svgPointToPercent(box, point)
    // With a box from 100 that is 40 wide, a point at 110 gives `left: 25%`. A missing point
    // passes through, and nothing is drawn for it.
    return percent && { left: `${percent.left}%`, top: `${percent.top}%` }
  }
  const draft = placeOf(draftPoint)
  return (
    <div ref={boxRef} className="pointer-events-none absolute inset-0">
      {draft && (
        <i role="img" aria-label="New pin location" className="zq-target not-italic" style={draft}>
          <b>New pin</b>
        </i>
      )}
      {comments.map(({ id, anchor, question, status }, index) => {
        const place = placeOf(commentPointForDrawing(anchor, nativePcbCoordinates))
        // The number counts all comments, also those without a place here, so pins may read 1 and
        // 3 and still match the list.
        const text = `${index + 1} · ${commentAnchorLabel(anchor)} · ${question}`
        return (
          place && (
            <span key={id} className="pointer-events-auto absolute -translate-1/2" style={place}>
              <Tooltip text={text}>
                <button
                  type="button"
                  data-comment-pin={id}
                  data-status={status}
                  aria-pressed={id === selectedId}
                  className="zq-pin"
                  onClick={(event) => {
                    // The pins lie inside the drawing's own click area, which would otherwise take
                    // the click as one on the drawing.
                    event.stopPropagation()
                    onSelect(id)
                  }}
                >
                  {index + 1}
                </button>
              </Tooltip>
            </span>
          )
        )
      })}
    </div>
  )
}

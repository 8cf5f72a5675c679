import { useEffect, useRef } from 'react'
import type { SelectionPart } from '../../../data/inspections/selection-parts.ts'
import { cn } from '../../kit/cn.ts'
import { focusIfLost } from '../../kit/focus/focus.ts'
import type { DrawingBox } from '../viewer/svg-geometry.ts'
import { usePartDrag } from './part-drag.ts'
import type { PartEditing } from './part-editing.ts'
import { partShape } from './part-shape.ts'
import './positioning.css'

interface Props {
  editing: PartEditing
  /** The chosen part on the drawing; undefined unless that shows the very board from which the part was read. */
  drawn: SelectionPart | undefined
  svg: string
  /** The box of the whole drawing. */
  box: DrawingBox
}

/** The chosen part, to be dragged or moved by keys. Its outline and its pads show where they will lie. */
export function NativePartTarget({ editing, drawn, svg, box }: Props) {
  const { edit, selection, move, position, busy } = editing
  const buttonRef = useRef<HTMLButtonElement>(null)
  const shape = drawn && !move && selection ? partShape(svg, drawn, selection.part) : editing.shape
  const canMove = editing.canEdit && editing.canPosition && (drawn !== undefined || move !== null)
  const handlers = usePartDrag({
    editing,
    box,
    canMove,
    moveTo: ({ x, y }) => selection && edit.write(selection, { x: String(x), y: String(y) }, shape),
  })

  const part = shape?.ref === selection?.part.ref ? selection?.part : undefined
  useEffect(() => {
    // Whoever has clicked the part goes on with it.
    const host = buttonRef.current?.closest('.zq-svg-host')
    if (host && host === document.activeElement) buttonRef.current?.focus({ preventScroll: true })
  }, [part?.ref])
  // The buttons for the move go once they have been pressed.
  const isAlone = editing.tools === null && !busy
  useEffect(() => (isAlone ? focusIfLost(() => buttonRef.current) : undefined), [isAlone, editing.isProposal])
  if (!part || !position || !shape) return null

  const { at, box: own } = shape
  const percent = (length: number, whole: number) => `${(length / whole) * 100}%`
  const isElsewhere = move !== null || !drawn
  return (
    <div
      className="zq-part-target"
      style={{
        left: percent(own.x + position.x - at.x - box.x, box.width),
        top: percent(own.y + position.y - at.y - box.y, box.height),
        width: percent(own.width, box.width),
        height: percent(own.height, box.height),
      }}
    >
      {isElsewhere && (
        <svg
          viewBox={`${own.x} ${own.y} ${own.width} ${own.height}`}
          preserveAspectRatio="none"
          role="img"
          aria-label={`${part.ref} at its new place`}
        >
          <g transform={`rotate(${at.rotation - position.rotation} ${at.x} ${at.y})`}>
            <path d={shape.body} />
            {shape.pads.map(({ d, width }, index) => (
              <path key={index} data-pad d={d} style={width ? { strokeWidth: width } : undefined} />
            ))}
          </g>
        </svg>
      )}
      <button
        ref={buttonRef}
        type="button"
        data-part-target
        aria-label={`Drag ${part.ref} position target. Arrow keys move 0.1 mm; Shift moves 0.01 mm. Apply position to save.`}
        aria-disabled={!canMove || undefined}
        className={cn(canMove && 'cursor-move')}
        {...handlers}
      />
      {isElsewhere && (
        <b>
          {part.ref}
          {move && !busy && ' · preview'}
        </b>
      )}
    </div>
  )
}

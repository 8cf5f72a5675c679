/*
 * Shows a sample board in the real viewer with comment pins laid over it. The toolbar button turns
 * pinning on and off; while it is on, a click on the drawing sets the draft point, which goes to
 * the pins together with the fixed comments and the selected one.
 */
import type { BoardComment } from '@orvenix/model/comments'
import { useState } from 'react'
import board from '../../../../core/samples/catalog/orvenix/usb-timer/preview.svg?raw'
import { CommentPins } from '../../drawings/embed/comment-pins.tsx'
import { SvgViewer } from '../../drawings/embed/svg-viewer.tsx'
import type { Point } from '../../drawings/viewer/svg-geometry.ts'
import { CanvasToolButton } from '../../kit/bars/canvas-tool-button.tsx'
import { Section } from '../section.tsx'

/**
 * Only number, status and place vary. For example, comment(2, 'answered', 120, 90) gets the id
 * cmt_2 and an anchor at x 120 mm, y 90 mm in the board's own coordinates.
 */
const comment = (number: number, status: BoardComment['status'], x: number, y: number): BoardComment => ({
  id: `cmt_${number}`,
  createdAt: '',
  updatedAt: '',
  author: 'local',
  status,
  question: 'Is half an ampere enough for the lamp?',
  anchor: { view: 'pcb', coordinateSystem: 'kicad-pcb-mm', xMm: x, yMm: y },
})
/**
 * One comment for each of three statuses. The list is built once, outside the component, so each
 * render passes the same array.
 */
const COMMENTS = [comment(1, 'open', 110, 80), comment(2, 'answered', 120, 90), comment(3, 'resolved', 140, 78)]

export default function Drawings() {
  const [selectedId, setSelectedId] = useState<string | null>(null)
  // Each click while pinning replaces the point, so there is at most one draft. Turning pinning
  // off doesn't clear it.
  const [draftPoint, setDraftPoint] = useState<Point | null>(null)
  // Drives three things together: the viewer's comment mode, the pressed look of the tool, and
  // whether the viewer gets a click handler at all.
  const [isPinning, setPinning] = useState(false)
  return (
    <Section
      title="Drawings"
      note="SvgViewer shows every drawing of a board or schematic. What marks it lies in its overlay, in percentages of its box."
    >
      <div className="h-120 w-full rounded-lg border border-border">
        <SvgViewer
          svg={board}
          fitLabel="Fit board"
          commentMode={isPinning}
          toolbar={
            <CanvasToolButton label="Comment" icon="pin" active={isPinning} onClick={() => setPinning(!isPinning)} />
          }
          overlay={(box) => (
            <CommentPins
              {...{ comments: COMMENTS, box, selectedId, draftPoint }}
              nativePcbCoordinates
              onSelect={setSelectedId}
            />
          )}
          onDrawingClick={isPinning ? (point) => setDraftPoint(point) : undefined}
        />
      </div>
    </Section>
  )
}

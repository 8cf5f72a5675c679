/*
 * Shows a floating panel within a canvas area. Closing it puts a button in its place, and that
 * button brings the panel back.
 */
import { useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { FloatingPanel } from '../../kit/popups/floating-panel.tsx'
import { Section } from '../section.tsx'

export default function Panels() {
  // Starts open so that the panel is seen at once. Closing removes the component, so anything it
  // holds only in its own state is gone; the placeKey stays the same each time it returns.
  const [isOpen, setOpen] = useState(true)
  return (
    <Section
      title="Panels"
      note="Over a canvas they are dragged by their head, Escape takes the drag back, and they keep their place."
    >
      <div className="zq-canvas-main h-70 w-full overflow-hidden rounded-md border border-border">
        {isOpen ? (
          <FloatingPanel
            title="U1"
            placeKey="specimen"
            className="top-3 right-3 w-60"
            footer={<Button size="sm">Lock position</Button>}
            onClose={() => setOpen(false)}
          >
            <p className="text-muted">Microcontroller, front side</p>
          </FloatingPanel>
        ) : (
          <Button className="m-3" onClick={() => setOpen(true)}>
            Show U1
          </Button>
        )}
      </div>
    </Section>
  )
}

import { useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/dialog.tsx'
import { FloatingPanel } from '../../kit/floating-panel.tsx'
import { Section } from '../section.tsx'

const WIDTHS = [
  { label: 'Ask one thing…', className: 'w-narrow' },
  { label: 'Fill in a form…', className: undefined },
  { label: 'Look through a list…', className: 'w-wide' },
]

export default function Panels() {
  const [isOpen, setOpen] = useState(true)
  const [dialog, setDialog] = useState<(typeof WIDTHS)[number] | null>(null)
  const close = () => setDialog(null)
  return (
    <Section
      title="Panels and widths of dialogs"
      note="A panel over a canvas is dragged by its head and keeps its place. Dialogs have one of three widths."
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
      <div className="flex flex-wrap gap-2">
        {WIDTHS.map((width) => (
          <Button key={width.label} onClick={() => setDialog(width)}>
            {width.label}
          </Button>
        ))}
      </div>
      <Dialog open={dialog !== null} onClose={close} title={dialog?.label} className={dialog?.className}>
        <div className="zq-actions">
          <Button variant="primary" onClick={close}>
            Done
          </Button>
        </div>
      </Dialog>
    </Section>
  )
}

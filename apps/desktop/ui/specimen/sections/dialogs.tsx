import { useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/dialog.tsx'
import { Input } from '../../kit/field.tsx'
import { Section } from '../section.tsx'

export default function Dialogs() {
  const [open, setOpen] = useState(false)
  const close = () => setOpen(false)
  return (
    <Section title="Dialogs" note="The title says what happens, the last button does it.">
      <Button onClick={() => setOpen(true)}>Create PCB copy…</Button>
      <Dialog open={open} onClose={close} title="Create PCB copy">
        <p className="text-muted">The copy holds the new placement without any tracks.</p>
        <label className="mt-4 grid gap-1.5">
          <span className="zq-label">File name</span>
          <Input defaultValue="board-placement.kicad_pcb" />
        </label>
        <div className="zq-actions mt-5">
          <Button variant="ghost" onClick={close}>
            Cancel
          </Button>
          <Button variant="primary" onClick={close}>
            Create copy
          </Button>
        </div>
      </Dialog>
    </Section>
  )
}

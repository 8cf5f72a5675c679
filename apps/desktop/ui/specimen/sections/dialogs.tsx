/*
 * Shows three buttons that each open a dialog of their own. The sections differ only in title,
 * last button, width class and content; the opening and closing lie in one shared component.
 */
import { type ReactNode, useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Field, Input } from '../../kit/fields/field.tsx'
import { Section } from '../section.tsx'

export default function Dialogs() {
  return (
    <Section
      title="Dialogs"
      note="Three widths: 440 asks one thing, 640 holds a form, 960 a list with details. The title says what happens, the last button does it."
    >
      <div className="flex gap-3">
        <Opener opens="Delete project?" does="Delete" className="w-narrow">
          Remove <b>USB timer</b> from your projects? Files on your computer will be kept.
        </Opener>
        <Opener opens="Create PCB copy" does="Create copy">
          <Field label="File name" hint="The original board stays as it is.">
            <Input defaultValue="board-placement.kicad_pcb" />
          </Field>
        </Opener>
        <Opener opens="Board checks" does="Run checks" className="w-wide">
          2 errors and 1 warning are left.
        </Opener>
      </div>
    </Section>
  )
}

interface OpenerProps {
  /** The dialog's title. */
  opens: string
  /**
   * This text is both the label of the last button and what picks its look: exactly 'Delete' gives
   * the danger variant, and anything else, such as 'Create copy', gives the primary one.
   */
  does: string
  /**
   * Handed on to the dialog. The form example leaves it out and so shows the dialog without a
   * width class.
   */
  className?: string
  children: ReactNode
}

/**
 * Each opener holds its own state, so opening one dialog leaves the others alone. The title
 * doubles as the text of the button that opens it.
 */
function Opener({ opens, does, className, children }: OpenerProps) {
  const [open, setOpen] = useState(false)
  // Shared by the dialog's own close request, Cancel and the last button. Confirming therefore
  // does nothing but close.
  const close = () => setOpen(false)
  return (
    <>
      <Button onClick={() => setOpen(true)}>{opens}</Button>
      <Dialog open={open} onClose={close} title={opens} className={className}>
        {children}
        <div className="zq-actions mt-5">
          <Button variant="ghost" onClick={close}>
            Cancel
          </Button>
          <Button variant={does === 'Delete' ? 'danger' : 'primary'} onClick={close}>
            {does}
          </Button>
        </div>
      </Dialog>
    </>
  )
}

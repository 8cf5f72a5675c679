/*
 * Tells the reader that a comparison is a saved snapshot, and offers a collapsible guide with the
 * legend for the current mode and a button to the board's own drawing. It keeps no state: the open
 * flag comes in as `isOpen` and goes out through `onToggle`, so the parent has to store it.
 */
import { Button } from '../../kit/button.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { DiffLegend } from './diff-legend.tsx'
import type { DiffDrawing, DiffMode } from './diff-report.ts'

interface Props {
  drawing: DiffDrawing
  mode: DiffMode
  isOpen: boolean
  onToggle: (isOpen: boolean) => void
  /**
   * When false, it disables the button inside the guide and nothing else; the guide can still be
   * opened and read.
   */
  canOpen: boolean
  /** Opens the board's own drawing. */
  onOpenNative: (drawing: DiffDrawing) => void
}

/** How old the comparison is, and how its drawings are to be read. */
export function DiffHelp({ drawing, mode, isOpen, onToggle, canOpen, onOpenNative }: Props) {
  return (
    <div className="flex flex-wrap items-baseline gap-x-6">
      <p className="zq-hint">Saved comparison snapshot. After editing, choose Compare again.</p>
      <Disclosure label="Drawing guide" variant="compact" open={isOpen} onToggle={onToggle} className="max-w-180">
        <DiffLegend mode={mode} />
        <p className="zq-hint">
          Revision diagrams show parsed positions and connections with simplified part shapes. Inspect the board’s
          native PCB or schematic for the full drawing. This comparison does not check electrical rules or manufacturing
          readiness.
        </p>
        <Button size="sm" className="justify-self-start" disabled={!canOpen} onClick={() => onOpenNative(drawing)}>
          Open current {drawing === 'pcb' ? 'PCB' : 'schematic'}
        </Button>
      </Disclosure>
    </div>
  )
}

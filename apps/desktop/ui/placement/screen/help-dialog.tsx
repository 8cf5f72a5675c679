/*
 * Shows a fixed help text: three steps from arranging to saving, then a table of keys. It reads
 * nothing from the workspace, so it can open without a draft.
 */
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'

/**
 * The titles double as React keys and have to differ. The 200 parts are plain text here, not taken
 * from the constant that the settings menu tests, so the two must be kept in step by hand.
 */
const STEPS = [
  {
    title: '1. Arrange.',
    text: 'Click a component or use the Parts list. Drag it to move, Shift-click or box-select several, and lock anything that must stay fixed. Push neighbors moves neighbors on boards up to 200 parts; larger boards can use overlap cleanup.',
  },
  {
    title: '2. Review.',
    text: 'Open Layout checks to inspect geometric findings or preview a better layout. Apply accepts the whole preview; Cancel keeps your layout.',
  },
  {
    title: '3. Save.',
    text: 'Save layout keeps your work across restarts. Export PCB creates an unrouted copy for routing and DRC. Unsaved edits survive tab switches, but save before closing the app.',
  },
]

/**
 * Pairs of keys and meaning; the first of each pair is also the React key. They only describe the
 * shortcuts, so changing one here changes no behaviour.
 */
const KEYS = [
  ['Scroll', 'Zoom toward the pointer'],
  ['Space + drag / middle drag', 'Pan the board'],
  ['Arrow keys · Shift + arrows', 'Nudge · larger nudge'],
  ['R · F · Home', 'Rotate · focus selection · fit board'],
  ['Ctrl/Cmd + Z · Shift + Z', 'Undo · redo'],
] as const

/**
 * The `contents` class takes the wrapping `div` out of the layout, so each term and its meaning
 * are laid out directly by the list.
 */
export const HelpDialog = ({ onClose }: { onClose: () => void }) => (
  <Dialog open title="Place components with confidence" onClose={onClose}>
    <div className="flex flex-col gap-3">
      {STEPS.map(({ title, text }) => (
        <p key={title}>
          <b>{title}</b> {text}
        </p>
      ))}
      <dl className="zq-facts">
        {KEYS.map(([keys, meaning]) => (
          <div key={keys} className="contents">
            <dt>{keys}</dt>
            <dd>{meaning}</dd>
          </div>
        ))}
      </dl>
      <div className="zq-actions mt-2">
        <Button variant="primary" onClick={onClose}>
          Got it
        </Button>
      </div>
    </div>
  </Dialog>
)

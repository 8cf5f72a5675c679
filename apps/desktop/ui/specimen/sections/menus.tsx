/*
 * Shows three ways to open a menu: anchored to its button, as a workspace menu that gets its label
 * and buttons as content, and at a point on the screen. The anchored and the point menu exist only
 * while state here says so, and their items close them by resetting it.
 */
import { useRef, useState } from 'react'
import { AnchoredMenu } from '../../kit/popups/anchored-menu.tsx'
import { Button } from '../../kit/button.tsx'
import { ContextMenu, MenuItem } from '../../kit/popups/context-menu.tsx'
import { Icon } from '../../kit/icon.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { Section } from '../section.tsx'

export default function Menus() {
  // Place and open state in one: null means closed, and any point means open. The button's
  // aria-expanded comes from the same value, so the two can't disagree.
  const [place, setPlace] = useState<{ x: number; y: number } | null>(null)
  const closeMenu = () => setPlace(null)
  return (
    <Section
      title="Menus"
      note="Actions, and choices from a bar. Escape and a press outside close them, and the focus goes back to where it was."
    >
      <div className="flex gap-2">
        <Layers />
        <WorkspaceMenu
          label={
            <>
              Board <Icon name="chevronDown" width={16} height={16} aria-hidden />
            </>
          }
        >
          <button type="button">Artwork</button>
          <button type="button" disabled>
            Order options
          </button>
        </WorkspaceMenu>
        <Button
          variant="ghost"
          size="sm"
          aria-haspopup="menu"
          aria-expanded={place !== null}
          onClick={({ currentTarget }) => {
            // Taken from the button itself, even when the press lands on something inside it. The
            // result is relative to the window: a button with its left edge at 40 and its lower
            // edge at 120 opens the menu at x 40, y 120, right below it.
            const { left, bottom } = currentTarget.getBoundingClientRect()
            // Measured anew on each press, so a button that has moved since gets its menu in the
            // new place.
            setPlace({ x: left, y: bottom })
          }}
        >
          At a point
        </Button>
        {place && (
          <ContextMenu {...place} onClose={closeMenu}>
            <MenuItem onClick={closeMenu}>Rename</MenuItem>
            <MenuItem danger onClick={closeMenu}>
              Delete
            </MenuItem>
          </ContextMenu>
        )}
      </div>
    </Section>
  )
}

const LAYERS = ['Front copper', 'Back copper']

/**
 * A menu that works as a choice: the button shows the current layer, and the items act as radios,
 * of which the one equal to the state is checked.
 */
function Layers() {
  // Lets the menu find the button it belongs to. The button is always rendered, so the ref is
  // filled before the menu can open.
  const anchorRef = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  const [layer, setLayer] = useState(LAYERS[0])
  return (
    <>
      <Button
        ref={anchorRef}
        variant="ghost"
        size="sm"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        {layer}
        <Icon name="chevronDown" width={16} height={16} aria-hidden />
      </Button>
      {isOpen && (
        <AnchoredMenu
          anchorRef={anchorRef}
          label="Layer"
          align="start"
          reserve={12}
          maxHeight={300}
          onClose={() => setOpen(false)}
        >
          {LAYERS.map((name) => (
            <MenuItem
              key={name}
              role="menuitemradio"
              aria-checked={name === layer}
              onClick={() => {
                // Both updates happen in one event, so React renders once, with the new label and
                // the menu gone.
                setLayer(name)
                setOpen(false)
              }}
            >
              {name}
            </MenuItem>
          ))}
        </AnchoredMenu>
      )}
    </>
  )
}

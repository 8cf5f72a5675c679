/*
 * Draws a small cube turned like the scene, and turns a click or key press on it into a request
 * for a view. It keeps no state: the picture turns only when a new orientation comes in.
 */
import type { KeyboardEvent } from 'react'
import { Button } from '../../kit/button.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import type { Quaternion, SceneView } from '../scene/scene-types.ts'
import { viewCube } from '../scene/view-cube.ts'
import './view-cube.css'

interface Props {
  /** As the scene reports it. */
  orientation: Quaternion
  /**
   * Gets the view of the face that was chosen, or 'iso' from the 3D button.
   */
  onView: (view: SceneView) => void
}

const AXIS_COLORS: Record<string, string> = { X: '#e18c83', Y: '#81bb96', Z: '#85a9ed' }
/** From the middle of a letter to the line it stands on. */
const BASELINE = 3

/** Shows from where a 3D scene is looked at, and leads to its sides. */
export function MechanicalViewCube({ orientation, onView }: Props) {
  const { faces, axes } = viewCube(orientation)
  const onKeyDown = (event: KeyboardEvent, view: SceneView) => {
    // The browser gives an svg group no key handling, whatever its role, so Enter and Space are
    // handled here.
    if (event.key !== 'Enter' && event.key !== ' ') return
    // Space would otherwise scroll the page.
    event.preventDefault()
    onView(view)
  }
  // Later svg elements cover earlier ones, so faces are painted in the order viewCube gives, with
  // the axis letters on top.
  return (
    <nav aria-label="View orientation" className="zq-reference-viewcube flex flex-col items-center">
      <svg viewBox="0 0 92 88" width={92} height={88} role="group" aria-label="3D orientation cube">
        {faces.map(({ view, label, middle, corners }) => (
          <g
            key={view}
            role="button"
            tabIndex={0}
            aria-label={`${label} view`}
            onClick={() => onView(view)}
            onKeyDown={(event) => onKeyDown(event, view)}
          >
            <polygon points={corners.map(({ x, y }) => `${x},${y}`).join(' ')} />
            <text x={middle.x} y={middle.y + BASELINE}>
              {label}
            </text>
          </g>
        ))}
        {axes.map(({ letter, at }) => (
          <text key={letter} x={at.x} y={at.y + BASELINE} style={{ fill: AXIS_COLORS[letter] }}>
            {letter}
          </text>
        ))}
      </svg>
      <Tooltip text="Isometric view">
        <Button variant="ghost" size="sm" onClick={() => onView('iso')}>
          3D
        </Button>
      </Tooltip>
    </nav>
  )
}

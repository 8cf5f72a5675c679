import { Tooltip } from '../popups/tooltip.tsx'
import { CanvasToolButton } from './canvas-tool-button.tsx'
import { type Tool, Toolbar } from './toolbar.tsx'

interface Props {
  /** Names the tools. */
  label: string
  /** In percent of what "Fit" shows, unless `zoomHint` tells otherwise. */
  zoom: number
  zoomHint?: string
  /** Nearer with 1, further away with -1. */
  onZoom: (direction: 1 | -1) => void
  /** The chords that do the same. */
  keys?: readonly [nearer: string, further: string]
  /** Shows everything. */
  fit?: Omit<Tool, 'icon'> | undefined
  /** Other ways to look at the view. */
  more?: readonly Tool[]
  /** What is looked at, where the names of the tools tell it. */
  subject?: string
  disabled?: boolean | undefined
  className?: string
}

/** How near one is to what a canvas shows: on every canvas the same tools, at its lower left corner (`zq-canvas-foot`). */
export function ZoomTools(props: Props) {
  const { label, zoom, zoomHint, onZoom, keys, fit, more = [], subject, disabled, className = 'zq-float' } = props
  const ways: Tool[] = [...(fit ? [{ icon: 'fit', disabled, ...fit } as const] : []), ...more]
  const nameOf = (tool: string) => (subject ? `${tool} ${subject}` : tool)
  return (
    <Toolbar label={label} groups={ways.length > 0 ? [ways] : []} className={className}>
      <CanvasToolButton
        label={nameOf('Zoom out')}
        icon="minus"
        keys={keys?.[1]}
        disabled={disabled}
        onClick={() => onZoom(-1)}
      />
      <Tooltip text={zoomHint}>
        <output aria-label="Zoom level" aria-live="off" className="block w-11 text-center text-sm tabular-nums">
          {zoom}%
        </output>
      </Tooltip>
      <CanvasToolButton
        label={nameOf('Zoom in')}
        icon="plus"
        keys={keys?.[0]}
        disabled={disabled}
        onClick={() => onZoom(1)}
      />
    </Toolbar>
  )
}

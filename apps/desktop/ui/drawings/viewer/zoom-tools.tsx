import { CanvasToolButton } from '../../kit/bars/canvas-tool-button.tsx'
import { type Tool, Toolbar } from '../../kit/bars/toolbar.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'

interface Props {
  zoom: number
  fitLabel: string
  /** Nearer with 1, further away with -1. */
  onZoom: (direction: 1 | -1) => void
  onFit: () => void
  onFitWidth: () => void
  /** Only while there is a view to go back to. */
  onGoBack: (() => void) | undefined
}

export function ZoomTools({ zoom, fitLabel, onZoom, onFit, onFitWidth, onGoBack }: Props) {
  const fits: Tool[] = [
    { label: fitLabel, icon: 'fit', hint: 'Show the whole drawing', onClick: onFit },
    {
      label: 'Fit width',
      icon: 'fitWidth',
      hint: 'Fill the available width; scroll to see the rest',
      onClick: onFitWidth,
    },
  ]
  const wayBack: Tool[] = onGoBack
    ? [
        {
          label: 'Return to previous view',
          icon: 'undo',
          hint: 'Restore zoom and position from before focusing a component',
          onClick: onGoBack,
        },
      ]
    : []
  return (
    <Toolbar label="Drawing tools" groups={wayBack.length > 0 ? [fits, wayBack] : [fits]}>
      <div role="group" aria-label="Drawing zoom" className="flex flex-none items-center">
        <CanvasToolButton label="Zoom out" icon="minus" keys="-" onClick={() => onZoom(-1)} />
        <Tooltip text={`Zoom relative to the fitted drawing. ${fitLabel} resets to 100%.`}>
          <span className="zq-svg-zoom">{Math.round(zoom * 100)}%</span>
        </Tooltip>
        <CanvasToolButton label="Zoom in" icon="plus" keys="+" onClick={() => onZoom(1)} />
      </div>
    </Toolbar>
  )
}

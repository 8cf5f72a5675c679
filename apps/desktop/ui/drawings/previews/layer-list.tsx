import type { BoardLayers } from '@orvenix/model/board-layers'
import { type CSSProperties, type KeyboardEvent, useMemo, useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { boardLayerColor, boardLayerLabel } from './board-layers.ts'

interface Props {
  layers: BoardLayers['layers']
  hidden: ReadonlySet<string>
  onChange: (hidden: ReadonlySet<string>) => void
}

/** The layers of a board, to choose which of them are drawn. One tab stop; the arrow keys move in it. */
export function LayerList({ layers, hidden, onChange }: Props) {
  const colors = useMemo(() => layers.map(({ svg }) => boardLayerColor(svg)), [layers])
  const [stop, setStop] = useState(0)
  const toggle = (name: string) => {
    const others = new Set(hidden)
    if (!others.delete(name)) others.add(name)
    onChange(others)
  }
  return (
    <section aria-label="Layers" className="zq-panel zq-float w-60 max-w-full">
      <div className="zq-head">
        <h2 className="flex-1">Layers</h2>
        <Button variant="ghost" size="sm" onClick={() => onChange(new Set())}>
          Show all
        </Button>
      </div>
      <div className="min-h-0 overflow-auto p-1.5" onKeyDown={moveFocus}>
        {layers.map(({ name }, index) => (
          <label key={name} className="zq-row cursor-pointer">
            <input
              type="checkbox"
              checked={!hidden.has(name)}
              tabIndex={index === Math.min(stop, layers.length - 1) ? 0 : -1}
              onFocus={() => setStop(index)}
              onChange={() => toggle(name)}
            />
            <i className="zq-swatch" style={{ '--swatch': colors[index] } as CSSProperties} />
            <span className="zq-lines">
              <span>{boardLayerLabel(name)}</span>
              {boardLayerLabel(name) !== name && <small className="zq-ref text-xs text-muted">{name}</small>}
            </span>
          </label>
        ))}
      </div>
    </section>
  )
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const boxes = [...event.currentTarget.querySelectorAll('input')]
  const index = boxes.findIndex((box) => box === event.target)
  const destinations: Record<string, number> = {
    ArrowDown: index + 1,
    ArrowUp: index - 1,
    Home: 0,
    End: boxes.length - 1,
  }
  const destination = boxes[destinations[event.key] ?? -1]
  if (!destination) return
  event.preventDefault()
  destination.focus()
}

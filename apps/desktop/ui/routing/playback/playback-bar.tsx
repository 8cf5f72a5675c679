/*
 * Renders the controls with which a recorded routing run is played. The caller hands in the run
 * and the number of shapes, while the cursor, the speed and the view come from the cinema store.
 * Each control calls an action of that store, and the changed state then renders the bar again, so
 * nothing is kept here. In detailed mode a second row above the toolbar has a button for each
 * layer and the texts about the frame and the drawing speed.
 */
import type { CSSProperties, ReactNode } from 'react'
import { Button } from '../../kit/button.tsx'
import { CanvasToolButton } from '../../kit/bars/canvas-tool-button.tsx'
import { Select } from '../../kit/fields/field.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import type { CinemaRun } from './cinema-run.ts'
import { type CinemaView, useCinemaStore } from './playback.ts'
import { layerColor } from './run-drawing.ts'
import { frameStatusText, perfStatusText } from './status-texts.ts'

/**
 * The record type makes the compiler ask for a label when a view is added. Its keys become the
 * values of the options, which is why the cast in the select's change handler holds.
 */
const VIEWS: Record<CinemaView, string> = { activity: 'follow activity', board: 'whole board' }
/**
 * Milliseconds from one frame to the next, so a smaller number is faster: 400 gives 2.5 frames a
 * second, 30 about 33. The store begins with 120, which has to stay among these for the select to
 * show the speed in use.
 */
const SPEEDS = [
  [400, 'slow'],
  [120, 'normal'],
  [30, 'fast'],
] as const

interface Props {
  run: CinemaRun
  /** Shows the layers and what the frame tells. */
  detailed: boolean
  /** How many shapes are shown. */
  shapes: number
  /** The choice among several runs. */
  children?: ReactNode
}

/** The controls of a film. */
export function PlaybackBar({ run, detailed, shapes, children }: Props) {
  // Without a selector the bar renders on each change of the store, also when only the measured
  // speeds change.
  const { cursor, playing, followLive, viewMode, playbackMs } = useCinemaStore()
  // The actions stay the same for the life of the store, so they are read without subscribing to
  // them.
  const { goLive, togglePlaying, step, seek, setViewMode, setPlaybackMs } = useCinemaStore.getState()
  // With three frames this is 2. A run without frames gives -1, which disables the play button,
  // the slider and the step forward; the slider then shows 0, as it can't stand at -1.
  const last = run.frames.length - 1
  return (
    <div
      role="group"
      aria-label="Recorded routing playback"
      data-testid="routing-playback"
      className="zq-playback zq-float"
    >
      {detailed && <RunDetails run={run} cursor={cursor} shapes={shapes} />}
      <div className="zq-toolbar flex-wrap p-1.5">
        <Tooltip text="Follow live" keys="End">
          <Button variant={followLive ? 'secondary' : 'ghost'} size="sm" aria-pressed={followLive} onClick={goLive}>
            Live
          </Button>
        </Tooltip>
        <CanvasToolButton
          icon="stepBack"
          label="Previous frame"
          keys="["
          disabled={cursor <= 0}
          onClick={() => step(-1)}
        />
        <CanvasToolButton
          icon={playing ? 'pause' : 'play'}
          label="Play / pause"
          keys="Space"
          variant="secondary"
          disabled={last < 0}
          onClick={togglePlaying}
        />
        <CanvasToolButton
          icon="stepForward"
          label="Next frame"
          keys="]"
          disabled={cursor >= last}
          onClick={() => step(1)}
        />
        <input
          type="range"
          aria-label="Routing frame"
          aria-valuetext={frameStatusText(run, cursor)}
          className="mx-3 min-w-32 flex-1"
          min={0}
          max={Math.max(0, last)}
          value={Math.max(0, cursor)}
          disabled={last < 0}
          onChange={(event) => seek(event.currentTarget.valueAsNumber)}
        />
        <Tooltip text="View: follow the router's recent copper, or fit the whole board">
          <Select
            aria-label="Routing camera"
            value={viewMode}
            onChange={(event) => setViewMode(event.currentTarget.value as CinemaView)}
          >
            {Object.entries(VIEWS).map(([mode, label]) => (
              <option key={mode} value={mode}>
                {label}
              </option>
            ))}
          </Select>
        </Tooltip>
        <Select
          aria-label="Playback speed"
          value={playbackMs}
          onChange={(event) => setPlaybackMs(Number(event.currentTarget.value))}
        >
          {SPEEDS.map(([ms, label]) => (
            <option key={ms} value={ms}>
              {label}
            </option>
          ))}
        </Select>
        {children}
      </div>
    </div>
  )
}

/**
 * Lists the layers only once the run has its meta line; the two texts are there without it. The
 * place of a name in that list is the layer's number, by which shapes refer to it and the store
 * hides it.
 */
function RunDetails({ run, cursor, shapes }: { run: CinemaRun; cursor: number; shapes: number }) {
  const hiddenLayers = useCinemaStore((state) => state.hiddenLayers)
  const perf = useCinemaStore((state) => state.perf)
  const { toggleLayer } = useCinemaStore.getState()
  // Used twice: the line may be cut off where there is little room, and the tooltip then still has
  // all of it.
  const frameText = frameStatusText(run, cursor)
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-1 px-4 pt-2.5 text-sm">
      {run.meta?.layers.map((name, layer) => {
        const isShown = !hiddenLayers.includes(layer)
        return (
          <Tooltip key={name} text={`Toggle ${name}`}>
            <button
              type="button"
              aria-pressed={isShown}
              className="zq-ref flex min-h-6 items-center gap-1.5 aria-[pressed=false]:text-muted aria-[pressed=false]:line-through aria-[pressed=false]:[&>i]:opacity-35"
              onClick={() => toggleLayer(layer)}
            >
              <i className="zq-swatch" style={{ '--swatch': layerColor(layer) } as CSSProperties} />
              {name}
            </button>
          </Tooltip>
        )
      })}
      <Tooltip cut text={frameText} className="min-w-0 flex-1 max-[480px]:order-1 max-[480px]:basis-full">
        <span className="truncate text-muted tabular-nums max-[480px]:whitespace-normal">{frameText}</span>
      </Tooltip>
      <Tooltip text="frames/s received · last draw · shapes drawn · frames this client never received (throttled upstream)">
        <span className="text-muted tabular-nums">{perfStatusText(perf, shapes)}</span>
      </Tooltip>
    </div>
  )
}

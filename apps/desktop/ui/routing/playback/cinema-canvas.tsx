/*
 * Shows one frame of a routing run on a canvas and keeps it up to date. The run and the ground
 * come as props, the cursor, hidden layers and view from the cinema store, while the size in
 * pixels and the enlargement are taken from the canvas element itself. A change of any of these
 * schedules a paint, for which one painter is kept as long as the size stays. The time a paint
 * took goes back to the store, the number of shapes to the parent.
 */
import { themeIsDark } from '@orvenix/common/themes'
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { fractionsAt } from '../../drawings/viewer/camera.ts'
import { listenToPinch } from '../../kit/fingers.ts'
import { useTheme } from '../../state/use-theme.ts'
import type { BoardGround } from './board-ground.ts'
import { type CinemaPainter, makePainter } from './cinema-painter.ts'
import type { CinemaRun } from './cinema-run.ts'
import { useCinemaStore } from './playback.ts'
import { enlarged, NOT_ENLARGED } from './run-bounds.ts'
import { DARK_THEME, LIGHT_THEME } from './run-drawing.ts'
import { frameStatusText } from './status-texts.ts'

interface Props {
  run: CinemaRun
  ground: BoardGround | null
  /** Hears how many shapes are shown. */
  onPainted: (shapes: number) => void
}

/** The shown frame of a run. It fills the element around it. */
export function CinemaCanvas({ run, ground, onPainted }: Props) {
  const cursor = useCinemaStore((state) => state.cursor)
  const hiddenLayers = useCinemaStore((state) => state.hiddenLayers)
  const chosenView = useCinemaStore((state) => state.viewMode)
  // The router has no place any more: now it is the result that one wants to see.
  const hasEnded = cursor === run.frames.length - 1 && run.frames[cursor]?.event.kind === 'done'
  // In a run without frames a cursor of -1 equals length - 1 too, but there is no event at that
  // place, so the chosen view holds.
  const view = hasEnded ? 'board' : chosenView
  const theme = themeIsDark(useTheme()) ? DARK_THEME : LIGHT_THEME
  const canvasRef = useRef<HTMLCanvasElement>(null)
  const painterRef = useRef<CinemaPainter>(null)
  const size = usePixelSize(canvasRef)
  const enlargement = useEnlargement(canvasRef)

  useLayoutEffect(() => {
    const canvas = canvasRef.current
    const ctx = canvas?.getContext('2d')
    if (!canvas || !ctx || !size) return undefined
    const paint = () => {
      // The painter's hidden canvases must be as large as this one, so both are replaced together.
      // Setting a canvas's width or height also clears it, hence not at each paint.
      if (!painterRef.current || canvas.width !== size.width || canvas.height !== size.height) {
        Object.assign(canvas, size)
        painterRef.current = makePainter(size.width, size.height)
      }
      const start = performance.now()
      const options = { run, cursor, hiddenLayers: new Set(hiddenLayers), theme, view, enlargement, ground }
      const { shapes } = painterRef.current.paint(ctx, options)
      useCinemaStore.getState().reportDraw(performance.now() - start)
      onPainted(shapes)
    }
    // A router can write hundreds of frames in a second: only what is newest when the screen is drawn is painted.
    const request = requestAnimationFrame(paint)
    // Drops a paint that is still waiting, so that of several changes before the next screen frame
    // the last one is painted.
    return () => cancelAnimationFrame(request)
  }, [run, cursor, hiddenLayers, theme, view, enlargement, ground, size, onPainted])

  return (
    <canvas
      ref={canvasRef}
      role="img"
      aria-label={`Recorded routing, ${frameStatusText(run, cursor)}`}
      data-testid="routing-canvas"
      className="absolute inset-0 size-full"
    />
  )
}

/** Two fingers bring the picture nearer. */
function useEnlargement(ref: RefObject<HTMLElement | null>) {
  const [enlargement, setEnlargement] = useState(NOT_ENLARGED)
  useEffect(() => {
    const element = ref.current!
    const ended = new AbortController()
    listenToPinch(
      element,
      ({ from, to, factor }) => {
        const seen = element.getBoundingClientRect()
        // Builds on the latest state, since several pinch steps may come before the next render.
        setEnlargement((before) => enlarged(before, factor, fractionsAt(from, seen), fractionsAt(to, seen)))
      },
      ended.signal,
    )
    return () => ended.abort()
  }, [ref])
  return enlargement
}

/** How many of the screen's own pixels the element covers. */
function usePixelSize(ref: RefObject<HTMLElement | null>) {
  const [size, setSize] = useState<{ width: number; height: number } | null>(null)
  useLayoutEffect(() => {
    const element = ref.current
    if (!element) return undefined
    // A width of 333 at a ratio of 1.5 gives 499. The least is 1, because drawImage throws for a
    // canvas without width or height.
    const pixels = (length: number) => Math.max(1, Math.floor(length * (devicePixelRatio || 1)))
    const measure = () => {
      const [width, height] = [pixels(element.clientWidth), pixels(element.clientHeight)]
      // Keeping the known object when nothing has changed avoids a render and a repaint.
      setSize((known) => (known?.width === width && known.height === height ? known : { width, height }))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [ref])
  return size
}

/*
 * Draws the rendered board, lets the image on it be placed, and handles zooming and scrolling. The
 * zoom lives in the workspace store and reaches the layout as a CSS variable, together with the
 * picture's aspect. Once the new size is laid out, the view is scrolled so that its middle stays
 * put; a pinch takes the same path and then scrolls once more to the point between the fingers.
 * The hooks for both share one ref to the scrolling element.
 */
import { ARTWORK_ZOOM } from '@orvenix/model/board-artwork'
import {
  type CSSProperties,
  type RefObject,
  type UIEvent,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react'
import { flushSync } from 'react-dom'
import { useStore } from 'zustand'
import { bring, fractionsAt } from '../../drawings/viewer/camera.ts'
import { CanvasToolButton } from '../../kit/bars/canvas-tool-button.tsx'
import { Toolbar } from '../../kit/bars/toolbar.tsx'
import { listenToPinch, type Pinch } from '../../kit/fingers.ts'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { cornerRadius } from '@orvenix/model/artwork/outline'
import { SURROUND_MM } from '@orvenix/model/artwork/preview-layers'
import { type ArtworkState, isOccupied } from '../workspace/artwork-state.ts'
import type { ArtworkWorkspace } from '../workspace/artwork-workspace.ts'
import { ArtPlacementOverlay } from './art-placement-overlay.tsx'

interface Props {
  workspace: ArtworkWorkspace
}

/** The finished board with the handles of the image, and below it the zoom and what is shown. */
export function ArtworkCanvas({ workspace }: Props) {
  const { view, set } = workspace
  const state = useStore(view)
  const { picture, sourceUrl, sourceName, zoom, placing, resolvedPlacement, layers } = state
  // Without a picture the surface is laid out as a square.
  const aspect = picture ? picture.width / picture.height : 1
  // Spread onto the view below, which gives that element both the ref and the scroll listener.
  const keptMiddle = useKeptMiddle(zoom, aspect)
  usePinch(keptMiddle.ref, workspace)
  return (
    <figure className="zq-artwork-canvas">
      <div {...keptMiddle} className="zq-artwork-view" style={{ '--zoom': zoom, '--aspect': aspect } as CSSProperties}>
        <div className="zq-artwork-surface">
          {picture && <BoardPicture picture={picture} shape={boardShape(state)} />}
          {placing && resolvedPlacement && (
            <ArtPlacementOverlay
              crop={state.crop}
              value={resolvedPlacement}
              onChange={(placement) => set({ placement })}
              widthMm={state.widthMm}
              heightMm={state.heightMm}
              lock={state.lockProportions}
              disabled={isOccupied(state)}
            />
          )}
        </div>
      </div>
      <div className="zq-artwork-foot">
        <Toolbar
          label="Zoom"
          className="zq-float"
          groups={[[{ label: 'Fit', icon: 'fit', onClick: workspace.zoomToFit }]]}
        >
          <CanvasToolButton
            label="Zoom out"
            icon="minus"
            disabled={zoom <= ARTWORK_ZOOM.min}
            onClick={workspace.zoomOut}
          />
          <output aria-label="Zoom level" aria-live="off" className="w-11 text-center text-sm tabular-nums">
            {Math.round(zoom * 100)}%
          </output>
          <CanvasToolButton
            label="Zoom in"
            icon="plus"
            disabled={zoom >= ARTWORK_ZOOM.max}
            onClick={workspace.zoomIn}
          />
        </Toolbar>
        {sourceUrl && (
          <WorkspaceMenu label="Source image" className="zq-artwork-original">
            <figure>
              <img src={sourceUrl} alt={`Source: ${sourceName ?? 'uploaded image'}`} decoding="async" />
              <figcaption className="zq-menu-caption">Source image</figcaption>
            </figure>
          </WorkspaceMenu>
        )}
      </div>
      <figcaption>
        Artwork preview · {layers.map((layer) => (layer === 'silk' ? 'silkscreen' : layer)).join(' + ')}
      </figcaption>
    </figure>
  )
}

interface PictureProps {
  picture: ImageBitmap
  /** What of it is shown, as a clip path. */
  shape: string
}

function BoardPicture({ picture, shape }: PictureProps) {
  const canvasRef = useRef<HTMLCanvasElement>(null)
  // A canvas is emptied when its width or height is set, which React does before this effect runs,
  // so the picture is drawn afterwards and still before the browser paints. A change of shape
  // alone leaves the pixels as they are.
  useLayoutEffect(() => canvasRef.current?.getContext('2d')?.drawImage(picture, 0, 0), [picture])
  return (
    <canvas
      ref={canvasRef}
      role="img"
      aria-label="PCB artwork preview"
      width={picture.width}
      height={picture.height}
      style={{ clipPath: shape }}
    />
  )
}

/** Whoever zooms goes on seeing what was in the middle. */
function useKeptMiddle(zoom: number, aspect: number) {
  const ref = useRef<HTMLDivElement>(null)
  // Held as fractions of the whole content, so it stays valid when the content grows, and in a
  // ref, so scrolling causes no render. It begins at the centre.
  const middle = useRef({ x: 0.5, y: 0.5 })
  // By now the new zoom is in the layout but not yet on the screen, so no jump is seen.
  useLayoutEffect(() => {
    const view = ref.current
    if (!view) return
    const { clientWidth, clientHeight, scrollWidth, scrollHeight } = view
    const { x, y } = middle.current
    // With the middle at 0.5, content 2000 wide and a view of 800, it scrolls to 1000 - 400 = 600.
    // The browser limits values beyond the ends.
    view.scrollTo(x * scrollWidth - clientWidth / 2, y * scrollHeight - clientHeight / 2)
  }, [zoom, aspect])
  const onScroll = ({ currentTarget: view }: UIEvent<HTMLDivElement>) => {
    // The reverse of the sum above: (600 + 400) / 2000 gives 0.5. It also runs after scrolling by
    // code, so a position cut off at an edge becomes the new middle.
    middle.current = {
      x: (view.scrollLeft + view.clientWidth / 2) / view.scrollWidth,
      y: (view.scrollTop + view.clientHeight / 2) / view.scrollHeight,
    }
  }
  return { ref, onScroll }
}

/** Two fingers zoom, and what is between them stays there. */
function usePinch(viewRef: RefObject<HTMLElement | null>, { view: state, zoomTo }: ArtworkWorkspace) {
  // As an effect event it sees the latest props without the listener being set up again on each
  // render.
  const onPinch = useEffectEvent(({ from, to, factor }: Pinch) => {
    const view = viewRef.current
    const surface = view?.querySelector<HTMLElement>('.zq-artwork-surface')
    if (!view || !surface) return
    // Has to be measured before the zoom changes, while the fingers still lie over the old layout.
    const point = fractionsAt(from, surface.getBoundingClientRect())
    // The new size must be in the page before the point is brought to the fingers, and the scroll
    // to the kept middle happens in here too, so the pinch has the last word. The zoom is read
    // from the store, so quick pinches build on each other: 1.5 with a factor of 1.2 asks for 1.8.
    flushSync(() => zoomTo(state.getState().zoom * factor))
    bring(view, surface, point, to)
  })
  useEffect(() => {
    const ended = new AbortController()
    // The view is rendered in every case, so its ref is filled when the effect runs. Aborting the
    // signal ends the listening.
    listenToPinch(viewRef.current!, (pinch) => onPinch(pinch), ended.signal)
    return () => ended.abort()
  }, [viewRef])
}

/** The picture has a dark surround, as files do. On the canvas the board lies on the canvas's own ground. */
function boardShape(board: ArtworkState): string {
  const { widthMm, heightMm } = board
  // The picture spans the board and a surround on each side, so the shares below are taken of that
  // larger size.
  const [width, height] = [widthMm + 2 * SURROUND_MM, heightMm + 2 * SURROUND_MM]
  const percent = (length: number, of: number) => `${(100 * length) / of}%`
  const radius = cornerRadius(board)
  const inset = `${percent(SURROUND_MM, height)} ${percent(SURROUND_MM, width)}`
  // Percentages follow the canvas at any zoom. Were the surround 5 mm, an 80 × 50 board would make
  // a picture of 90 × 60: the inset is 8.33% of the height and 5.56% of the width. A radius of 3
  // mm becomes 3.33% across and 5% down, two values that keep the corner circular.
  return `inset(${inset} round ${percent(radius, width)} / ${percent(radius, height)})`
}

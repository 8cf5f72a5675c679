/*
 * Draws the boards and connections as one map and turns pointer and key events into changes of the
 * camera, the arrangement or the selection. The boards and their layout make a scene, from which
 * lines, cards and lookups derive; events find their item by the id in its data attribute. Choices
 * go up through callbacks and come back as `selection`. A press starts either a board drag or a
 * pan, and later pointer events are offered to both. The camera lives outside of React, so a pan
 * doesn't render the whole map.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import {
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { type AssemblyLink, type AssemblyNode, assemblyScene } from '../../../data/inspections/assembly.ts'
import { fractionsAt } from '../../drawings/viewer/camera.ts'
import type { Point } from '../../drawings/viewer/svg-geometry.ts'
import { ZoomTools } from '../../kit/bars/zoom-tools.tsx'
import { listenToInterruption, listenToPinch, type Pinch } from '../../kit/fingers.ts'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { BoardCard } from './board-card.tsx'
import type { BoardFace } from './board-faces.ts'
import { useBoardArrangement } from './board-drag.ts'
import { ConnectionLine } from './connection-line.tsx'
import type { MapCamera } from './map-camera.ts'
import { linkShapes, nextBoard } from './map-geometry.ts'
import type { MapSelection } from './map-selection.ts'
import { MapSurface } from './map-surface.tsx'

interface Props {
  projectId: string
  boards: ProjectBoardSources
  failed: boolean
  unavailable: boolean
  camera: MapCamera
  selection: MapSelection | null
  /** By the ids of the boards. */
  faces: Readonly<Record<string, BoardFace>>
  onChooseBoard: (node: AssemblyNode) => void
  onChooseLink: (link: AssemblyLink) => void
  onDeselect: () => void
  /** The selection was made with a key: its tools are wanted next. */
  onKeySelect: (origin: Element) => void
}

const ARROWS: Record<string, Point> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
}
/**
 * A fraction of what is seen, so a key press covers the same distance on the screen at any zoom:
 * 100 pixels in a viewport 1000 wide.
 */
const PAN_STEP = 0.1
/**
 * The factors undo each other, as 1.25 × 0.8 = 1.
 */
const ZOOM_STEP = { in: 1.25, out: 0.8 }

/**
 * With 25 boards the cards are given the camera; with 24 they aren't.
 */
const MANY_BOARDS = 24

/**
 * Events mostly start on something inside a card, so this climbs to the element with the id. It
 * gives null on the ground.
 */
const cardAt = (target: EventTarget) => (target as Element).closest<SVGGElement>('[data-assembly-node]')
/**
 * Goes through everything under the pointer from the top down, so the frontmost card is found even
 * if the event itself went to another element.
 */
const cardBelow = ({ clientX, clientY }: PointerEvent) =>
  document.elementsFromPoint(clientX, clientY).map(cardAt).find(Boolean) ?? null
const lineAt = (target: EventTarget) => (target as Element).closest<SVGGElement>('[data-assembly-link]')

/** The boards and their connections, with all that the pointer and the keys do to them and to the camera. */
export function MapCanvas(props: Props) {
  const { projectId, boards, camera, selection, faces } = props
  const viewportRef = useRef<HTMLDivElement>(null)
  const arrangement = useBoardArrangement(props)
  const { layout } = arrangement
  const scene = useMemo(() => assemblyScene(boards, layout), [boards, layout])
  // Shapes are matched to links by index when drawn, so both have to come from the same scene.
  const shapes = useMemo(() => linkShapes(scene), [scene])
  // Runs once the elements have their new places, so listeners that measure them read the right
  // ones. It stands before `useViewport` because the first measurement there fits the camera to
  // these bounds.
  useLayoutEffect(() => camera.arranged(scene.bounds), [camera, scene])

  useViewport(viewportRef, camera, arrangement.isDragging)
  const pan = usePan(viewportRef, camera)
  // The board and the line that had focus last. They come before the selection when the one tab
  // stop of each kind is chosen.
  const [stops, setStops] = useState<{ board?: string | undefined; link?: string | undefined }>({})

  // Without a card the ids are compared with undefined, so no node is found.
  const nodeOf = (card: Element | null) =>
    scene.nodes.find(({ instance }) => instance.id === card?.getAttribute('data-assembly-node'))
  const linkOf = (line: Element | null) =>
    scene.links.find(({ connection }) => connection.id === line?.getAttribute('data-assembly-link'))

  const onPointerDown = (event: PointerEvent<HTMLElement>) => {
    // As long as the map moves, nothing on it takes the pointer.
    const card = camera.isMoving ? cardBelow(event) : cardAt(event.target)
    const node = nodeOf(card)
    if (card && node) {
      // If the arrangement doesn't take the press, the board is neither focused nor chosen here.
      if (!arrangement.begin(node, card, event)) return
      event.preventDefault()
      // The browser must not scroll to the card, since the camera alone decides what is seen.
      card.focus({ preventScroll: true })
      props.onChooseBoard(node)
    } else if (event.button === 0 && !lineAt(event.target)) {
      // Just the main button on bare ground gets here. A press on a line is left to the click that
      // follows, which chooses it.
      event.preventDefault()
      pan.begin(event)
      props.onDeselect()
    }
  }
  // Set directly on the element, so that starting or ending a drag needs no render.
  const markDragging = (isDragging: boolean) => viewportRef.current?.toggleAttribute('data-dragging', isDragging)
  // Returns the element that was chosen, which `onKeySelect` needs as its origin, or null on the
  // ground.
  const choose = (target: EventTarget): Element | null => {
    const [card, line] = [cardAt(target), lineAt(target)]
    const [node, link] = [nodeOf(card), linkOf(line)]
    if (node) props.onChooseBoard(node)
    if (link) props.onChooseLink(link)
    return card ?? line
  }
  // Moving focus is enough: the focus handler of the viewport then records the tab stop and brings
  // a board into view.
  const goTo = (selector: string) =>
    viewportRef.current?.querySelector<SVGGElement>(selector)?.focus({ preventScroll: true })
  const onArrow = (event: KeyboardEvent, direction: Point) => {
    const node = nodeOf(cardAt(event.target))
    const index = scene.links.findIndex((link) => link === linkOf(lineAt(event.target)))
    event.preventDefault()
    if (event.target === viewportRef.current) {
      camera.pan({ x: direction.x * PAN_STEP, y: direction.y * PAN_STEP })
    } else if (node && event.altKey) {
      event.stopPropagation()
      // Alt with an arrow moves the board itself, by 1 or with Shift by 10. Without Alt, the arrow
      // just moves focus to a neighbour.
      const length = event.shiftKey ? 10 : 1
      arrangement.nudge(node, { x: direction.x * length, y: direction.y * length })
    } else if (node) {
      const next = nextBoard(scene.nodes, node, direction)
      if (next) goTo(`[data-assembly-node="${next.instance.id}"]`)
    } else {
      // One of the two parts is 0, so left and up give -1, right and down 1. From index 2, up goes
      // to index 1. Beyond either end there is no link, and focus stays.
      const next = scene.links[index + direction.x + direction.y]
      if (next) goTo(`[data-assembly-link="${next.connection.id}"]`)
    }
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const { key, target } = event
    const direction = ARROWS[key]
    const isOnMap = target === viewportRef.current
    // Checked first, and kept from handlers further out, so that Escape during a drag ends the
    // drag and nothing else.
    if (key === 'Escape' && arrangement.isDragging()) {
      event.preventDefault()
      event.stopPropagation()
      arrangement.cancel()
    } else if (direction) {
      onArrow(event, direction)
    } else if (isOnMap && key === 'Home') {
      event.preventDefault()
      camera.fit()
    } else if (isOnMap && (key === '+' || key === '=')) {
      camera.zoom(ZOOM_STEP.in)
    } else if (isOnMap && key === '-') {
      camera.zoom(ZOOM_STEP.out)
    } else if (!isOnMap && (key === 'Enter' || key === ' ')) {
      // A line is an SVG group, which the browser doesn't click on Enter or Space, so the choice
      // is made here. Space would otherwise scroll.
      event.preventDefault()
      const origin = choose(target)
      if (origin) props.onKeySelect(origin)
    }
  }

  const chosenBoard = selection?.kind === 'board' ? selection.board.instanceId : undefined
  const chosenLink = selection?.kind === 'link' ? selection.id : undefined
  const boardStop = tabStop(
    scene.nodes.map(({ instance }) => instance.id),
    stops.board ?? chosenBoard,
  )
  const linkStop = tabStop(
    scene.links.map(({ connection }) => connection.id),
    stops.link ?? chosenLink,
  )
  return (
    <>
      <div
        ref={viewportRef}
        role="group"
        tabIndex={0}
        data-assembly-viewport
        aria-label="Assembly canvas. Drag boards to arrange this device’s project map; drag the background to pan; scroll to zoom. Select a board to show its tools."
        className="zq-map-viewport mb-17 min-h-0 flex-1"
        onPointerDown={onPointerDown}
        onPointerMove={(event) => {
          // Both are told of each movement; the pan ignores it unless it began with the same
          // pointer.
          arrangement.move(event)
          pan.move(event)
        }}
        onPointerUp={(event) => {
          arrangement.finish(event)
          pan.end(event)
          markDragging(false)
        }}
        onPointerCancel={(event) => {
          arrangement.cancel(event)
          pan.end(event)
        }}
        onGotPointerCapture={() => markDragging(true)}
        onLostPointerCapture={(event) => {
          // The browser sends this after a normal release too, so `cancel` also runs after
          // `finish`.
          arrangement.cancel(event)
          pan.end(event)
          markDragging(false)
        }}
        onClick={({ target }) => choose(target)}
        onKeyDown={onKeyDown}
        onFocus={({ target }) => {
          const node = nodeOf(cardAt(target))
          const link = linkOf(lineAt(target))
          if (node) setStops((before) => ({ ...before, board: node.instance.id }))
          if (link) setStops((before) => ({ ...before, link: link.connection.id }))
          // Moves the camera just for focus that the browser would show, as with keys; a board
          // pressed with the pointer is in sight already.
          if (node && target.matches(':focus-visible')) camera.reveal(node)
        }}
      >
        <MapSurface camera={camera}>
          {scene.links.map(({ connection: { id, name, a, b }, ...nodes }, index) => {
            const { path, start, end } = shapes[index]!
            return (
              <ConnectionLine
                key={id}
                id={id}
                label={`${name}. ${nodes.a.instance.name} ${a.connector} to ${nodes.b.instance.name} ${b.connector}`}
                path={path}
                startX={start.x}
                startY={start.y}
                endX={end.x}
                endY={end.y}
                selected={id === chosenLink}
                isTabStop={id === linkStop}
              />
            )
          })}
          {scene.nodes.map((node) => {
            const { instance, source, x, y } = node
            return (
              <BoardCard
                key={instance.id}
                projectId={projectId}
                instanceId={instance.id}
                name={instance.name}
                sourceName={source?.source.name ?? instance.sourceId}
                status={source?.status}
                camera={scene.nodes.length > MANY_BOARDS ? camera : undefined}
                selected={instance.id === chosenBoard}
                isTabStop={instance.id === boardStop}
                x={x}
                y={y}
                {...faces[instance.id]!}
              />
            )
          })}
        </MapSurface>
      </div>
      <ViewControls
        camera={camera}
        onReset={arrangement.hasSavedPlaces ? arrangement.reset : undefined}
        projectId={projectId}
      />
    </>
  )
}

/**
 * Falls back to the first id when the wanted one has gone: of a and b, wanting c gives a. An empty
 * list gives undefined.
 */
const tabStop = (ids: readonly string[], wanted: string | undefined) =>
  wanted !== undefined && ids.includes(wanted) ? wanted : ids[0]

/** Keeps the camera to the size of its viewport, and has the wheel and two fingers zoom. */
function useViewport(viewportRef: RefObject<HTMLElement | null>, camera: MapCamera, isDragging: () => boolean) {
  // An effect event sees the latest camera while the observer and listeners below are set up just
  // once for the viewport.
  const measure = useEffectEvent(() => {
    const { clientWidth: width, clientHeight: height } = viewportRef.current!
    camera.measure({ width, height })
  })
  /** A place of the window in fractions of the viewport. */
  const fractionsOf = (place: Point): Point => fractionsAt(place, viewportRef.current!.getBoundingClientRect())
  const onWheel = useEffectEvent((event: WheelEvent) => {
    event.preventDefault()
    // While a board is dragged the wheel does nothing, though the page is still kept from
    // scrolling.
    if (!isDragging()) camera.turnWheel(event.deltaY, fractionsOf({ x: event.clientX, y: event.clientY }))
  })
  const onPinch = useEffectEvent(({ from, to, factor }: Pinch) => {
    const [before, after] = [fractionsOf(from), fractionsOf(to)]
    // The pan comes first, so that what was between the fingers is at their new place when the
    // zoom holds that place still. If the middle goes from 0.4 to 0.5 of the width, the box moves
    // by -0.1 of its own.
    camera.pan({ x: before.x - after.x, y: before.y - after.y })
    camera.zoomAt(factor, after)
  })
  useLayoutEffect(() => {
    const viewport = viewportRef.current!
    measure()
    const sizes = new ResizeObserver(() => measure())
    sizes.observe(viewport)
    const ended = new AbortController()
    const { signal } = ended
    // Added by hand because `preventDefault` has no effect in a passive listener.
    viewport.addEventListener('wheel', (event) => onWheel(event), { signal, passive: false })
    listenToPinch(viewport, (pinch) => onPinch(pinch), signal)
    return () => {
      sizes.disconnect()
      ended.abort()
    }
  }, [viewportRef])
}

/** Dragging the ground moves the camera. */
function usePan(viewportRef: RefObject<HTMLElement | null>, camera: MapCamera) {
  // Where the drag began and what the camera showed then; null while nothing is panned.
  const pan = useRef<{ pointerId: number; x: number; y: number; box: MapCamera['box'] } | null>(null)
  useEffect(() => listenToInterruption(() => void (pan.current = null)), [])
  return {
    begin({ pointerId, clientX: x, clientY: y }: PointerEvent) {
      viewportRef.current?.focus({ preventScroll: true })
      // With the pointer captured, the drag goes on outside the viewport as well.
      viewportRef.current?.setPointerCapture(pointerId)
      pan.current = { pointerId, x, y, box: camera.box }
    },
    move({ pointerId, clientX, clientY }: PointerEvent) {
      const from = pan.current
      const { width, height } = camera.viewport
      if (from?.pointerId !== pointerId) return
      // Reckoned from the start of the drag, so rounding doesn't add up. Dragging 200 pixels to
      // the right in a viewport 1000 wide gives -0.2, and a box 500 wide moves by -100: the ground
      // follows the pointer.
      camera.pan({ x: (from.x - clientX) / width, y: (from.y - clientY) / height }, from.box)
    },
    end({ pointerId }: PointerEvent) {
      if (pan.current?.pointerId === pointerId) pan.current = null
    },
  }
}

interface ControlsProps {
  projectId: string
  camera: MapCamera
  /** Only while the user has arranged anything. */
  onReset: (() => void) | undefined
}

function ViewControls({ projectId, camera, onReset }: ControlsProps) {
  const boxRef = useRef<HTMLDivElement>(null)
  // As a rounded number, this draws the controls anew just when the percentage changes. A viewport
  // of 1000 pixels showing 800 units gives 125.
  const percent = useSyncExternalStore(camera.subscribe, () => Math.round(camera.scaleOf(camera.box) * 100))
  // A counter, so that each reset runs the effect again. By then the restored layout has been
  // rendered and the camera knows its bounds; fitting within the click would still use the old
  // ones.
  const [resets, setResets] = useState(0)
  useEffect(() => {
    if (resets === 0) return undefined
    camera.fit()
    // The pressed button has gone, and "Fit" is the last one.
    const fit = () => [...(boxRef.current?.querySelectorAll('button') ?? [])].at(-1)
    // Asks for the button when focus is to be placed, and gives null if another project has become
    // active by then.
    return focusIfLost(() => (isActiveProject(projectId) ? fit() : null))
  }, [resets, projectId, camera])
  const reset = onReset && {
    label: 'Reset layout',
    name: 'Reset map layout',
    icon: 'undo' as const,
    hint: 'Restore this device’s map to the project’s declared arrangement',
    onClick: () => {
      onReset()
      setResets(resets + 1)
    },
  }
  return (
    <div ref={boxRef} className="zq-canvas-foot items-center">
      <ZoomTools
        label="Assembly view controls"
        subject="assembly"
        zoom={percent}
        onZoom={(direction) => camera.zoom(direction > 0 ? ZOOM_STEP.in : ZOOM_STEP.out)}
        fit={{ label: 'Fit', onClick: () => camera.fit() }}
        more={reset && [reset]}
      />
      <p className="zq-hint max-[1100px]:hidden">
        Drag boards to arrange · Layout is a project map, not installed positions
      </p>
    </div>
  )
}

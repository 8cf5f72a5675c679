/*
 * Lets the user move boards with the pointer or in steps, and saves their places in the UI store.
 * A press calls begin, which records the drag in a ref; move then shows a temporary layout, and
 * finish saves the place if the pointer went far enough. Whatever stops a drag goes through end,
 * which clears the ref and the temporary layout together.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { type PointerEvent, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { handMoved } from '../../../data/connection/hand.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import {
  type AssemblyMapPosition,
  assemblyMapLayoutKey,
  type AssemblyNode,
  type AssemblySelection,
  assemblySelectionState,
  captureAssemblySelection,
  restoreAssemblyMapLayout,
} from '../../../data/inspections/assembly.ts'
import type { Point } from '../../drawings/viewer/svg-geometry.ts'
import { listenToInterruption } from '../../kit/fingers.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { MapCamera } from './map-camera.ts'
import { mapCoordinate } from './map-geometry.ts'

type Layout = Record<string, AssemblyMapPosition>

/** Shorter ways are clicks with an unsteady hand. */
const THRESHOLD = 4

/**
 * Fixed at the press, apart from hasMoved, so that new data or a moving camera can't shift the
 * board under the pointer.
 */
interface Drag {
  selection: AssemblySelection
  layoutKey: string
  element: Element
  pointerId: number
  /** Where the pointer was pressed, and where the board stood then. */
  pressed: Point
  from: Point
  /** Units of the map for each pixel. */
  scale: Point
  /**
   * Stays true once set, so a board that is dragged back close to its start is still placed there
   * and not taken for a click.
   */
  hasMoved: boolean
  /** The saved places at the press. */
  layout: Layout
}

interface Options {
  projectId: string
  boards: ProjectBoardSources
  /** The boards can't be read any more. */
  failed: boolean
  /** It isn't certain what the boards are now. */
  unavailable: boolean
  camera: MapCamera
}

/** Where the user has put the boards on this device's map. The places belong to no file of the project. */
export function useBoardArrangement({ projectId, boards, failed, unavailable, camera }: Options) {
  const { baseUrl } = useCore()
  const layoutKey = assemblyMapLayoutKey(baseUrl, projectId)
  const stored = useUiStore((ui) => ui.assemblyMapLayouts[layoutKey])
  const saved = useMemo(() => restoreAssemblyMapLayout(boards, stored), [boards, stored])
  const [moving, setMoving] = useState<Layout | null>(null)
  // A ref, because pointer events may follow each other before React renders again and must see
  // the current drag.
  const drag = useRef<Drag | null>(null)

  // Reckoned from the press each time, so rounding doesn't add up. If 1000 pixels show 2000 units,
  // the scale is 2, and 40 pixels to the right take a board from 290 to 370.
  const placeOf = ({ selection, from, scale, pressed }: Drag, { clientX, clientY }: PointerEvent) => ({
    units: 'canvas-px' as const,
    sourceId: selection.sourceId,
    x: mapCoordinate(from.x + (clientX - pressed.x) * scale.x),
    y: mapCoordinate(from.y + (clientY - pressed.y) * scale.y),
  })
  const isOutdated = ({ layoutKey: key, selection }: Drag) =>
    failed || key !== layoutKey || assemblySelectionState(boards, selection) === 'stale'
  // The straight distance counts: 4 pixels sideways pass, while 2 across and 3 down make about 3.6
  // and don't.
  const passesThreshold = ({ pressed }: Drag, { clientX, clientY }: PointerEvent) =>
    Math.hypot(clientX - pressed.x, clientY - pressed.y) >= THRESHOLD
  const store = (instanceId: string, place: AssemblyMapPosition) =>
    useUiStore.getState().setAssemblyMapPosition(layoutKey, projectId, instanceId, place)

  // The ref is emptied before the capture is released, so an event caused by the release finds no
  // drag. The ended drag is returned because finish still needs it.
  const end = () => {
    const ended = drag.current
    drag.current = null
    setMoving(null)
    if (ended?.element.hasPointerCapture(ended.pointerId)) ended.element.releasePointerCapture(ended.pointerId)
    return ended
  }

  const cancelOutdated = useEffectEvent(() => {
    if (drag.current && isOutdated(drag.current)) end()
  })
  // A pointer that rests sends no events, so changed boards have to end an outdated drag from
  // here.
  useEffect(() => cancelOutdated(), [layoutKey, boards, failed])
  const cancelDrag = useEffectEvent(() => void end())
  useEffect(() => listenToInterruption(() => cancelDrag()), [])

  return {
    layout: moving ?? saved,
    hasSavedPlaces: Object.keys(saved).length > 0,
    isDragging: () => drag.current !== null,
    /** Tells whether the press has taken hold of the board. */
    begin(node: AssemblyNode, element: Element, event: PointerEvent): boolean {
      const selection = captureAssemblySelection(boards, node.instance.id)
      const { width, height } = camera.viewport
      // A second pointer can't take over a running drag. A viewport without width or height is
      // refused because the scale divides by both.
      if (event.button !== 0 || unavailable || drag.current || !selection || !width || !height) return false
      // Capture keeps the events coming to this element when the pointer leaves the card.
      element.setPointerCapture(event.pointerId)
      drag.current = {
        selection,
        layoutKey,
        element,
        pointerId: event.pointerId,
        pressed: { x: event.clientX, y: event.clientY },
        from: { x: node.x, y: node.y },
        scale: { x: camera.box.width / width, y: camera.box.height / height },
        hasMoved: false,
        layout: saved,
      }
      return true
    },
    move(event: PointerEvent) {
      const current = drag.current
      if (current?.pointerId !== event.pointerId) return
      if (isOutdated(current)) return void end()
      if (!current.hasMoved && !passesThreshold(current, event)) return
      current.hasMoved = true
      handMoved()
      setMoving({ ...current.layout, [current.selection.instanceId]: placeOf(current, event) })
    },
    finish(event: PointerEvent) {
      if (drag.current?.pointerId !== event.pointerId) return
      // The drag ends before the checks, so a release that saves nothing still clears the
      // temporary layout. The threshold is tested again for a release that no move event preceded.
      const ended = end()
      if (!ended || isOutdated(ended) || !(ended.hasMoved || passesThreshold(ended, event))) return
      store(ended.selection.instanceId, placeOf(ended, event))
    },
    cancel: (event?: PointerEvent) => {
      // Without an event whatever drag is running ends; with one, only the drag of that pointer.
      if (!event || drag.current?.pointerId === event.pointerId) end()
    },
    nudge({ instance, x, y }: AssemblyNode, step: Point) {
      if (unavailable) return
      store(instance.id, {
        units: 'canvas-px',
        sourceId: instance.sourceId,
        x: mapCoordinate(x + step.x),
        y: mapCoordinate(y + step.y),
      })
    },
    reset: () => {
      // A running drag has to end first: its temporary layout would hide the reset, and its
      // release would save a place again.
      end()
      useUiStore.getState().resetAssemblyMapLayout(layoutKey, projectId)
    },
  }
}

import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { createStore } from 'zustand/vanilla'
import { messageOf } from '@orvenix/common/message-of'
import { MechanicalScene } from '../scene/mechanical-scene.ts'
import type { MechanicalSceneCallbacks, Quaternion } from '../scene/scene-types.ts'
import { type ShownPanels, sizeText, stageInsets } from './workspace-state.ts'

/** What changes with every drawn frame. Only what shows it is drawn anew. */
export interface SceneReadings {
  /** In percent. */
  zoom: number
  orientation: Quaternion
  /** The last distance that was measured, in millimetres. */
  measured: number | null
}

type Callbacks = Pick<MechanicalSceneCallbacks, 'select' | 'transform' | 'error'>

/** A 3D scene in the element, for as long as that is there. Without one the rest of the workspace goes on. */
export function useScene(stage: HTMLElement | null, callbacks: Callbacks) {
  const [scene, setScene] = useState<MechanicalScene | null>(null)
  const [readings] = useState(() =>
    createStore<SceneReadings>(() => ({ zoom: 100, orientation: [0, 0, 0, 1], measured: null })),
  )
  const select = useEffectEvent(callbacks.select)
  const transform = useEffectEvent(callbacks.transform)
  const fail = useEffectEvent(callbacks.error)

  useEffect(() => {
    if (!stage) return undefined
    try {
      const started = new MechanicalScene(stage, {
        select: (id) => select(id),
        transform: (id, position, rotation) => transform(id, position, rotation),
        error: (message) => fail(message),
        measured: (measured) => readings.setState({ measured }),
        zoom: (zoom) => readings.setState({ zoom }),
        orientation: (orientation) => readings.setState({ orientation }),
      })
      // oxlint-disable-next-line react/set-state-in-effect -- it needs the element, which is there only now
      setScene(started)
      return () => {
        setScene(null)
        started.dispose()
      }
    } catch (error) {
      fail(`Could not start the 3D viewer: ${messageOf(error)}`)
      return undefined
    }
  }, [stage, readings])
  return { scene, readings }
}

/** Keeps what is shown clear of the panels, which stand in `frame`. The bar above the canvas lies over the stage as well. */
export function useStageInsets(
  scene: MechanicalScene | null,
  frame: HTMLElement | null,
  { isImport, addEntry, left, right }: ShownPanels,
  canvas: boolean,
): void {
  useEffect(() => {
    if (!scene || !frame) return undefined
    const apply = (fits: boolean) => {
      const insets = stageInsets({ isImport, addEntry, left, right }, canvas, frame.clientWidth)
      scene.setViewportInsets({ ...insets, top: insets.top + frame.offsetTop }, fits)
    }
    apply(true)
    const sizes = new ResizeObserver(() => apply(false))
    sizes.observe(frame)
    return () => sizes.disconnect()
  }, [scene, frame, isImport, addEntry, left, right, canvas])
}

/** How large a model is where it stands. `revision` counts what the scene was given; null as long as that is nothing. */
export const useModelSize = (scene: MechanicalScene | null, id: string | null, revision: number): string | null =>
  useMemo(() => {
    const box = revision > 0 && id !== null ? scene?.bounds(id) : null
    return box && !box.isEmpty() ? sizeText(box) : null
  }, [scene, id, revision])

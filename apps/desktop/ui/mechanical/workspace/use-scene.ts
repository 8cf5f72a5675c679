import { messageOf } from '@orvenix/common/message-of'
import { useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { MechanicalScene } from '../scene/mechanical-scene.ts'
import { type ShownPanels, sizeText, stageInsets } from './workspace-state.ts'
import type { Workspace } from './workspace.ts'

/** A 3D scene in the element, for as long as that is there. Without one the rest of the workspace goes on. */
export function useScene(stage: HTMLElement | null, workspace: Workspace): MechanicalScene | null {
  const [scene, setScene] = useState<MechanicalScene | null>(null)
  useEffect(() => {
    if (!stage) return undefined
    const { readings, selectModel, session } = workspace
    try {
      const started = new MechanicalScene(stage, {
        select: selectModel,
        transform: (id, position, rotation) => session.patch(id, { position, rotation }),
        error: session.showError,
        measured: (measured) => readings.setState({ measured }),
        zoom: (zoom) => readings.setState({ zoom }),
        orientation: (orientation) => readings.setState({ orientation }),
      })
      workspace.connectScene(started)
      // oxlint-disable-next-line react/set-state-in-effect -- it needs the element, which is there only now
      setScene(started)
      return () => {
        workspace.connectScene(null)
        setScene(null)
        started.dispose()
      }
    } catch (error) {
      session.showError(`Could not start the 3D viewer: ${messageOf(error)}`)
      return undefined
    }
  }, [stage, workspace])
  return scene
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
    const apply = () => {
      const insets = stageInsets({ isImport, addEntry, left, right }, canvas, frame.clientWidth)
      scene.setViewportInsets({ ...insets, top: insets.top + frame.offsetTop })
    }
    apply()
    const sizes = new ResizeObserver(apply)
    sizes.observe(frame)
    return () => sizes.disconnect()
  }, [scene, frame, isImport, addEntry, left, right, canvas])
}

/** How large the selected model is where it stands; null as long as the scene doesn't show it. */
export function useModelSize({ view, scene }: Workspace): string | null {
  const id = useStore(view, ({ selected }) => selected)
  const revision = useStore(view, ({ assembly }) => assembly.modelRevision)
  return useMemo(() => {
    const box = revision > 0 && id !== null ? scene()?.bounds(id) : null
    return box && !box.isEmpty() ? sizeText(box) : null
  }, [scene, id, revision])
}

import { useEffect, useState } from 'react'
import { createStore } from 'zustand/vanilla'
import type { MechanicalModelSource } from '../../mechanical/scene/model-source.ts'
import { MechanicalScene } from '../../mechanical/scene/mechanical-scene.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import { enclosureErrorMessage } from '../../widgets/enclosure-error-message.ts'
import { followLook, followModels, followPanels } from './follow-designer.ts'
import { selectModel, transformModel } from './scene-handlers.ts'
import { followDesign, lendModels, type ShownModels } from './shown-models.ts'

interface Options {
  /** The element in which the scene is drawn; null as long as it isn't there. */
  canvas: HTMLElement | null
  /** Whether the designer is seen. Meanwhile its scene is left as it is. */
  active: boolean
  /** Gets the boards and cables for the assembly. */
  onAssemblyModelsChange: (models: MechanicalModelSource[]) => void
}

/** Shows the design in 3D. Where the window offers none, the rest of the designer goes on. */
export function useDesignerScene(
  designer: EnclosureDesigner,
  { canvas, active, onAssemblyModelsChange }: Options,
): void {
  const [shown] = useState(() => createStore<ShownModels>(() => ({ models: [], isWhole: false })))
  useEffect(() => followDesign(designer, shown), [designer, shown])
  useEffect(() => lendModels(designer, shown, onAssemblyModelsChange), [designer, shown, onAssemblyModelsChange])

  const [scene, setScene] = useState<MechanicalScene | null>(null)
  useEffect(() => {
    if (!canvas) return undefined
    const started = startScene(designer, canvas)
    // oxlint-disable-next-line react/set-state-in-effect -- it needs the element, which is there only now
    setScene(started)
    return () => {
      designer.camera.scene = null
      setScene(null)
      started?.dispose()
    }
  }, [designer, canvas])
  useEffect(() => (scene ? followLook(designer, scene) : undefined), [designer, scene])
  useEffect(() => {
    if (!scene || !canvas || !active) return undefined
    const stops = [followPanels(designer, scene, canvas), followModels(designer, scene, shown)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [designer, scene, canvas, active, shown])
}

function startScene(designer: EnclosureDesigner, canvas: HTMLElement): MechanicalScene | null {
  const { camera, readings, set, view } = designer
  try {
    const scene = new MechanicalScene(canvas, {
      select: (id) => selectModel(designer, id),
      transform: (id, position, rotation) => {
        const { design } = view.getState()
        transformModel(designer, id, position, rotation)
        if (view.getState().design === design) scene.updateTransforms() // it was refused: the model goes back
      },
      measured: (measured) => readings.setState({ measured }),
      zoom: (zoom) => readings.setState({ zoom }),
      orientation: (orientation) => readings.setState({ orientation }),
      viewChanged: () => {
        for (const tell of camera.drawn) tell()
      },
      error: (error) => set({ error }),
    })
    camera.scene = scene
    return scene
  } catch (error) {
    set({ error: enclosureErrorMessage(error) })
    return null
  }
}

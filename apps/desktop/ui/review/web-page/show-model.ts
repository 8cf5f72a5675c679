import { loadModel } from '../../mechanical/three/load-model.ts'
import { ModelStage } from '../../mechanical/viewer/model-stage.ts'

/** Draws the board's model in this place, where the visitor turns it. */
export async function showModel(file: ArrayBuffer, place: HTMLElement): Promise<void> {
  const model = await loadModel(file, 'board.glb')
  const isLost = () => place.replaceChildren('The browser has ended the 3D view. Load the page again.')
  new ModelStage(place, isLost).show(model)
}

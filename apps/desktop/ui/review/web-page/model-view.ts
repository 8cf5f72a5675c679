// Runs on the web page of a shared project, alone: it lets visitors turn the boards that otherwise could only be downloaded.
import { loadModel } from '../../mechanical/three/load-model.ts'
import { ModelStage } from '../../mechanical/viewer/model-stage.ts'

for (const link of document.querySelectorAll<HTMLAnchorElement>('a[data-model]')) {
  const button = document.createElement('button')
  button.textContent = 'Show in 3D'
  button.onclick = () => void show(link, button)
  link.before(button, ' ')
}

async function show(link: HTMLAnchorElement, button: HTMLButtonElement): Promise<void> {
  const place = document.createElement('div')
  place.className = 'model'
  button.disabled = true
  button.textContent = 'Opening the 3D model…'
  try {
    const answer = await fetch(link.href)
    if (!answer.ok) throw new Error('This page has changed. Load it again.')
    const model = await loadModel(await answer.arrayBuffer(), 'board.glb')
    button.replaceWith(place)
    new ModelStage(place, () => place.replaceChildren('The browser has ended the 3D view. Load the page again.')).show(
      model,
    )
  } catch (error) {
    place.remove()
    link.before(error instanceof Error ? error.message : String(error), ' ')
    button.remove()
  }
}

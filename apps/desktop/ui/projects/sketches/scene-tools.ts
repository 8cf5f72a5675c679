import {
  exportToBlob,
  getNonDeletedElements,
  loadFromBlob,
  reconcileElements,
  serializeAsJSON,
} from '@excalidraw/excalidraw'
import type { AppState } from '@excalidraw/excalidraw/types'
import type { Scene, SceneTools } from './scene.ts'

const PICTURE_MARGIN = 16

const serializeScene: SceneTools['serializeScene'] = ({ elements, appState, files }) =>
  serializeAsJSON(elements, appState, files, 'local')

/** Pages of others that would open within the sketch. */
const EMBEDDED = ['iframe', 'embeddable']

/** Only what lies in the file itself is shown: a picture elsewhere would tell its owner who looks at the sketch. */
const loadScene: SceneTools['loadScene'] = async (file) => {
  const { elements, appState, files } = await loadFromBlob(file, null, null)
  // The rest is that of a canvas just opened. Taken over, it would change the user's tool, pen and theme.
  const { viewBackgroundColor, gridSize, gridStep, gridModeEnabled } = appState
  return {
    elements: elements.filter(({ type }) => !EMBEDDED.includes(type)),
    appState: { viewBackgroundColor, gridSize, gridStep, gridModeEnabled },
    files: Object.fromEntries(Object.entries(files).filter(([, { dataURL }]) => /^data:image\//i.test(dataURL))),
  }
}

const exportPicture: SceneTools['exportPicture'] = ({ elements, appState, files }) =>
  exportToBlob({
    elements: getNonDeletedElements(elements),
    appState: { ...appState, exportBackground: true, exportWithDarkMode: false, exportEmbedScene: true },
    files,
    mimeType: 'image/png',
    exportPadding: PICTURE_MARGIN,
  })

type Elements = Parameters<typeof reconcileElements>[0]
type OtherElements = Parameters<typeof reconcileElements>[1]

const mergeScenes = (scene: Scene, other: Scene): Scene => ({
  appState: scene.appState,
  // What is being drawn at this moment is named in the view's state, and stays as it is.
  elements: reconcileElements(scene.elements as Elements, other.elements as OtherElements, scene.appState as AppState),
  files: { ...other.files, ...scene.files },
})

export const sceneTools: SceneTools = { serializeScene, loadScene, exportPicture, mergeScenes }

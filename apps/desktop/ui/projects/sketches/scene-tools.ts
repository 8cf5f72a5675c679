import { exportToBlob, getNonDeletedElements, loadFromBlob, serializeAsJSON } from '@excalidraw/excalidraw'
import type { SceneTools } from './scene.ts'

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

export const sceneTools: SceneTools = { serializeScene, loadScene, exportPicture }

import '@excalidraw/excalidraw/index.css'
import './sketch-canvas.css'
import { Excalidraw, MainMenu } from '@excalidraw/excalidraw'
import type { AppState, ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types'
import { type KeyboardEvent, useEffect, useState } from 'react'
import type { Scene, SketchCanvasControl } from './scene.ts'

interface Props {
  /** What the canvas begins with. */
  scene: Scene | null
  dark: boolean
  onReady: (control: SketchCanvasControl) => void
  onChange: (scene: Scene) => void
}

const PENCIL: AppState['activeTool'] = {
  type: 'freedraw',
  customType: null,
  lastActiveTool: null,
  locked: false,
}

/** The canvas and its tools. */
export function SketchCanvas({ scene, dark, onReady, onChange }: Props) {
  const [initialData] = useState(
    () =>
      scene
        ? {
            elements: scene.elements,
            appState: lastingState(scene.appState),
            files: scene.files,
            scrollToContent: scene.appState.scrollX === undefined,
          }
        : { appState: { activeTool: PENCIL } }, // for whoever comes to draw
  )
  const [showsHelp, setShowsHelp] = useState(false)
  useEffect(() => {
    if (!showsHelp) return undefined
    // The window of keys would give the focus to a link that is hidden here, and then not hear Escape.
    const frame = requestAnimationFrame(() =>
      document.querySelector<HTMLElement>('.HelpDialog .Modal__content')?.focus(),
    )
    return () => cancelAnimationFrame(frame)
  }, [showsHelp])

  return (
    <div ref={nameMenu} className="h-full" onKeyDownCapture={keepFromSavingFiles}>
      <Excalidraw
        initialData={initialData}
        theme={dark ? 'dark' : 'light'}
        autoFocus
        aiEnabled={false}
        validateEmbeddable={false}
        UIOptions={{ canvasActions: { loadScene: false, saveToActiveFile: false, export: false, toggleTheme: false } }}
        excalidrawAPI={(canvas) => onReady(controlOf(canvas))}
        onChange={(elements, appState, files) => {
          setShowsHelp(appState.openDialog?.name === 'help')
          onChange({ elements, appState, files })
        }}
      >
        <MainMenu>
          <MainMenu.DefaultItems.SearchMenu />
          <MainMenu.DefaultItems.Help />
          <MainMenu.DefaultItems.ClearCanvas />
          <MainMenu.Separator />
          <MainMenu.DefaultItems.ChangeCanvasBackground />
        </MainMenu>
      </Excalidraw>
    </div>
  )
}

/** Goes to the box around the canvas as its `ref`: the library leaves the button of its menu without a name. */
function nameMenu(box: HTMLElement | null) {
  if (!box) return undefined
  const name = () =>
    box.querySelector('.main-menu-trigger:not([aria-label])')?.setAttribute('aria-label', 'Canvas menu')
  const changes = new MutationObserver(name)
  changes.observe(box, { childList: true, subtree: true })
  return () => changes.disconnect()
}

/** The keys that open the sketch pad would save a file from within it, and pick up a colour besides. */
function keepFromSavingFiles(event: KeyboardEvent): void {
  if (!(event.ctrlKey || event.metaKey) || !event.shiftKey || event.key.toLowerCase() !== 's') return
  event.preventDefault()
  event.stopPropagation()
}

/** The view and the pen. Tools in use, open menus and selections belong to the canvas that was closed. */
const lastingState = (appState: Partial<AppState>): Partial<AppState> =>
  Object.fromEntries(
    Object.entries(appState).filter(([name]) =>
      /^(scroll[XY]|zoom|viewBackgroundColor|grid.*|currentItem.*)$/.test(name),
    ),
  )

function controlOf(canvas: ExcalidrawImperativeAPI): SketchCanvasControl {
  const fit = () =>
    canvas.scrollToContent(canvas.getSceneElements(), { fitToViewport: true, viewportZoomFactor: 0.65, maxZoom: 1 })
  return {
    scene: () => ({
      elements: canvas.getSceneElementsIncludingDeleted(),
      appState: canvas.getAppState(),
      files: canvas.getFiles(),
    }),
    replace({ elements, appState, files }) {
      canvas.resetScene()
      canvas.addFiles(Object.values(files))
      canvas.updateScene({ elements, appState: appState as AppState })
      fit()
    },
    fit,
    takesEscape() {
      const state = canvas.getAppState()
      const open = [
        state.contextMenu,
        state.croppingElementId,
        state.editingLinearElement,
        state.editingTextElement,
        state.multiElement,
        state.newElement,
        state.openMenu,
        state.openPopup,
        state.openSidebar,
      ]
      return state.activeTool.type !== 'selection' || open.some(Boolean)
    },
  }
}

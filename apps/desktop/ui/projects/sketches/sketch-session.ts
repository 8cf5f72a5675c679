/*
 * Runs one opening of the sketch pad: a small store, view, holds what is shown, and the returned
 * actions change it. begin() brings back an unsaved draft, and until it ends, importing, opening
 * and attaching do nothing. Imported files and saved copies both pass through loadDrawing(), which
 * fills the canvas first and the draft from it. attach() turns the canvas or the chosen image into
 * a file, saves it, adds it to the chat and leaves. end() belongs to the unmounting of the pad.
 */
import { messageOf } from '@orvenix/common/message-of'
import { createStore } from 'zustand/vanilla'
import { basename } from '../../kit/file-kinds.ts'
import { newChatDraftKey } from '../../state/draft-key.ts'
import type { SketchMode } from '../../state/ui-state.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { createSketchDraftSession, type SketchCore } from './draft-session.ts'
import { KeptDraft, type SketchMemory } from './kept-draft.ts'
import { hasSceneExtension, isEditableSketchSource, MAX_EDITABLE_SKETCH_BYTES } from './recovery-store.ts'
import { hasDrawing, type SceneTools, type SketchCanvasControl } from './scene.ts'
import { SCENE_EXTENSION, SCENE_TYPE, sketchRecoveryKey } from './sketch-files.ts'

/**
 * setCanvas finds this error again by comparing the text, so whatever reports a missing canvas has
 * to use this constant.
 */
const STILL_LOADING = 'The drawing canvas is still loading. Try again in a moment.'

/** What the sketch pad was opened for. It stays with that, wherever the user goes meanwhile. */
export interface SketchTarget {
  projectId: string | null
  threadId: string | null
  /** A saved drawing of which a copy is asked for. */
  sourcePath: string | null
}

interface SketchView {
  mode: SketchMode
  busy: 'opening' | 'saving' | null
  /** Looking for a draft on this device. */
  recovering: boolean
  /** A drawing was saved, and there is nothing more to do. */
  completed: boolean
  isCanvasReady: boolean
  hasDrawing: boolean
  /** Of the imported drawing. */
  sourceName: string | null
  /** The picture to be attached as it is. */
  image: File | null
  showsOptions: boolean
  status: string | null
  error: string | null
}

interface Options {
  target: SketchTarget
  mode: SketchMode
  core: SketchCore & { baseUrl: string; readFileBlob: (projectId: string, path: string) => Promise<Blob> }
  memory: SketchMemory
  loadTools: () => Promise<SceneTools>
}

export type SketchSession = ReturnType<typeof createSketchSession>

/** One opening of the sketch pad: its state, and what its buttons do. */
export function createSketchSession({ target, mode, core, memory, loadTools }: Options) {
  const view = createStore<SketchView>(() => ({
    mode,
    busy: null,
    recovering: true,
    completed: false,
    isCanvasReady: false,
    hasDrawing: false,
    sourceName: null,
    image: null,
    showsOptions: target.sourcePath !== null,
    status: null,
    error: null,
  }))
  const set = (change: Partial<SketchView>) => view.setState(change)
  // recovering starts out true, so nothing passes before begin() is done. completed is never set
  // back, which rules out a second save in the same session.
  const isIdle = () => !view.getState().busy && !view.getState().recovering && !view.getState().completed

  const saving = createSketchDraftSession(core, target.projectId, (projectId) =>
    useUiStore.getState().adoptSketchProject(projectId),
  )
  const draft = new KeptDraft({
    memory,
    loadTools,
    // A function, because the key follows the project of the saving session, while
    // target.projectId stays as it was at the opening.
    currentKey: () => sketchRecoveryKey(core.baseUrl, saving.projectId, target.threadId),
    onStatus: (status) => set({ status }),
  })
  let canvas: SketchCanvasControl | null = null
  let asksForCopy = target.sourcePath !== null

  const showDraft = () =>
    set({ hasDrawing: draft.scene !== null && hasDrawing(draft.scene), sourceName: draft.source?.name ?? null })

  /** One action at a time. What it throws is shown. */
  async function act(busy: 'opening' | 'saving', action: () => Promise<void>, explain: (error: unknown) => string) {
    // Callers check isIdle() themselves. busy is set before the first await, so a second click
    // already finds the session occupied.
    set({ busy, error: null })
    try {
      await action()
    } catch (error) {
      set({ error: explain(error) })
    } finally {
      set({ busy: null })
    }
  }

  // Asked again after each wait that comes before using the canvas, since the user may have closed
  // the pad or switched the view in the meantime.
  function readyCanvas(): SketchCanvasControl {
    if (!canvas) throw new Error(STILL_LOADING)
    return canvas
  }

  // The file is read and checked for a drawing before anything is replaced, so one that fails
  // leaves the present drawing alone. The draft takes the scene back from the canvas, since
  // loadScene returns only a few fields of the app state.
  async function loadDrawing(file: File, source: File | null): Promise<void> {
    readyCanvas()
    const { loadScene } = await loadTools()
    const scene = await loadScene(file)
    if (!hasDrawing(scene)) throw new Error('This file has no editable drawing.')
    const shown = readyCanvas()
    shown.replace(scene)
    draft.replace(shown.scene(), source)
    showDraft()
    set({ showsOptions: false })
  }

  async function drawingToSave() {
    readyCanvas()
    const { exportPicture } = await loadTools()
    // Taken after the tools have loaded, so the picture shows what is on the canvas now, not at
    // the click.
    const scene = readyCanvas().scene()
    if (!hasDrawing(scene)) throw new Error('Draw something first.')
    const { source } = draft
    // A name such as sketch-5000.excalidraw.png has the ending by which editableSketchPaths finds
    // it again in the sketches folder.
    return {
      data: await exportPicture(scene),
      name: `sketch-${Date.now()}${SCENE_EXTENSION}.png`,
      mime: 'image/png',
      source: source ? { file: source, name: source.name } : undefined,
    }
  }

  function imageToSave() {
    const { image } = view.getState()
    if (!image) throw new Error('Choose a PNG or JPEG image first.')
    return { data: image, name: image.name, mime: image.type || mimeOfName(image.name), source: undefined }
  }

  const leave = () => useUiStore.getState().setSketchOpen(false)

  const session = {
    view,
    target,
    draft,
    /** A chat outside any project has nowhere to save to. */
    needsProjectChat: target.threadId !== null && target.projectId === null,

    /** Finds the drawing that was left unsaved. */
    async begin() {
      // recover() is tried only if recall() finds nothing. A failure there is only reported:
      // recovering has to end in any case, or the canvas would never be mounted.
      if (!draft.recall()) {
        try {
          if (await draft.recover()) {
            set({ status: 'Recovered local draft · Save and attach to add it to the project.' })
          }
        } catch {
          set({ status: 'Could not recover the local draft. Saved project drawings are still available.' })
        }
      }
      showDraft()
      set({ recovering: false })
    },
    /** However the sketch pad goes away, the drawing is kept. */
    end() {
      // An action still waiting at this point then fails in readyCanvas() and doesn't touch a
      // canvas that is gone.
      canvas = null
      void draft.persist()
    },
    close: () => {
      if (!view.getState().busy) leave()
    },

    setCanvas: (control: SketchCanvasControl | null) => {
      canvas = control
      set({ isCanvasReady: control !== null })
      // Clears this one message only; other errors have nothing to do with the canvas being there.
      if (control && view.getState().error === STILL_LOADING) set({ error: null })
    },
    canvasTakesEscape: () => canvas?.takesEscape() ?? false,
    fit: () => canvas?.fit(),
    drawn: (scene: Parameters<typeof draft.changed>[0]) => {
      draft.changed(scene)
      const drawn = hasDrawing(scene)
      // The canvas reports changes often, so the store is touched only when the drawing appears or
      // disappears. That also removes an error such as "Draw something first."
      if (drawn !== view.getState().hasDrawing) set({ hasDrawing: drawn, error: null })
    },

    // The upload view unmounts the canvas, so the draft is persisted at the switch. The chosen
    // image stays in the store for the way back.
    setMode: (next: SketchMode) => {
      void draft.persist()
      set({ mode: next, error: null, showsOptions: false })
    },
    toggleOptions: () => set({ showsOptions: !view.getState().showsOptions }),

    // Either the type or the ending is enough: a.png without a type passes. A file that is refused
    // also drops the image chosen before, and null clears it without an error.
    chooseImage: (image: File | null) => {
      const isPicture = !image || /^image\/(png|jpeg)$/.test(image.type) || /\.(png|jpe?g)$/i.test(image.name)
      set(isPicture ? { image, error: null } : { image: null, error: 'Choose a PNG or JPEG image.' })
    },

    async importDrawing(file: File) {
      if (!isIdle()) return
      // The size is checked before the text is read, so a huge file isn't pulled into memory.
      // Exactly 10 MiB still passes. The file goes along as its own source, to be saved beside the
      // picture.
      const importing = async () => {
        if (!hasSceneExtension(file.name)) throw new Error(`Choose an ${SCENE_EXTENSION} drawing.`)
        if (file.size > MAX_EDITABLE_SKETCH_BYTES) throw new Error('Choose a drawing no larger than 10 MiB.')
        if (!isEditableSketchSource(await file.text())) {
          throw new Error(`This file is not a supported ${SCENE_EXTENSION} drawing (version 2).`)
        }
        await loadDrawing(file, file)
      }
      await act('opening', importing, (error) => messageOf(error) || 'Could not import this drawing.')
    },

    async openSavedDrawing(path: string) {
      const { projectId } = target
      if (!isIdle() || !projectId) return
      // Checked ahead of act(), whose explanation below replaces every error with one text; the
      // message about loading would be lost.
      if (!canvas) return set({ error: STILL_LOADING })
      const opening = async () => {
        const data = await core.readFileBlob(projectId, path)
        // plan.excalidraw is read as a scene, but b.excalidraw.png ends in .png and is read as a
        // picture that carries one.
        const type = hasSceneExtension(path) ? SCENE_TYPE : 'image/png'
        await loadDrawing(new File([data], basename(path), { type }), null)
      }
      await act(
        'opening',
        opening,
        () => 'Could not open this drawing. Choose another saved copy, or use Upload image to attach a reference.',
      )
    },

    /** Opens the copy that was asked for, once, when the canvas and the list of saved drawings are there. */
    async openRequestedCopy(saved: readonly string[]) {
      const { sourcePath } = target
      if (!asksForCopy || !sourcePath) return
      // Used up before anything can wait or fail. The pad may call again when the canvas is
      // mounted anew, and that must not replace what was drawn since.
      asksForCopy = false
      // An unsaved draft wins over the requested copy. The options are open from the start in this
      // case, with the requested path already chosen.
      if (draft.isNeeded || view.getState().hasDrawing) {
        set({
          status:
            'Your local draft is kept. Choose Replace draft with saved copy in Drawing options to open the requested drawing.',
        })
      } else if (saved.includes(sourcePath)) {
        await session.openSavedDrawing(sourcePath)
      } else {
        set({ error: 'The selected saved drawing is no longer available. Choose another drawing in Drawing options.' })
      }
    },

    async attach() {
      if (!isIdle()) return
      if (session.needsProjectChat) {
        return set({ error: 'Start a new chat to save a sketch in a project. This conversation will stay here.' })
      }
      const isDrawing = view.getState().mode === 'draw'
      const attaching = async () => {
        const { data, name, mime, source } = isDrawing ? await drawingToSave() : imageToSave()
        const { path, projectId } = await saving.save(data, name, source)
        const { addAttachment, focusComposer } = useUiStore.getState()
        // Without a thread the attachment goes to the draft of a new chat, under the project that
        // the save returned, as the target may have none.
        addAttachment(target.threadId ?? newChatDraftKey(projectId), { path, mime, label: basename(path) })
        if (isDrawing) {
          // Set before the local copy is cleared. If clearing fails, the pad stays open with its
          // message, and the same drawing can't be attached twice. An uploaded image leaves the
          // draft untouched.
          set({ completed: true })
          if (!(await draft.complete())) {
            return set({
              status: 'Saved and attached. The local recovery copy could not be cleared; you can close this window.',
            })
          }
        }
        // Calls leave() because close() refuses while busy is still 'saving'.
        leave()
        focusComposer()
      }
      await act('saving', attaching, (error) => {
        void draft.persist()
        return messageOf(error)
      })
    },
  }
  return session
}

/**
 * Needed only when the browser gave no type. chooseImage has then accepted the file by its ending,
 * so what isn't .jpg or .jpeg is .png.
 */
const mimeOfName = (name: string) => (/\.jpe?g$/i.test(name) ? 'image/jpeg' : 'image/png')

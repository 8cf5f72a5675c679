/*
 * Shows the sketch pad as a dialog and ties it to a session made anew for each opening. The
 * session owns the state and the actions; the components here subscribe to its view store, hand it
 * the canvas once that is ready, and pass it every change drawn. The order matters: begin() has to
 * finish looking for a draft before the canvas is mounted, because the canvas reads its scene only
 * at that moment. A requested copy is opened after that, when the project's files are known too.
 */
import { themeIsDark } from '@orvenix/common/themes'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { useProject } from '../../../data/accessors/projects.ts'
import { useSketchCore } from '../../../data/accessors/sketches.ts'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { onDemand } from '../../kit/on-demand.tsx'
import { Segment } from '../../kit/fields/segment.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { useTheme } from '../../state/use-theme.ts'
import type { SketchMemory } from './kept-draft.ts'
import { SketchBar } from './sketch-bar.tsx'
import { editableSketchPaths } from './sketch-files.ts'
import { SketchImage } from './sketch-image.tsx'
import { createSketchSession, type SketchSession } from './sketch-session.ts'

/**
 * Both modules import the Excalidraw library, so they are reached through dynamic imports only. A
 * static import of either would load the library along with the pad.
 */
const SketchCanvas = onDemand(async () => (await import('./sketch-canvas.tsx')).SketchCanvas, <Spinner />)
const loadTools = async () => (await import('./scene-tools.ts')).sceneTools

const MODES = [
  { id: 'draw', label: 'Draw' },
  { id: 'upload', label: 'Upload image' },
] as const

/** Shows itself while the UI store says so. Between its openings it remembers what was drawn. */
export function SketchPad() {
  const isOpen = useUiStore((ui) => ui.sketchOpen)
  // Held here because OpenSketchPad is unmounted on closing and would take the Map with it. The
  // initializer keeps it the same Map for each session.
  const [memory] = useState<SketchMemory>(() => new Map())
  return isOpen && <OpenSketchPad memory={memory} />
}

function OpenSketchPad({ memory }: { memory: SketchMemory }) {
  const core = useSketchCore()
  // Reads the UI store once, without subscribing, and makes the session once. Going to another
  // project or thread later therefore leaves the target as it was.
  const [session] = useState(() => {
    const { activeProjectId, activeThreadId, sketchMode, sketchSourcePath } = useUiStore.getState()
    const target = { projectId: activeProjectId, threadId: activeThreadId, sourcePath: sketchSourcePath }
    return createSketchSession({ target, mode: sketchMode, core, memory, loadTools })
  })
  useEffect(() => {
    void session.begin()
    return () => session.end()
  }, [session])

  const { mode, busy, recovering, completed, isCanvasReady, image, showsOptions, error } = useStore(session.view)
  // After a save whose local copy could not be cleared, completed stays true: everything that
  // alters or saves is off, while Close still works.
  const isOff = busy !== null || recovering || completed
  const { data: project, isFetching } = useProject(session.target.projectId)
  const saved = editableSketchPaths(project?.files ?? [])

  // An effect event sees the latest list without making the effect below run again for each new
  // one.
  const openRequestedCopy = useEffectEvent(() => void session.openRequestedCopy(saved))
  // Waits for a running fetch as well. The session takes the request only once, and a cached list
  // that lacks a newly saved drawing would make it report that drawing as gone.
  const canOpenCopy = isCanvasReady && !recovering && project !== undefined && !isFetching
  useEffect(() => {
    if (canOpenCopy) openRequestedCopy()
  }, [canOpenCopy])

  const canvasRef = useRef<HTMLDivElement>(null)
  const goOnDrawing = useEffectEvent(() => canvasRef.current?.querySelector<HTMLElement>('.excalidraw')?.focus())
  // Works through the cleanup, which runs when busy ends. By then inert is off the canvas again;
  // inert had taken the focus from it, and keys would go nowhere without this.
  useEffect(() => (busy ? () => goOnDrawing() : undefined), [busy])
  // True means that Escape was used up inside the pad. The canvas comes first, if it has the
  // focus, then the options panel. showsOptions is the value of this render, so it is still true
  // after the toggle has closed the panel.
  function takesEscape() {
    if (canvasRef.current?.contains(document.activeElement) && session.canvasTakesEscape()) return true
    if (showsOptions) session.toggleOptions()
    return showsOptions
  }

  return (
    <Dialog
      open
      bare
      ariaLabel="Sketch or image"
      className="zq-sketch-pad size-full"
      closeDisabled={busy !== null}
      takesEscape={takesEscape}
      onClose={session.close}
    >
      <div className="flex h-full flex-col">
        <div className="flex flex-none flex-wrap items-center gap-2 border-b border-line py-1.5 pr-2 pl-5">
          <h2 className="mr-3 text-lg">Sketch or image</h2>
          <Segment
            label="Sketch source"
            options={MODES.map((option) => ({ ...option, disabled: isOff }))}
            value={mode}
            onChange={session.setMode}
          />
          <Button size="sm" variant="ghost" className="ml-auto" disabled={busy !== null} onClick={session.close}>
            Close
          </Button>
          <Button
            size="sm"
            variant="primary"
            disabled={isOff || session.needsProjectChat || (mode === 'upload' && !image)}
            onClick={() => void session.attach()}
          >
            {busy === 'opening' ? 'Opening…' : busy === 'saving' ? 'Saving…' : 'Save and attach'}
          </Button>
        </div>
        <SketchBar session={session} saved={saved} disabled={isOff} />
        {session.needsProjectChat && <NoProject session={session} />}
        {error && (
          <p role="alert" className="flex-none px-5 py-1.5 text-danger">
            {error}
          </p>
        )}
        {recovering ? (
          <p role="status" className="m-auto flex items-center gap-2 text-muted">
            <Spinner aria-hidden />
            Checking for a local draft…
          </p>
        ) : mode === 'upload' ? (
          <SketchImage image={image} disabled={isOff} onChoose={session.chooseImage} />
        ) : (
          // While the drawing is being saved nothing can be added that the picture wouldn't show.
          <div ref={canvasRef} className="relative min-h-0 flex-1" inert={busy !== null}>
            <Canvas session={session} />
          </div>
        )}
      </div>
    </Dialog>
  )
}

function Canvas({ session }: { session: SketchSession }) {
  const isDark = themeIsDark(useTheme())
  // Switching to the upload view unmounts the canvas while the session lives on. Without this the
  // session would keep calling a canvas that is gone, and isCanvasReady would stay true.
  useEffect(() => () => session.setCanvas(null), [session])
  // The scene counts only when the canvas mounts, which is how a drawing comes back after a visit
  // to the upload view. Later replacements go through the control.
  return <SketchCanvas scene={session.draft.scene} dark={isDark} onReady={session.setCanvas} onChange={session.drawn} />
}

function NoProject({ session }: { session: SketchSession }) {
  return (
    <div className="flex flex-none items-center gap-3 border-b border-line px-5 py-1.5">
      <p>This conversation has no project. Start a new project chat to save a sketch; this conversation stays here.</p>
      <Button
        size="sm"
        onClick={() => {
          // close() does nothing while the session is busy, but that can't be so here: import is
          // disabled, and opening a saved drawing or attaching returns early without a project.
          session.close()
          useUiStore.getState().startNewChatInProject(null)
        }}
      >
        Start a project chat
      </Button>
    </div>
  )
}

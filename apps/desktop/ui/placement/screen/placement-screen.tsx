import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { cn } from '../../kit/cn.ts'
import { FileChooser } from '../../kit/fields/file-chooser.tsx'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { PlacementInspector } from '../inspector/placement-inspector.tsx'
import type { PlacementController } from '../workspace/controller.ts'
import { shownSession } from '../workspace/workspace-state.ts'
import { Banners } from './banners.tsx'
import { CanvasLine } from './canvas-line.tsx'
import { PlacementDialogs } from './dialogs.tsx'
import { PlacementFooter } from './footer.tsx'
import { PlacementHeader } from './header.tsx'
import { Messages } from './messages.tsx'
import { OverviewStrip } from './overview-strip.tsx'
import './placement.css'
import { canvasOf, usePlacementKeys } from './shortcuts.ts'
import { PlacementStage } from './stage.tsx'
import { StartScreen } from './start-screen.tsx'

/** The placement editor: one draft of a board, and all that can be done with it. */
export function PlacementScreen({ workspace }: { workspace: PlacementController }) {
  const { canvas, load, replace, view } = workspace
  const hasDraft = useStore(view, (state) => shownSession(state) !== null)
  const inspectorOpen = useStore(view, (state) => state.inspectorOpen)
  const rootRef = useRef<HTMLElement>(null)
  const chooserRef = useRef<HTMLInputElement>(null)
  usePlacementKeys(workspace, rootRef)
  // What asked for a preview is gone once that is there, and Escape has to reach it.
  const hasPreview = useStore(view, (state) => state.preview !== null)
  useEffect(() => (hasPreview ? focusIfLost(() => canvasOf(rootRef.current)) : undefined), [hasPreview])
  const chooseFile = () => chooserRef.current?.click()
  return (
    <section
      ref={rootRef}
      aria-label="Placement workspace"
      data-testid="placement-workspace"
      data-canvas={canvas}
      className={cn('zq-placement', canvas && 'zq-placement-canvas-workspace')}
      // A preview can be let go from wherever the focus is; on the board this is done there.
      onKeyDown={(event) => {
        const { preview, swap } = view.getState()
        if (event.key === 'Escape' && !event.defaultPrevented && (preview || swap !== null)) workspace.escape()
      }}
      // A field that was confirmed, or a button that has gone, leaves the keys to the board.
      onBlur={({ relatedTarget }) => relatedTarget === null && focusIfLost(() => canvasOf(rootRef.current))}
    >
      {canvas ? (
        <CanvasLine workspace={workspace} onOpenFile={chooseFile} />
      ) : (
        <PlacementHeader workspace={workspace} onOpenFile={chooseFile} />
      )}
      {!(canvas && hasDraft) && <Messages workspace={workspace} />}
      {!hasDraft && <StartScreen workspace={workspace} onOpenFile={chooseFile} />}
      {hasDraft && (
        <>
          {!canvas && (
            <>
              <OverviewStrip workspace={workspace} />
              <Banners workspace={workspace} />
            </>
          )}
          <div className="zq-placement-body">
            <PlacementStage workspace={workspace} />
            {inspectorOpen && <PlacementInspector workspace={workspace} />}
          </div>
          {!canvas && <PlacementFooter workspace={workspace} />}
        </>
      )}
      <FileChooser
        ref={chooserRef}
        accept=".kicad_pcb,.json"
        onFiles={([file]) => file && replace(() => void load(file.name, file))}
      />
      <PlacementDialogs workspace={workspace} />
    </section>
  )
}

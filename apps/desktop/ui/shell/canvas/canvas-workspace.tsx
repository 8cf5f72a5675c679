import { useState } from 'react'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { SCREENS } from '../../state/screens.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { WorkspaceProps } from '../workspace.ts'
import { placeName } from '../arrival.ts'
import { Assistant } from './assistant.tsx'
import { CanvasHeader } from './canvas-header.tsx'
import { CanvasSurface } from './canvas-surface.tsx'
import { hasIdeaStrip, IdeaStrip } from './idea-strip.tsx'
import { NavigationDrawer } from './navigation-drawer.tsx'
import { ProjectDialogs, useProjectDialog } from './project-dialogs.tsx'
import { useFirstArea, usePlanningContext, useProjectVisit } from './project-opening.ts'
import { useCanvas } from './use-canvas.ts'

// canvas-state.ts decides what shows, everything here only shows it:
//
//   canvas-header.tsx        the window's bar, with workspace-options.tsx
//   canvas-surface.tsx       what fills the canvas: a page, an area, a sketch, or ../board/canvas-board-panel.tsx
//     destinations.tsx       the ways from there to the project's other areas
//   assistant.tsx            the conversation, over the whole canvas or in a dock above it
//   navigation-drawer.tsx    projects and chats
//   project-dialogs.tsx

/** The layout with the project over the whole window and the assistant above it. */
export function CanvasWorkspace({ onNewChat, coreStatus, banner }: WorkspaceProps) {
  const canvas = useCanvas()
  useFirstArea(canvas)
  useProjectVisit(canvas)
  usePlanningContext(canvas)
  const [dialog, setDialog] = useProjectDialog(canvas)
  const [listsProjects, setListsProjects] = useState(false)
  if (canvas.projectId && listsProjects) setListsProjects(false) // the way back home leads to its start

  const { home, threadId, isDraft, fresh, record } = canvas
  const { projectHome: ProjectHome } = SCREENS
  const place = useUiStore(placeName)
  const viewProjects = () => {
    setListsProjects(true)
    focusIfLost(() => document.querySelector('main'))
  }
  const promote = () => record.data && setDialog({ promote: record.data })
  return (
    <div className="zq-canvas-workspace flex h-full flex-col overflow-hidden" data-testid="canvas-workspace">
      <CanvasHeader {...{ canvas, coreStatus, listsProjects }} onListProjects={setListsProjects} onDialog={setDialog} />
      {banner}
      <div className="flex min-h-0 flex-1">
        {home && ProjectHome ? (
          <main tabIndex={-1} aria-label={listsProjects ? 'Projects' : 'Home'} className="min-w-0 flex-1">
            <ProjectHome
              listing={listsProjects}
              onViewProjects={viewProjects}
              onCreate={() => setDialog({ create: 'create' })}
              onImport={() => setDialog({ create: 'github' })}
              onBrowse={browseDesigns}
            />
          </main>
        ) : (
          <main tabIndex={-1} aria-label={place} className="zq-canvas-main min-w-0 flex-1 overflow-hidden">
            <CanvasSurface canvas={canvas} />
            <Assistant canvas={canvas} onNewChat={onNewChat} />
            {hasIdeaStrip(canvas) && <IdeaStrip canvas={canvas} onPromote={promote} />}
            {fresh && !isDraft && <StartNote />}
          </main>
        )}
      </div>
      <NavigationDrawer onNewChat={onNewChat} />
      <ProjectDialogs {...{ dialog, threadId }} onClose={() => setDialog(null)} />
    </div>
  )
}

const StartNote = () => (
  <p className="zq-hint pointer-events-none absolute inset-x-0 bottom-6 text-center [@media(height<=720px)]:hidden">
    Your ideas and files stay with your project
  </p>
)

function browseDesigns(): void {
  const { setSidebarListTab, setCanvasNavigationOpen } = useUiStore.getState()
  setSidebarListTab('open_source')
  setCanvasNavigationOpen(true)
}

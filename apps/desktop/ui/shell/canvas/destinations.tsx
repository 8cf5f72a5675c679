/*
 * Gives an open canvas its way to move around. An idea draft gets two toggle buttons, sketch and
 * conversation, while other projects get a menu of workspace areas, with a notes button beside it
 * as long as the project counts as fresh. Both variants read the derived canvas object and write
 * either to the UI store or to the canvas's own draft view. Neither keeps state here, so a click
 * becomes visible when the canvas is derived again.
 */
import type { IconName } from '../../kit/icon.tsx'
import { Button } from '../../kit/button.tsx'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { Icon } from '../../kit/icon.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { draftConversation } from '../../../data/accessors/project-threads.ts'
import { useThreads } from '../../../data/accessors/threads.ts'
import { WORKSPACE_AREAS } from '../../state/view-facts.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { Canvas } from './use-canvas.ts'

/** The ways to the project's other areas, or between the sketch and the conversation of an idea. */
export const Destinations = ({ canvas }: { canvas: Canvas }) => (
  <nav aria-label="Project workspace" className="flex gap-0.5">
    {canvas.isDraft ? <IdeaViews canvas={canvas} /> : <Areas canvas={canvas} />}
  </nav>
)

function IdeaViews({ canvas }: { canvas: Canvas }) {
  const { projectId, threadId, sketches, showsConversation, setDraftView } = canvas
  const { data: threads = [] } = useThreads({ projectId })
  // Switches the view first and looks for focus second. The lookup goes in as a function, so it
  // can find the button that is pressed after the switch instead of the one just clicked.
  const change = (show: () => void) => {
    show()
    focusIfLost(() => document.querySelector('nav [aria-pressed="true"]')) // they may stand in another bar
  }
  const view = (label: string, icon: IconName, pressed: boolean, show: () => void) => (
    <Button variant="ghost" size="sm" aria-pressed={pressed} onClick={() => change(show)}>
      <Icon name={icon} width={16} height={16} aria-hidden />
      {label}
    </Button>
  )
  const showSketch = () => {
    setDraftView('sketch')
    useUiStore.getState().setBoardOpen(true)
    // With no saved sketch there is nothing to show, so drawing opens at once. With one or more,
    // the view only switches to them.
    if (sketches.length === 0) useUiStore.getState().setSketchOpen(true, 'draw')
  }
  const showConversation = () => {
    // A thread is looked for only when none is open, so an open chat stays the active one. If the
    // threads haven't loaded, the list is empty and the view still changes.
    const latest = projectId && !threadId && draftConversation(projectId, threads)
    if (latest) useUiStore.getState().setActiveThread(latest.id)
    setDraftView('conversation')
  }
  return (
    <>
      {view('Sketch', 'compose', !showsConversation, showSketch)}
      {view('Conversation', 'sparkles', showsConversation, showConversation)}
    </>
  )
}

function Areas({ canvas }: { canvas: Canvas }) {
  const { area, fresh, isAssembly, undesigned } = canvas
  const { setWorkspaceArea, setBoardTab } = useUiStore.getState()
  // Only the boards entry changes its name, and `undesigned` is asked before `isAssembly`: a
  // project with both set reads "Start", not "Boards".
  const nameOf = ({ id, label }: (typeof WORKSPACE_AREAS)[number]) =>
    id !== 'boards' ? label : undesigned ? 'Start' : isAssembly ? 'Boards' : label
  const current = WORKSPACE_AREAS.find(({ id }) => id === area)
  return (
    <>
      <WorkspaceMenu
        label={
          <>
            <Icon name="library" width={16} height={16} aria-hidden />
            {fresh ? 'Start' : current && (isAssembly ? nameOf(current) : current.label)}
            <Icon name="chevronDown" width={14} height={14} aria-hidden />
          </>
        }
      >
        <p className="zq-menu-caption">Project workspace</p>
        {WORKSPACE_AREAS.map((entry) => (
          <button
            key={entry.id}
            type="button"
            aria-current={entry.id === area ? 'page' : undefined}
            onClick={() => setWorkspaceArea(entry.id)}
          >
            {nameOf(entry)}
          </button>
        ))}
      </WorkspaceMenu>
      {fresh && (
        <Button variant="ghost" size="sm" onClick={() => setBoardTab('notes')}>
          <Icon name="compose" width={16} height={16} aria-hidden />
          Project notes
        </Button>
      )}
    </>
  )
}

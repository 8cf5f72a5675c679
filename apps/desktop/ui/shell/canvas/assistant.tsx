/*
 * Places the conversation on the canvas in the form that the canvas state has chosen, and offers a
 * button to bring it back once it has been minimized. Only the docked form can be minimized: it
 * has a heading with the project's other conversations, and it gives way to the launcher while the
 * store says that the assistant is closed. The thread view is rendered in the same place in all
 * forms. Opening and closing go through the UI store, so other parts of the shell can do both.
 */
import { type Ref, useRef } from 'react'
import { useThreads } from '../../../data/accessors/threads.ts'
import { useWaitingCount, useWaitingThreads } from '../../../data/accessors/waiting.ts'
import { IconButton } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Icon } from '../../kit/icon.tsx'
import { selectPickerIsOpen } from '../../kit/focus/keys.ts'
import { Waits } from '../../kit/feedback/waits.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { comparedTab, comparesViews } from '../board/comparison.ts'
import { SCREENS } from '../../state/screens.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { AssistantForm } from './canvas-state.ts'
import { hasIdeaStrip } from './idea-strip.tsx'
import type { Canvas } from './use-canvas.ts'
import './assistant.css'

/**
 * The record must name a class list for each form, so a form added to the type fails the type
 * check until it has a place here.
 */
const FORMS: Record<AssistantForm, string> = {
  reference: 'absolute inset-x-0 bottom-[82px] mx-auto max-h-[220px] w-[min(730px,100%-48px)]',
  start: 'absolute inset-0 [@media(height>720px)]:bottom-12', // above the note at the foot
  conversation: 'absolute inset-0 bg-bg', // no dots behind what is read at length
  dock: 'zq-assistant-dock zq-elevated',
}

interface Props {
  canvas: Canvas
  onNewChat: () => void
}

/** The conversation with the agent. It fills the canvas until there is something to see, and then floats above it. */
export function Assistant({ canvas, onNewChat }: Props) {
  // The form comes from the canvas state alone. The open flag below matters only to the dock, so a
  // conversation that fills the canvas shows even while the flag is off.
  const { assistant: form, fresh } = canvas
  const open = useUiStore((state) => state.assistantOpen)
  // Empty while the launcher is not rendered, hence the optional call when it is to take the
  // focus.
  const launcher = useRef<HTMLButtonElement>(null)
  const ThreadView = SCREENS.conversation
  // Stands below the hooks, which must run in the same order on each render.
  if (!ThreadView) return null

  const isDocked = form === 'dock'
  // The reference form is neither docked nor filling: it keeps its own place at the foot and takes
  // no offset for the bar or the idea strip.
  const fillsCanvas = form === 'start' || form === 'conversation'
  // Closing hides the section that holds the focus, and the launcher exists only after the render
  // that follows. The focus therefore moves one frame later; at once, the ref would still be
  // empty.
  const minimize = () => {
    useUiStore.getState().setAssistantOpen(false)
    requestAnimationFrame(() => launcher.current?.focus())
  }
  return (
    <>
      <section
        aria-label="Tallvine assistant"
        hidden={isDocked && !open}
        className={cn(
          'flex flex-col',
          FORMS[form],
          fillsCanvas && canvas.navigation && 'top-(--zq-canvas-bar)',
          fillsCanvas && hasIdeaStrip(canvas) && 'pb-20',
          fresh && '[&_.zq-thread-head]:hidden [&_footer]:border-0', // no frame of a chat where there is none yet
        )}
        onKeyDown={(event) => {
          // Escape minimizes the dock alone. While a select has its picker open, the key is left
          // to the picker, which would otherwise close together with the whole assistant.
          if (event.key !== 'Escape' || !isDocked || selectPickerIsOpen(document.activeElement)) return
          // Keeps the same key press from also reaching handlers further out.
          event.stopPropagation()
          minimize()
        }}
      >
        {isDocked && <DockHeading projectId={canvas.projectId} onNewChat={onNewChat} onMinimize={minimize} />}
        <div className="min-h-0 flex-1">
          <ThreadView
            presentation={fresh ? 'start' : 'chat'}
            referenceStart={fresh && canvas.sketchReference !== null}
          />
        </div>
      </section>
      {isDocked && !open && <Launcher ref={launcher} />}
    </>
  )
}

interface DockHeadingProps {
  projectId: string | null
  onNewChat: () => void
  onMinimize: () => void
}

/**
 * Lists the conversations of the open project, or those found for a null project id, without the
 * archived ones. A choice changes only the active thread in the store; the view below follows from
 * there.
 */
function DockHeading({ projectId, onNewChat, onMinimize }: DockHeadingProps) {
  const { data: threads = [] } = useThreads({ projectId })
  const openId = useUiStore((state) => state.activeThreadId)
  // Keyed by thread id, so that each row finds its count without a search through the list. A
  // thread with no entry gets no mark.
  const waiting = new Map(useWaitingThreads().map(({ threadId, count }) => [threadId, count]))
  return (
    <header className="zq-head border-b border-border">
      <Icon name="sparkles" width={16} height={16} className="text-accent" aria-hidden />
      <h2>Ask Tallvine</h2>
      <WorkspaceMenu
        align="end"
        ariaLabel="Project conversations"
        label={<Icon name="sidebar" width={16} height={16} className="text-muted" aria-hidden />}
      >
        <p className="zq-menu-caption">Project conversations</p>
        {threads
          .filter(({ archived }) => !archived)
          .map(({ id, title }) => (
            <button
              key={id}
              type="button"
              aria-current={id === openId || undefined}
              onClick={() => useUiStore.getState().setActiveThread(id)}
            >
              <span className="flex-1 truncate">{title || 'Untitled conversation'}</span>
              {waiting.has(id) && <Waits count={waiting.get(id)} />}
            </button>
          ))}
        <button type="button" onClick={onNewChat}>
          <Icon name="plus" width={16} height={16} aria-hidden />
          New conversation
        </button>
      </WorkspaceMenu>
      <IconButton size="sm" title="Minimize assistant" onClick={onMinimize}>
        <Icon name="minus" width={16} height={16} className="text-muted" aria-hidden />
      </IconButton>
    </header>
  )
}

/**
 * Shrinks to a square with the icon alone while views are compared. The waiting mark disappears
 * with the words then, but the description for screen readers is kept in both sizes.
 */
function Launcher({ ref }: { ref: Ref<HTMLButtonElement> }) {
  // The selector yields a boolean, so changes of area or tab render the button again only when the
  // answer flips.
  const compares = useUiStore(
    (state) => comparesViews(state) && comparedTab(state.workspaceArea, state.boardTab) !== null,
  )
  const waiting = useWaitingCount(useUiStore((state) => state.activeThreadId))
  return (
    <button
      ref={ref}
      type="button"
      aria-label="Ask Tallvine"
      aria-description={waiting > 0 ? 'Waiting for you' : undefined}
      className={cn('zq-launcher zq-elevated', compares && 'right-2.5 bottom-2.5 size-9 justify-center p-0')}
      onClick={() => useUiStore.getState().focusComposer()}
    >
      <Icon name="sparkles" className="text-accent" aria-hidden />
      {!compares && (
        <>
          <span className="zq-launcher-word">Ask Tallvine</span>
          {waiting > 0 && <Waits className="zq-launcher-word" />}
          <Icon name="mic" className="zq-launcher-word ml-auto text-muted" aria-hidden />
        </>
      )}
    </button>
  )
}

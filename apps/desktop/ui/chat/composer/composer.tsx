/*
 * Draws the place where a message is written, and decides between the full composer and a small
 * dock that only points to a waiting question. Text and attachments live in the UI store under a
 * draft key, so the parts need only that key to work on the same draft. Sending, dictation, the
 * choice of agent and the finish-it run each have their own hook; this component passes their
 * results to one another and offers the main actions to the rest of the page. Its effects look
 * after the keyboard focus, which would otherwise be lost when parts come and go.
 */
import type { MessageRecord, ThreadRecord } from '@orvenix/model/threads'
import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { modKey } from '../../../bridge/adapters.ts'
import { useBoardSources, useProject } from '../../../data/accessors/projects.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { useRunsStore } from '../../../data/connection/runs-store.ts'
import { useMessages, useStopRun } from '../../../data/accessors/threads.ts'
import { Button } from '../../kit/button.tsx'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { userIsTyping } from '../../kit/focus/keys.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { newChatDraftKey } from '../../state/draft-key.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { useAgentChoice } from '../agents/agent-choice.ts'
import { AgentButton, AgentSelectionNotice, AgentSetupNotice } from '../agents/agent-control.tsx'
import { draftAttachments, draftText } from './composer-draft.ts'
import { useOfferedHandlers } from './composer-handlers.ts'
import { useComposerVoice } from './composer-voice.tsx'
import { ContextLine } from './context-line.tsx'
import type { CreateThread } from './create-thread.ts'
import { AttachedContext, AttachmentChips } from './draft-enclosures.tsx'
import { AttachButton, SketchButton } from './draft-tools.tsx'
import { FinishItButton } from './finish-it-button.tsx'
import { FinishItPanel } from './finish-it-panel.tsx'
import { useFinishItRun } from './finish-it-run.ts'
import { useFocusAfter } from '../agents/focus-after.ts'
import { MessageField } from './message-field.tsx'
import { useMessageSending } from './message-sending.ts'
import { setComposerError, useDispatch } from './outbox.ts'
import { PermissionsMenu } from '../agents/permissions-menu.tsx'
import { QuestionDock, useQuestionDock } from '../requests/question-dock.tsx'
import { QueueStrip } from './queue-strip.tsx'
import { SendButton } from './send-button.tsx'
import { SlashSuggestions } from './slash-suggestions.tsx'
import './composer.css'

export interface ComposerProps {
  /** The open chat; null for a new one. */
  thread: ThreadRecord | null
  /** Whether a chat is open whose record isn't there yet. */
  loadingThread?: boolean
  /** Makes the chat that a first message begins. */
  onCreateThread: CreateThread
  /** Whether this is the first step of something new, which needs no project yet. */
  startMode?: boolean
}

/** Where the user writes to the agent. It belongs to one draft: mount it anew, by key, for another chat. */
export function Composer({ thread, loadingThread = false, onCreateThread, startMode = false }: ComposerProps) {
  const { host } = useCore()
  const projectId = useUiStore((state) => state.activeProjectId)
  // The open chat's id comes first, even if its record is still loading (activeThreadId), and only
  // a chat not yet made uses the project's key. Text typed during loading thus belongs to the
  // right chat already.
  const draftKey = useUiStore((state) => thread?.id ?? state.activeThreadId ?? newChatDraftKey(projectId))
  // Yields a boolean, not the text: typing 'ab' into an empty draft changes it once, and the
  // second letter doesn't redraw the composer. Blank text counts as none.
  const hasText = useUiStore((state) => draftText(state, draftKey).trim() !== '')
  const hasAttachments = useUiStore((state) => draftAttachments(state, draftKey).length > 0)
  const focusNonce = useUiStore((state) => state.composerFocusNonce)
  const isChoosingAgent = useUiStore((state) => state.agentPickerOpen)
  const { data: project } = useProject(projectId)
  const sources = useBoardSources(projectId)
  const runId = useRunsStore((runs) => (thread ? runs.runsByThread[thread.id]?.runId : undefined))
  // Until messages are there, the queue counts as empty.
  const queued = useMessages(thread?.id, queuedMessages).data ?? []
  const { sending, error } = useDispatch(draftKey)
  const { mutateAsync: stopRun, isPending: stopping } = useStopRun()
  const fieldRef = useRef<HTMLTextAreaElement>(null)
  const voice = useComposerVoice(draftKey, sending)

  const isRunning = runId !== undefined
  const isIdea = Boolean(project?.manifest.ideaDraft)
  // A message needs somewhere to go: an open chat, a project, or start mode, which needs no
  // project beforehand.
  const hasPlace = thread !== null || projectId !== null || startMode
  const checkingSources = sources.isFetching || sources.isError
  // Stays false until both the project and its sources are loaded, so finish-it isn't offered on a
  // guess.
  const isSingleBoard = project !== undefined && !isIdea && sources.data?.mode === 'single'
  // Errors are kept by draft key and not in the component, so they outlast a remount and don't
  // show up in another chat.
  const setError = (problem: unknown) => setComposerError(draftKey, problem)

  // Queued messages count as answering too, as the agent will go on with them once the current run
  // ends.
  const choice = useAgentChoice({ draftKey, thread, loadingThread, isAnswering: isRunning || queued.length > 0 })
  const finishIt = useFinishItRun({ draftKey, projectId, threadId: thread?.id, choice, qualifies: isSingleBoard })
  const question = useQuestionDock(thread?.id, runId, focusNonce)
  // Folds up only if that hides nothing: any text, attachment, open agent menu, dictation, message
  // on its way or error keeps the full composer on show.
  const isCollapsed =
    question.isWaiting &&
    !hasText &&
    !hasAttachments &&
    !isChoosingAgent &&
    voice.phase === 'idle' &&
    !sending &&
    error === null

  const { send, canSend } = useMessageSending({
    draftKey,
    thread,
    onCreateThread,
    choice,
    sources,
    hasPlace,
    // The draft is emptied only where a run can start. In any other project begin is still called,
    // but the typed command stays in the field.
    onFinishIt: () => {
      if (isSingleBoard) useUiStore.getState().setDraft(draftKey, '')
      void finishIt.begin()
    },
    onSent: voice.reset,
  })

  // Does nothing without a run or while a stop is already under way, so pressing twice sends one
  // request. An earlier error is cleared first; a failure is shown as a message and not thrown,
  // which lets callers ignore the promise.
  async function stop() {
    if (!thread || !isRunning || stopping) return
    setError(null)
    try {
      await stopRun(thread.id)
    } catch {
      setError('Could not stop the run. Check the connection and try again.')
    }
  }

  // The order matters. Escape cancels dictation in any phase but idle. During recording and
  // transcribing, other keys are left alone, so Enter can't send before the transcript is in the
  // draft. Shift+Enter makes a new line, and an Enter that confirms an input method's composition
  // must not send the half-written text.
  function onKeyDown(event: KeyboardEvent) {
    if (event.key === 'Escape' && voice.phase !== 'idle') {
      event.preventDefault()
      return voice.cancel()
    }
    if (voice.phase === 'recording' || voice.phase === 'transcribing') return
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    // Keeps the browser from adding a line break to the field as well.
    event.preventDefault()
    send()
  }

  useOfferedHandlers({
    send,
    canSend,
    abort: isRunning ? () => void stop() : null,
    finishIt: () => void finishIt.begin(),
    canSelectAgent: choice.canSelect,
    setAgent: choice.setAgent,
  })

  /** A field that only comes back takes no letters from another one. */
  const takeFocus = useEffectEvent((comesBack: boolean) => {
    // An open agent menu keeps its focus. If the field merely reappears, it also leaves the focus
    // to a user who is typing elsewhere; when asked for directly, by a new draft or nonce, it
    // takes it.
    if (!isChoosingAgent && !(comesBack && userIsTyping())) fieldRef.current?.focus()
  })
  // Remembers the last state the effect saw. The comparison has to come before the update below,
  // or unfolding would never be noticed.
  const wasCollapsed = useRef(isCollapsed)
  useEffect(() => {
    takeFocus(wasCollapsed.current && !isCollapsed) // the question was answered elsewhere
    wasCollapsed.current = isCollapsed
  }, [draftKey, focusNonce, isCollapsed])
  // While a project loads, the field waits in the closed dock, where it can't have the focus.
  useEffect(() => {
    if (startMode) takeFocus(true)
  }, [startMode])
  useFocusAfter(sending || stopping, fieldRef)
  // A run that ends turns "Stop" into a "Send" that is off: whoever has pressed it goes on writing.
  useEffect(() => {
    // Acts only if the focus is on the disabled send button, so the end of a run takes it from
    // nowhere else.
    const { activeElement } = document
    if (!isRunning && activeElement?.matches('[data-testid="send-message"][aria-disabled="true"]'))
      fieldRef.current?.focus()
  }, [isRunning])

  // Removing a chip also removes the button that was pressed; this brings the focus back to the
  // field if it got lost that way.
  const goOnWriting = () => focusIfLost(() => fieldRef.current)

  // Must stay below all hooks, as React needs the same hooks in the same order at every drawing.
  // The field is unmounted here, so fieldRef is null; the draft is unharmed in the store.
  if (isCollapsed) {
    return (
      <Dock>
        <QuestionDock queued={queued.length} onWrite={question.dismiss} />
      </Dock>
    )
  }
  return (
    <Dock>
      {!hasPlace && !loadingThread && (
        <div className="flex items-center gap-2 text-sm">
          <p className="flex-1">Choose or create a project before sending. Your draft will be kept.</p>
          <Button size="sm" onClick={() => useUiStore.getState().setProjectPickerOpen(true)}>
            Choose project
          </Button>
        </div>
      )}
      {queued.length > 0 && <QueueStrip messages={queued} onError={setError} />}
      <AttachmentChips draftKey={draftKey} onRemoved={goOnWriting} />
      {finishIt.session && (
        <FinishItPanel
          session={finishIt.session}
          isOutdated={finishIt.isOutdated}
          stopping={finishIt.isStopping}
          onStop={() => void finishIt.stop()}
        />
      )}
      <SlashSuggestions draftKey={draftKey} offersFinishIt={isSingleBoard} onChoose={() => fieldRef.current?.focus()} />
      <ContextLine sources={sources.data} checking={checkingSources} />
      <AttachedContext draftKey={draftKey} onRemoved={goOnWriting} />
      <div className="zq-composer">
        {voice.strip}
        <MessageField
          draftKey={draftKey}
          fieldRef={fieldRef}
          placeholder={placeholder({ isIdea, hasThread: thread !== null, startMode, hasProject: projectId !== null })}
          onKeyDown={onKeyDown}
        />
        <div className="zq-composer-tools flex items-center gap-0.5 p-1.5">
          <AttachButton draftKey={draftKey} onError={setError} />
          {!startMode && <SketchButton />}
          {voice.button}
          {thread && !isIdea && <PermissionsMenu key={thread.id} thread={thread} />}
          {isSingleBoard && <FinishItButton run={finishIt} inMenu={startMode} />}
          <span className="flex-1" />
          <AgentButton choice={choice} />
          <SendButton
            mod={modKey(host.platform)}
            isRunning={isRunning}
            sending={sending}
            stopping={stopping}
            showStop={isRunning && !hasText && !sending}
            canSend={hasText && !sending && choice.isSettled && !choice.isSavingEffort && hasPlace}
            onSend={send}
            onStop={() => void stop()}
          />
        </div>
      </div>
      <AgentSetupNotice choice={choice} />
      {error !== null && <ErrorNotice error={error} agentId={choice.agentId} onDismiss={() => setError(null)} />}
      <AgentSelectionNotice choice={choice} sending={sending} onError={setError} />
    </Dock>
  )
}

/**
 * Defined outside Composer so that it stays the same component between drawings. Made inside, it
 * would be new each time, and React would mount the field again and lose its focus and cursor.
 */
const Dock = ({ children }: { children: ReactNode }) => (
  <footer data-testid="composer" className="overflow-y-auto border-t border-border px-3.5 py-3">
    <div className="mx-auto flex w-full max-w-(--zq-column) flex-col gap-2">{children}</div>
  </footer>
)

/**
 * Kept at module level, so useMessages gets the same function at every drawing.
 */
const queuedMessages = (messages: MessageRecord[]) => messages.filter(({ status }) => status === 'queued')

/**
 * The first match wins: an idea that already has a chat still gets the idea's wording, and a chat
 * in a project gets the chat's.
 */
function placeholder(place: { isIdea: boolean; hasThread: boolean; startMode: boolean; hasProject: boolean }): string {
  if (place.isIdea) return 'Ask or describe the next step…'
  if (place.hasThread) return 'Message the agent...'
  if (place.startMode) return 'Describe your idea or ask a question…'
  if (place.hasProject) return 'Ask about this project or describe a change…'
  return 'Describe your idea or start with a sketch...'
}

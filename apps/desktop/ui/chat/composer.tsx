/*
 * Lets the user write, attach, send and stop, and passes the draft on to the agent. The draft
 * lives in the UI store under a draft key, and sending goes through the outbox, which gets
 * callbacks for making the chat, writing the message and posting it. After each render the
 * composer publishes its current functions in `composerHandlers`, so other parts of the page can
 * use them, and it clears them when it unmounts. When the event stream opens, it has the outbox
 * confirm what was submitted.
 */
import type { AgentId } from '@orvenix/model/agents'
import type { MessageRecord, ThreadRecord } from '@orvenix/model/threads'
import { useQueryClient } from '@tanstack/react-query'
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { modKey } from '../../bridge/adapters.ts'
import { useBoardSources, useProject } from '../../core/projects.ts'
import { useCore } from '../../core/provider.tsx'
import { useRunsStore } from '../../core/runs-store.ts'
import { useMessages, useQueueMessage } from '../../core/threads.ts'
import { Button, IconButton } from '../kit/button.tsx'
import { ErrorNotice } from '../kit/error-notice.tsx'
import { basename } from '../kit/file-kinds.ts'
import { Icon } from '../kit/icon.tsx'
import { newChatDraftKey } from '../shell/state/areas.ts'
import { captureAssistantContext, selectAssistantState } from '../shell/state/assistant.ts'
import { useUiStore } from '../shell/state/ui-store.ts'
import { useAgentChoice } from './agent-choice.ts'
import { mimeFromPath } from './attachment-types.ts'
import { type ComposerDraft, draftText, readDraft } from './composer-draft.ts'
import { composerHandlers } from './composer-handlers.ts'
import { AttachedContext, AttachmentChips } from './draft-enclosures.tsx'
import { MessageField } from './message-field.tsx'
import { confirmSubmission, dispatchOf, leaveOutbox, sendDraft, setComposerError, useDispatch } from './outbox.ts'
import { QueueStrip } from './queue-strip.tsx'
import { SendButton } from './send-button.tsx'
import { expandSlashCommand } from './slash-commands.ts'

export interface ComposerProps {
  /** The open chat; null for a new one. */
  thread: ThreadRecord | null
  /** Whether a chat is open whose record isn't there yet. */
  loadingThread?: boolean
  /** Makes the chat that a first message begins. */
  onCreateThread: (choice: { agentId: AgentId; model?: string }) => Promise<ThreadRecord>
  /** Whether this is the first step of something new, which needs no project yet. */
  startMode?: boolean
}

/** Where the user writes to the agent. It belongs to one draft: mount it anew, by key, for another chat. */
export function Composer({ thread, loadingThread = false, onCreateThread, startMode = false }: ComposerProps) {
  const { client, host, sseStatus } = useCore()
  const cache = useQueryClient()
  const projectId = useUiStore((state) => state.activeProjectId)
  // While an open chat's record is still loading, `activeThreadId` already gives its key, so the
  // draft doesn't change once the record arrives. Without a chat, the key belongs to the project's
  // new chat.
  const draftKey = useUiStore((state) => thread?.id ?? state.activeThreadId ?? newChatDraftKey(projectId))
  const hasText = useUiStore((state) => draftText(state, draftKey).trim() !== '')
  const { data: project } = useProject(projectId)
  const sources = useBoardSources(projectId)
  // The selector returns a boolean, so progress within a run doesn't render the composer again; a
  // start or an end does.
  const isRunning = useRunsStore((runs) => thread !== null && thread.id in runs.runsByThread)
  const queued = useMessages(thread?.id, queuedMessages).data ?? []
  const { mutateAsync: queueMessage } = useQueueMessage()
  const { sending, error } = useDispatch(draftKey)
  const [stopping, setStopping] = useState(false)
  const fieldRef = useRef<HTMLTextAreaElement>(null)
  // Queued messages count as answering too, so the chat still passes for busy in the gap between
  // two runs.
  const agent = useAgentChoice({ draftKey, thread, loadingThread, isAnswering: isRunning || queued.length > 0 })

  const isIdea = Boolean(project?.manifest.ideaDraft)
  // A message needs somewhere to go: an open chat, a project, or start mode, where a chat may
  // begin without a project.
  const hasPlace = thread !== null || projectId !== null || startMode
  const setError = (problem: unknown) => setComposerError(draftKey, problem)

  // Reads the draft and the dispatch when it is called, not when it was rendered, because callers
  // reach it through `composerHandlers` at any time.
  const canSend = () =>
    readDraft(draftKey).text.trim() !== '' && !dispatchOf(draftKey).sending && agent.isReady() && hasPlace

  function send() {
    // The Enter key and `composerHandlers` get here without the button and its disabled state, so
    // the conditions are checked again. An empty draft does nothing.
    if (!readDraft(draftKey).text.trim() || !agent.isReady()) return
    // The draft is left as it is while the user picks a project.
    if (!hasPlace) return useUiStore.getState().setProjectPickerOpen(true)
    // Spreading an empty model adds no key, so `model` is absent from the choice rather than an
    // empty string.
    const choice = { agentId: agent.agentId, ...(agent.model && { model: agent.model }) }
    // Works on the draft that the outbox hands over and on the assistant's state at that moment. A
    // slash command that expands replaces the text; otherwise the trimmed text is sent. Of an
    // attachment, path and mime go along, while the label stays behind.
    const write = ({ text, attachments, contexts }: ComposerDraft) => ({
      ...choice,
      content: expandSlashCommand(text) ?? text.trim(),
      attachments: attachments.map(({ path, mime }) => ({ path, mime })),
      workspaceContext: captureAssistantContext(
        selectAssistantState(useUiStore.getState()),
        sources.data,
        sources.isFetching || sources.isError,
        contexts,
      ),
    })
    void sendDraft(draftKey, {
      client,
      cache,
      thread,
      // Uses the same choice as `write`, so a new chat and its first message name the same agent
      // and model.
      createThread: () => onCreateThread(choice),
      write,
      post: (threadId, input) => queueMessage({ threadId, input }),
    })
  }

  async function stop() {
    // A second press while the first stop is under way does nothing.
    if (!thread || !isRunning || stopping) return
    setStopping(true)
    setError(null)
    try {
      await client.abort(thread.id)
    } catch {
      setError('Could not stop the run. Check the connection and try again.')
    }
    // The catch above doesn't throw again, so this line is reached after a failure as well and the
    // user can try once more.
    setStopping(false)
  }

  async function attachFiles() {
    const paths = await host.pickFile({ multiple: true, filters: [ATTACHABLE] })
    // `draftKey` is the one from when the dialog was opened, so files picked late still go to that
    // draft.
    for (const path of paths) {
      useUiStore.getState().addAttachment(draftKey, { path, mime: mimeFromPath(path), label: basename(path) })
    }
  }

  // Has no dependency list on purpose of freshness: the functions hold values of their render, so
  // each render has to replace them. `abort` is null without a run, which tells callers that there
  // is nothing to stop.
  useLayoutEffect(() => {
    Object.assign(composerHandlers, {
      send,
      canSend,
      abort: isRunning ? () => void stop() : null,
      canSelectAgent: agent.canSelect,
      setAgent: agent.setAgent,
    })
  })
  // The empty list makes this cleanup run on unmount alone. When another key mounts a new composer
  // in the same update, React runs the old cleanup before the new layout effects, so the new
  // handlers aren't wiped.
  useLayoutEffect(
    () => () => {
      for (const name of Object.keys(composerHandlers)) Object.assign(composerHandlers, { [name]: null })
    },
    [],
  )

  // Tells the outbox that nobody is looking at this draft any more, on unmount and when the key
  // changes.
  useEffect(() => () => leaveOutbox(draftKey), [draftKey])
  useEffect(() => {
    // The connection is back, or new: did the message get through before it broke?
    if (sseStatus === 'open') void confirmSubmission(draftKey, { client, cache }).catch(() => {})
  }, [sseStatus, draftKey, client, cache])

  const focusNonce = useUiStore((state) => state.composerFocusNonce)
  // A changed nonce focuses the field again for the same draft, so code elsewhere can ask for
  // focus through the store.
  useEffect(() => fieldRef.current?.focus(), [draftKey, focusNonce])

  function onKeyDown(event: KeyboardEvent) {
    // Shift+Enter stays a line break, and an Enter that confirms an input method's suggestion
    // doesn't send the unfinished text.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    send()
  }

  const mod = modKey(host.platform)
  // Built from rendered state, so the button updates as the user types or a send begins; `canSend`
  // can't do that, as it reads only when called.
  const canPress = hasText && !sending && agent.isSettled && !agent.isSavingEffort && hasPlace
  return (
    <footer data-testid="composer" className="border-t border-border p-3">
      <div className="mx-auto flex w-full max-w-[760px] flex-col gap-2">
        {!hasPlace && !loadingThread && (
          <div className="flex items-center gap-2 text-sm">
            <p className="flex-1">Choose or create a project before sending. Your draft will be kept.</p>
            <Button size="sm" onClick={() => useUiStore.getState().setProjectPickerOpen(true)}>
              Choose project
            </Button>
          </div>
        )}
        {queued.length > 0 && <QueueStrip messages={queued} onError={setError} />}
        <AttachmentChips draftKey={draftKey} />
        <AttachedContext draftKey={draftKey} />
        <div className="zq-composer">
          <MessageField
            draftKey={draftKey}
            fieldRef={fieldRef}
            placeholder={placeholder({ isIdea, hasThread: thread !== null, startMode, hasProject: projectId !== null })}
            onKeyDown={onKeyDown}
          />
          <div className="flex items-center gap-0.5 p-1.5">
            <IconButton title="Attach file" className="size-8 text-muted" onClick={() => void attachFiles()}>
              <Icon name="paperclip" width={16} height={16} aria-hidden />
            </IconButton>
            {!startMode && (
              <IconButton
                aria-label="Sketch"
                title={`Sketch (${mod} + Shift + S)`}
                className="size-8 text-muted"
                onClick={() => useUiStore.getState().setSketchOpen(true)}
              >
                <Icon name="compose" width={16} height={16} aria-hidden />
              </IconButton>
            )}
            <span className="flex-1" />
            <SendButton
              mod={mod}
              isRunning={isRunning}
              sending={sending}
              stopping={stopping}
              showStop={isRunning && !hasText && !sending}
              canSend={canPress}
              onSend={send}
              onStop={() => void stop()}
            />
          </div>
        </div>
        {error !== null && <ErrorNotice error={error} agentId={agent.agentId} onDismiss={() => setError(null)} />}
      </div>
    </footer>
  )
}

const ATTACHABLE = {
  name: 'Images & documents',
  extensions: ['png', 'jpg', 'jpeg', 'gif', 'webp', 'pdf', 'md', 'txt', 'json'],
}

/**
 * Kept outside the component, so `useMessages` gets the same function on each render.
 */
const queuedMessages = (messages: MessageRecord[]) => messages.filter(({ status }) => status === 'queued')

/**
 * The first match wins, so the order is a ranking: an idea keeps its own text even with a chat
 * open, and start mode comes before an open project.
 */
function placeholder(place: { isIdea: boolean; hasThread: boolean; startMode: boolean; hasProject: boolean }): string {
  if (place.isIdea) return 'Ask or describe the next step…'
  if (place.hasThread) return 'Message the agent...'
  if (place.startMode) return 'Describe your idea or ask a question…'
  if (place.hasProject) return 'Ask about this project or describe a change…'
  return 'Describe your idea or start with a sketch...'
}

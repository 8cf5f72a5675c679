/*
 * Takes the composer's draft through the checks before sending and hands it to the outbox, which
 * gets callbacks for making the chat, building the input, posting it and looking up whether it
 * arrived. Slash commands are dealt with on the way: Finish it leaves this path entirely, others
 * are expanded into the content. When the event connection opens, an earlier submission is checked
 * for arrival.
 */
import type { ThreadRecord } from '@orvenix/model/threads'
import { useEffect } from 'react'
import type { useBoardSources } from '../../../data/accessors/projects.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { useMessageLookup, useQueueMessage } from '../../../data/accessors/threads.ts'
import { captureAssistantContext, selectAssistantState } from '../../state/assistant.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { AgentChoice } from '../agents/agent-choice.ts'
import { type ComposerDraft, readDraft } from './composer-draft.ts'
import type { CreateThread } from './create-thread.ts'
import { confirmSubmission, dispatchOf, leaveOutbox, sendDraft } from './outbox.ts'
import { expandSlashCommand, isFinishItCommand } from './slash-commands.ts'

interface Given {
  draftKey: string
  thread: ThreadRecord | null
  onCreateThread: CreateThread
  choice: AgentChoice
  sources: ReturnType<typeof useBoardSources>
  /** Whether there is a chat, a project or a new idea to send to. */
  hasPlace: boolean
  onFinishIt: () => void
  onSent: () => void
}

/** Sends the draft of the composer on show. Both functions read it when they are called: other screens write to it, too. */
export function useMessageSending({ draftKey, thread, onCreateThread, choice, sources, hasPlace, ...on }: Given) {
  const { sseStatus } = useCore()
  const hasArrived = useMessageLookup()
  const { mutateAsync: queueMessage } = useQueueMessage()

  // The cleanup keeps the key it was made with, so on a change of draft it is the old one that
  // leaves the outbox, as on unmounting.
  useEffect(() => () => leaveOutbox(draftKey), [draftKey])
  useEffect(() => {
    // The connection is back, or new: had a message got through before it broke?
    if (sseStatus === 'open') void confirmSubmission(draftKey, hasArrived).catch(() => {})
  }, [sseStatus, draftKey, hasArrived])

  // Text of nothing but spaces doesn't count as a message, even with files attached.
  const isReady = () => readDraft(draftKey).text.trim() !== '' && !dispatchOf(draftKey).sending && choice.isReady()

  async function send() {
    if (!isReady()) return
    // Comes before the command check, so Finish it too needs a place first.
    if (!hasPlace) return useUiStore.getState().setProjectPickerOpen(true)
    if (isFinishItCommand(readDraft(draftKey).text)) return on.onFinishIt()
    const agent = { agentId: choice.agentId, ...(choice.model && { model: choice.model }) }
    // Built from the draft that the outbox passes in, with the screen state read at that moment;
    // the board sources are those of the render. A text that is no slash command is only trimmed,
    // so "  hello " is sent as "hello". The attachments' labels stay behind.
    const write = ({ text, attachments, contexts }: ComposerDraft) => ({
      ...agent,
      content: expandSlashCommand(text) ?? text.trim(),
      attachments: attachments.map(({ path, mime }) => ({ path, mime })),
      workspaceContext: captureAssistantContext(
        selectAssistantState(useUiStore.getState()),
        sources.data,
        sources.isFetching || sources.isError,
        contexts,
      ),
    })
    const hasLeft = await sendDraft(draftKey, {
      thread,
      // Uses the same agent and model as the message, so the new chat and its first message agree.
      createThread: () => onCreateThread(agent),
      write,
      post: (threadId, input) => queueMessage({ threadId, input }),
      hasArrived,
    })
    // Stays silent unless sendDraft reports that the message has left.
    if (hasLeft) on.onSent()
  }

  // The two differ without a place to send to: canSend is false, yet send still opens the project
  // picker.
  return { send: () => void send(), canSend: () => isReady() && hasPlace }
}

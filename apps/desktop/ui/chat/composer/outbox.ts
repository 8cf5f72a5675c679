import type { ThreadRecord } from '@orvenix/model/threads'
import { create } from 'zustand'
import type { SendMessage } from '../../../data/connection/client.ts'
import { CoreHttpError, isMissing } from '../../../data/connection/http-error.ts'
import type { useMessageLookup } from '../../../data/accessors/threads.ts'
import { DRAFT_KEY_NEW, newChatDraftKey, shownDraftKey } from '../../state/draft-key.ts'
import { withEntry } from '../../state/entries.ts'
import { openChat } from '../../state/opening.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { acknowledgeComposerDraft, type ComposerDraft, contextsOf, draftText, readDraft } from './composer-draft.ts'

/** How a draft stands on its way to the core service. */
interface Dispatch {
  sending: boolean
  /** What has gone wrong, for the user to see; null for nothing. */
  error: unknown
  /** A thread that was made for the draft and has no message yet. */
  prepared?: ThreadRecord
  /** Sent, but without an answer: it may have arrived all the same. */
  unconfirmed?: Submission
}

/** A draft as it was when it was sent. */
interface Submission {
  draft: ComposerDraft
  /** Whether the text has been edited since, if only to read the same again. */
  textEdited: boolean
  /** Ends the watch for edits. */
  release: () => void
  /** The project that was open. */
  projectId: string | null
  isNewChat: boolean
  /** Set once it is about to be posted. */
  thread?: ThreadRecord
  /** By this time the message is found again in its thread. */
  capturedAt: string
}

type Lookup = ReturnType<typeof useMessageLookup>

export interface Sending {
  /** The open chat. */
  thread: ThreadRecord | null
  createThread: () => Promise<ThreadRecord>
  /** The message that a draft makes. */
  write: (draft: ComposerDraft) => SendMessage & Required<Pick<SendMessage, 'workspaceContext'>>
  post: (threadId: string, message: SendMessage) => Promise<unknown>
  hasArrived: Lookup
}

const IDLE: Dispatch = { sending: false, error: null }

/**
 * By draft key. It stands outside the composer, which goes when the user opens another chat or the core service starts
 * again: whoever comes back in the middle of a send must neither miss its failure nor send the same text twice.
 */
const useOutbox = create<Record<string, Dispatch | undefined>>(() => ({}))

export const dispatchOf = (key: string): Dispatch => useOutbox.getState()[key] ?? IDLE
export const useDispatch = (key: string): Dispatch => useOutbox((outbox) => outbox[key]) ?? IDLE

const update = (key: string, change: Partial<Dispatch>) =>
  useOutbox.setState({ [key]: { ...dispatchOf(key), ...change } })

export const setComposerError = (key: string, error: unknown): void => update(key, { error })

/**
 * For a composer that goes: the next one of this draft starts afresh, unless something is open still. When the connection
 * takes the composer away under the user's eyes, they must find what it has told them.
 */
export function leaveOutbox(key: string): void {
  const { sending, unconfirmed } = dispatchOf(key)
  const isOnShow = key === shownDraftKey(useUiStore.getState())
  if (!isOnShow && !sending && !unconfirmed) useOutbox.setState({ [key]: undefined })
}

/** Sends the draft. What the user adds to it meanwhile stays. Tells whether the text has left the composer. */
export async function sendDraft(key: string, sending: Sending): Promise<boolean> {
  if (dispatchOf(key).sending) return false
  update(key, { sending: true, error: null })
  const { text } = readDraft(key)
  try {
    await confirmSubmission(key, sending.hasArrived)
    const hadArrived = !readDraft(key).text.trim()
    return hadArrived || (await submit(key, sending))
  } catch (error) {
    setComposerError(keyOfMovedDraft(key, text), error)
    return false
  } finally {
    update(key, { sending: false })
  }
}

async function submit(key: string, { thread, createThread, write, post }: Sending): Promise<boolean> {
  const { activeProjectId: projectId } = useUiStore.getState()
  const { text, attachments, contexts } = readDraft(key)
  const draft = { text, attachments, contexts: contextsOf(contexts, projectId) }
  const message = write(draft)
  const submission: Submission = {
    draft,
    textEdited: false,
    release: useUiStore.subscribe((now, before) => {
      if (draftText(now, key) !== draftText(before, key)) submission.textEdited = true
    }),
    projectId,
    isNewChat: !thread,
    capturedAt: message.workspaceContext.capturedAt,
  }
  dispatchOf(key).unconfirmed?.release()
  update(key, { unconfirmed: undefined })
  try {
    const target = thread ?? dispatchOf(key).prepared ?? (await createThread())
    if (!thread) {
      update(key, { prepared: target })
      message.workspaceContext.projectId = target.projectId
    }
    submission.thread = target
    await post(target.id, message)
  } catch (error) {
    if (submission.thread && mayHaveArrived(error)) update(key, { unconfirmed: submission })
    else submission.release()
    // A thread that is gone won't take the message the next time either.
    if (isMissing(error)) update(key, { prepared: undefined })
    throw error
  }
  return accept(key, submission)
}

/** Only a refusal is sure: without an answer, or with one from somewhere on the way, the message may have been stored. */
const mayHaveArrived = (error: unknown): boolean => !(error instanceof CoreHttpError && error.status < 500)

/** Looks for the message that got no answer. One that has arrived leaves the composer now, and isn't sent again. */
export async function confirmSubmission(key: string, hasArrived: Lookup): Promise<void> {
  const { unconfirmed } = dispatchOf(key)
  if (!unconfirmed?.thread) return
  if (!(await hasArrived(unconfirmed.thread.id, unconfirmed.capturedAt))) return
  if (dispatchOf(key).unconfirmed !== unconfirmed) return
  update(key, { unconfirmed: undefined, error: null })
  accept(key, unconfirmed)
}

/** Takes what was sent out of the draft, and opens the chat that it has begun. */
function accept(key: string, { release, ...sent }: Submission): boolean {
  release()
  const current = readDraft(key)
  const rest = acknowledgeComposerDraft(current, sent.draft, sent.textEdited)
  useUiStore.setState(({ drafts, attachments, draftBoardContexts }) => ({
    drafts: withEntry(drafts, key, rest.text || null),
    attachments: withEntry(attachments, key, rest.attachments.length > 0 ? rest.attachments : null),
    draftBoardContexts: withEntry(draftBoardContexts, key, rest.contexts.length > 0 ? rest.contexts : null),
  }))
  if (sent.isNewChat) {
    update(key, { prepared: undefined })
    const isEmpty = !rest.text && rest.attachments.length + rest.contexts.length === 0
    if (isEmpty) openNewChat(sent)
  }
  return rest.text !== current.text
}

/** Unless the user has gone elsewhere meanwhile. */
function openNewChat({ thread, projectId }: Pick<Submission, 'thread' | 'projectId'>): void {
  const { activeProjectId, activeThreadId } = useUiStore.getState()
  if (thread && !activeThreadId && activeProjectId === projectId) openChat(thread)
}

/** A draft begun without a project moves into the one that was made for it, and its failure is to be seen there. */
function keyOfMovedDraft(key: string, text: string): string {
  const { activeProjectId, activeThreadId, drafts } = useUiStore.getState()
  const newKey = newChatDraftKey(activeProjectId)
  return key === DRAFT_KEY_NEW && !activeThreadId && drafts[newKey] === text ? newKey : key
}

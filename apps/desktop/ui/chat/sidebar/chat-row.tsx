/*
 * Shows a chat as a button with its tools, or as a text field while it is being renamed. `ChatRow`
 * puts either `Row` or `RenameField` in place and remembers whether the row should take the focus
 * when it comes back. Changes go out through the actions that the list passes in: pinning and
 * renaming as patches, branching and deleting with the whole record. Whether the chat is open,
 * running or waiting is looked up by its id, so the record doesn't carry it.
 */
import type { ThreadRecord, UpdateThreadInput } from '@orvenix/model/threads'
import { type KeyboardEvent, memo, useState } from 'react'
import { useWaitingCount } from '../../../data/accessors/waiting.ts'
import { useRunsStore } from '../../../data/connection/runs-store.ts'
import { IconButton } from '../../kit/button.tsx'
import { Input } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { RowTools } from '../../kit/lists/row-tools.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { Waits } from '../../kit/feedback/waits.tsx'
import { openChat } from '../../state/opening.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { atPointer, useRowMenu } from './row-menu.tsx'
import { ScrollingTitle } from './scrolling-title.tsx'
import { threadTitle } from './sidebar-groups.ts'

/**
 * One object serves all the rows of the list and must stay the same between renders, or the `memo`
 * of `ChatRow` has no effect.
 */
export interface ChatActions {
  patch: (thread: { id: string; patch: UpdateThreadInput }) => void
  branch: (thread: ThreadRecord) => void
  /** Asks first. */
  remove: (thread: ThreadRecord) => void
}

interface Props {
  thread: ThreadRecord
  actions: ChatActions
  /** Whether the Tab key stops here. */
  isStop: boolean
}

/** A chat in the sidebar. */
export const ChatRow = memo(function ChatRow({ thread, actions, isStop }: Props) {
  const [isRenaming, setRenaming] = useState(false)
  // False at first, so that rows don't grab the focus when the list appears. `Row` is mounted anew
  // after renaming, which is when its `autoFocus` takes effect.
  const [hasFocus, setHasFocus] = useState(false)
  if (!isRenaming) return <Row {...{ thread, actions, isStop, hasFocus }} onRename={() => setRenaming(true)} />

  // Enter and Escape pass true, and the row gets the focus back. Blur passes false, because the
  // user has gone elsewhere and must not be pulled back.
  const end = (byKey: boolean) => {
    setRenaming(false)
    setHasFocus(byKey)
  }
  return (
    <RenameField
      title={thread.title}
      onEnd={end}
      onSave={(title) => actions.patch({ id: thread.id, patch: { title } })}
    />
  )
})

interface RenameFieldProps {
  title: string
  onSave: (title: string) => void
  onEnd: (byKey: boolean) => void
}

/** Enter saves, leaving the field doesn't. */
function RenameField({ title, onSave, onEnd }: RenameFieldProps) {
  // Keeps the title from when the field opened. If it opened with "Plan" and the chat is renamed
  // to "Roadmap" meanwhile, Enter on the untouched "Plan" saves nothing and leaves "Roadmap"
  // alone.
  const [before] = useState(title) // others may rename it, too
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    // With an input method, Enter first chooses among its suggestions.
    if (event.nativeEvent.isComposing || !['Enter', 'Escape'].includes(event.key)) return
    event.preventDefault() // else the row, which has the focus by then, takes the same key and opens the chat
    // An empty title, or one of spaces, is not saved; the field closes all the same and the old
    // title stays.
    const newTitle = event.currentTarget.value.trim()
    if (event.key === 'Enter' && newTitle && newTitle !== before) onSave(newTitle)
    onEnd(true)
  }
  return (
    <Input
      className="h-8"
      aria-label="Chat title"
      data-takes-escape
      defaultValue={before}
      autoFocus
      onFocus={(event) => event.currentTarget.select()}
      onBlur={() => onEnd(false)}
      onKeyDown={onKeyDown}
    />
  )
}

interface RowProps extends Props {
  /** Whether it begins with the focus. */
  hasFocus: boolean
  onRename: () => void
}

function Row({ thread, actions, isStop, hasFocus, onRename }: RowProps) {
  const { id, pinned } = thread
  // Gives a boolean, so that a switch between two other chats doesn't draw this row again.
  const isActive = useUiStore((ui) => ui.activeThreadId === id)
  const isRunning = useRunsStore((runs) => runs.runsByThread[id] !== undefined)
  // Waiting goes before running: a running chat with 0 waiting shows the spinner, with 2 waiting
  // it shows the count instead.
  const waiting = useWaitingCount(id)
  const pinLabel = pinned ? 'Unpin' : 'Pin'
  const pin = () => actions.patch({ id, patch: { pinned: !pinned } })
  // The menu closes and gives the focus back before an entry runs. The other way round, it would
  // take the focus from the new rename field, whose blur ends the renaming.
  const { menu, isOpen, open } = useRowMenu([
    { label: pinLabel, onClick: pin },
    { label: 'Rename', onClick: onRename },
    { label: 'Branch', onClick: () => actions.branch(thread) },
    { label: 'Delete', onClick: () => actions.remove(thread), danger: true },
  ])
  return (
    <div className="zq-tool-row" data-testid={`chat-${id}`} data-row={id}>
      <button
        type="button"
        className="zq-row"
        tabIndex={isStop ? 0 : -1}
        aria-current={isActive || undefined}
        autoFocus={hasFocus}
        onClick={() => openChat(thread)}
        onContextMenu={(event) => {
          // Keeps the browser's own menu from opening along with this one.
          event.preventDefault()
          open(atPointer(event))
        }}
      >
        <ScrollingTitle text={threadTitle(thread)} />
        {isRunning && waiting === 0 && <Spinner className="zq-row-mark" aria-label="Agent working" />}
        {waiting > 0 && <Waits count={waiting} className="zq-row-mark" />}
      </button>
      <RowTools isStop={isStop}>
        <IconButton title={pinLabel} size="xs" className={pinned ? 'text-accent' : 'text-muted'} onClick={pin}>
          <Icon name="pinned" width={14} height={14} />
        </IconButton>
        <IconButton
          title="Chat menu"
          size="xs"
          className="text-muted"
          aria-haspopup="menu"
          aria-expanded={isOpen}
          onClick={(event) => open(atPointer(event))}
        >
          <Icon name="more" width={14} height={14} />
        </IconButton>
      </RowTools>
      {menu}
    </div>
  )
}

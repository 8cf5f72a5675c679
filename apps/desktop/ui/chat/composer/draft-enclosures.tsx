/*
 * Shows what will go along with the next message: the attached files as chips, and context from
 * other screens as a foldable block. Both parts read the draft under draftKey from the UI store
 * and draw nothing when there is none. Removing something writes to the store first and then calls
 * onRemoved, by which time the entry is gone from the draft.
 */
import { useShallow } from 'zustand/react/shallow'
import { IconButton } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { contextsOf, draftAttachments, draftContexts } from './composer-draft.ts'

interface Props {
  draftKey: string
  /** The button that was pressed for it has gone, too. */
  onRemoved: () => void
}

/** The files that go along with the message. */
export function AttachmentChips({ draftKey, onRemoved }: Props) {
  // Without useShallow the result is compared by identity, so draftAttachments has to return the
  // same array as long as the attachments are unchanged.
  const attachments = useUiStore((state) => draftAttachments(state, draftKey))
  if (attachments.length === 0) return null
  return (
    <ul aria-label="Attachments" className="flex flex-wrap gap-1.5">
      {attachments.map(({ path, mime, label }, index) => (
        <li key={index} className="zq-badge max-w-full pe-0" data-tone="neutral">
          <span className="text-muted">{mime.startsWith('image/') ? 'img' : 'file'}</span>
          <Tooltip text={path} className="block truncate">
            {label}
          </Tooltip>
          <IconButton
            title="Remove attachment"
            size="xs"
            onClick={() => {
              // Removal goes by path and not by position, so it doesn't depend on the index that
              // serves as the list key.
              useUiStore.getState().removeAttachment(draftKey, path)
              onRemoved()
            }}
          >
            ✕
          </IconButton>
        </li>
      ))}
    </ul>
  )
}

/** What other screens have attached for the agent to read. */
export function AttachedContext({ draftKey, onRemoved }: Props) {
  // The contexts are narrowed by the active project, so switching projects can change what is
  // shown for the same draft. useShallow compares the entries one by one, so a new array with the
  // same contexts causes no redraw.
  const contexts = useUiStore(useShallow((state) => contextsOf(draftContexts(state, draftKey), state.activeProjectId)))
  if (contexts.length === 0) return null
  return (
    <div className="flex items-start gap-1 text-sm">
      <details className="min-w-0 flex-1">
        <DisclosureSummary
          variant="compact"
          icon="pin"
          label={
            <span className="line-clamp-2">Attached context · {contexts.map(({ label }) => label).join(', ')}</span>
          }
        />
        <p className="text-muted">This source context accompanies your next message.</p>
        <p className="max-h-40 overflow-y-auto py-1 wrap-anywhere whitespace-pre-wrap">
          {contexts.map(({ instruction }) => instruction).join('\n\n')}
        </p>
      </details>
      <IconButton
        title="Remove attached context"
        size="sm"
        onClick={() => {
          // One button stands for the whole block: null is set for the draft, and single contexts
          // can't be taken out here.
          useUiStore.getState().setDraftBoardContext(draftKey, null)
          onRemoved()
        }}
      >
        <Icon name="close" width={14} height={14} aria-hidden />
      </IconButton>
    </div>
  )
}

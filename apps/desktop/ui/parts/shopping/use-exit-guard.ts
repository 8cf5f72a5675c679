import type { CartItem } from '@orvenix/model/core-answers'
import { useProjectExitGuard } from '../../state/navigation.ts'
import { draftHasChanges } from './shopping-drafts.ts'
import { useUnfinished } from './unfinished-edits.ts'

const NO_ITEMS: readonly CartItem[] = []

/** How many items of the list have edits that aren't saved. */
export const useUnsavedCount = (editsKey: string, items: readonly CartItem[]): number =>
  useUnfinished(
    editsKey,
    ({ drafts }) =>
      Object.entries(drafts).filter(([id, draft]) => draftHasChanges(draft) && items.some((item) => item.id === id))
        .length,
  )

/** Keeps the project open while its list is being saved, or shows edits that aren't. */
export function useExitGuard(
  projectId: string,
  editsKey: string,
  items: readonly CartItem[] | undefined,
  isPending: boolean,
): void {
  const unsaved = useUnsavedCount(editsKey, items ?? NO_ITEMS)
  const isAdding = useUnfinished(editsKey, ({ newItem }) => newItem !== null) && items !== undefined
  const reason = isPending
    ? 'Shopping changes are being saved. Wait for them to finish.'
    : unsaved > 0
      ? 'Save or cancel the unfinished shopping item edits.'
      : isAdding && 'Finish or cancel adding the shopping item.'
  useProjectExitGuard(projectId, reason || null)
}

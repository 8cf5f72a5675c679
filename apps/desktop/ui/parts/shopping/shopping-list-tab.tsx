/*
 * Switches between the design BOM and the shopping list of the active project. The outer component
 * keys the inner one by account, so a change of account drops the state below it, while drafts are
 * kept elsewhere under their own key.
 */
import { useEffect, useState } from 'react'
import { useCloudAccount } from '../../../data/accessors/account-scope.ts'
import { Segment } from '../../kit/fields/segment.tsx'
import { useToolbarSlot } from '../../kit/bars/toolbar-slot.ts'
import { useAssistantSurface } from '../../state/assistant.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ProjectBomPanel } from '../bom/project-bom-panel.tsx'
import { ShoppingListContent } from './shopping-list-content.tsx'
import { signInOrigin } from './sign-in-origin.ts'

const VIEWS = [
  { id: 'bom', label: 'Design BOM', 'data-testid': 'bom-view-project' },
  { id: 'order', label: 'Shopping', 'data-testid': 'bom-view-shopping' },
] as const

/** What the design is made of, and what is to be bought for it. No account sees what was open for another one. */
export function ShoppingListTab() {
  const account = useCloudAccount()
  // Being signed out has a key of its own, so signing in mounts the tab anew and the first view is
  // chosen again.
  return <ShoppingListTabForAccount key={account || 'signed-out'} isSignedIn={account !== ''} />
}

function ShoppingListTabForAccount({ isSignedIn }: { isSignedIn: boolean }) {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  // Evaluated on mounting only. Without the test for null, no project and no remembered origin
  // would count as a match.
  const [view, setView] = useState<(typeof VIEWS)[number]['id']>(() =>
    isSignedIn && projectId !== null && signInOrigin.get() === projectId ? 'order' : 'bom',
  )
  // Runs after the first render has read the origin. While signed out it is left alone, for the
  // sign-in that may follow.
  useEffect(() => {
    if (isSignedIn) signInOrigin.set(null)
  }, [isSignedIn])
  const inBar = useToolbarSlot('data-parts-toolbar-slot')
  useAssistantSurface(
    projectId === null
      ? null
      : {
          projectId,
          label: view === 'bom' ? 'Parts / Design BOM' : 'Parts / Shopping',
          priority: 5,
          details: JSON.stringify({ view, projectId }),
        },
  )
  return (
    <div
      data-testid="bom-tab"
      className="flex h-full min-h-0 flex-col [&>[role=group]]:m-2 [&>[role=group]]:self-start" // the switch, where no bar takes it
    >
      {inBar(<Segment label="Parts view" options={VIEWS} value={view} onChange={setView} />)}
      <div className="flex min-h-0 flex-1 flex-col">
        {view === 'bom' ? (
          <ProjectBomPanel key={projectId} />
        ) : (
          <ShoppingListContent key={projectId} onOpenBom={() => setView('bom')} />
        )}
      </div>
    </div>
  )
}

/*
 * Decides what the shopping view shows: a wait, a reason why there is no list, an offer to start
 * one, or the list itself. The cloud's status comes first and is handed to `useShopping`; then the
 * cases are tested one after another, and their order matters, because a later test relies on the
 * earlier ones having returned. The dialog for the BOM lies beside both the list and the offer,
 * and `reviewBom` opens it from either.
 */
import { useState } from 'react'
import { useCloudAccount } from '../../../data/accessors/account-scope.ts'
import { useCloudStatus } from '../../../data/accessors/cloud.ts'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Loading } from '../../kit/feedback/loading.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { cloudErrorMessage, isCloudSignedOut, NO_CLOUD } from './cloud-failure.ts'
import { ShoppingBomDialog } from './shopping-bom-dialog.tsx'
import { ShoppingList } from './shopping-list.tsx'
import { signInOrigin } from './sign-in-origin.ts'
import { useExitGuard } from './use-exit-guard.ts'
import { unfinishedKey } from './unfinished-edits.ts'
import { type Shopping, useShopping } from './use-shopping.ts'

interface Props {
  onOpenBom: () => void
}

/** What is to be bought for one build. The list lies in the cloud, where the account's team shares it. */
export function ShoppingListContent({ onOpenBom }: Props) {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  return projectId ? (
    <ProjectShopping projectId={projectId} onOpenBom={onOpenBom} />
  ) : (
    <EmptyState title="No project selected" />
  )
}

function ProjectShopping({ projectId, onOpenBom }: Props & { projectId: string }) {
  const status = useCloudStatus()
  // Also false as long as the status isn't known.
  const isReady = Boolean(status.data?.available && status.data.signedIn)
  const shopping = useShopping(projectId, isReady)
  const { list } = shopping
  const [reviewsBom, setReviewsBom] = useState(false)
  // Drafts belong to an account, a team and a project. Another team finds its own drafts, and on
  // the way back the first ones are there again.
  const editsKey = unfinishedKey(useCloudAccount(), status.data?.activeOrgId ?? '', projectId)

  // The request for the list can find out about a lost sign-in before the status does. This is
  // true during loading and after a failed status as well, so both are dealt with before
  // `SignedOut` is returned.
  const isSignedOut = !isReady || isCloudSignedOut(list.error)
  // A list that was loaded before the sign-in was lost isn't passed on.
  const cart = isSignedOut ? undefined : list.data?.cart
  // Hooks have to run in each render, so this stands before the first return and takes an
  // undefined cart.
  useExitGuard(projectId, editsKey, cart?.items, shopping.isPending)

  if (status.isLoading || (isReady && list.isLoading)) return <Loading />
  // Undefined would mean that no answer has come, which is the next test's case.
  if (status.data?.available === false) {
    return <EmptyState title="Shopping lists unavailable">{status.data.error ?? NO_CLOUD}</EmptyState>
  }
  // When a later request for the status fails, the earlier answer still counts and the list stays
  // on screen.
  if (status.isError && !status.data) {
    return <Unreachable title="Couldn’t connect to your shopping list" query={status} />
  }
  if (isSignedOut) return <SignedOut />
  // An answer without a cart is no failure: it leads to `NoList` below.
  if (!list.data) return <Unreachable title="Couldn’t load your shopping list" query={list} />

  // The dialog is given `syncFailure`, so the previous sync is forgotten before it opens.
  const reviewBom = () => {
    shopping.forgetSync()
    setReviewsBom(true)
  }
  return (
    <>
      {cart ? (
        <ShoppingList
          cart={cart}
          cartUrl={list.data.cartUrl}
          shopping={shopping}
          editsKey={editsKey}
          onReviewBom={reviewBom}
        />
      ) : (
        <NoList shopping={shopping} onReviewBom={reviewBom} />
      )}
      <ShoppingBomDialog
        projectId={projectId}
        open={reviewsBom}
        busy={shopping.isSyncing}
        error={shopping.syncFailure}
        onClose={() => setReviewsBom(false)}
        onOpenBom={onOpenBom}
        onSync={(input) => shopping.sync(input, () => setReviewsBom(false))}
      />
    </>
  )
}

/**
 * What `Unreachable` needs of a query, so that the status and the list can both be passed.
 */
interface Query {
  error: Error | null
  isFetching: boolean
  refetch: () => unknown
}

const Unreachable = ({ title, query }: { title: string; query: Query }) => (
  <EmptyState
    title={title}
    action={
      <Button disabled={query.isFetching} onClick={() => void query.refetch()}>
        Try again
      </Button>
    }
  >
    <span role="alert">{cloudErrorMessage(query.error)}</span>
  </EmptyState>
)

const SignedOut = () => (
  <EmptyState
    icon="checklist"
    title="Connect your shopping list"
    action={
      <Button
        variant="primary"
        onClick={() => {
          // Read at the moment of the click, without a subscription that would redraw this for the
          // sake of the handler.
          const { activeProjectId, setSettingsOpen } = useUiStore.getState()
          // Signing in mounts the parts tab anew, which then looks here to open the shopping view
          // of the same project instead of the BOM.
          signInOrigin.set(activeProjectId)
          setSettingsOpen(true, 'auth')
        }}
      >
        Sign in to Tallvine
      </Button>
    }
  >
    Keep parts, suppliers, and order progress together with your team.
  </EmptyState>
)

/**
 * Both buttons go off while a change is pending, so starting an empty list and importing can't
 * overlap.
 */
const NoList = ({ shopping, onReviewBom }: { shopping: Shopping; onReviewBom: () => void }) => (
  <EmptyState
    icon="checklist"
    title="Your next build starts here"
    action={
      <div className="zq-actions mt-3 justify-center">
        <Button disabled={shopping.isPending} onClick={shopping.start}>
          Start an empty list
        </Button>
        <Button variant="primary" data-testid="shopping-sync-bom" disabled={shopping.isPending} onClick={onReviewBom}>
          {shopping.isSyncing ? 'Syncing…' : 'Import board parts'}
        </Button>
      </div>
    }
  >
    Bring in your bill of materials or add parts yourself. Track everything by supplier, from ordering to delivery.
    {shopping.failure && (
      <p role="alert" className="mt-2 text-danger">
        {cloudErrorMessage(shopping.failure)}
      </p>
    )}
  </EmptyState>
)

/*
 * Shows the stock of the signed-in account with a search field, a form to add items and whatever
 * stands in the way. The cloud status is turned into one access text, which selects the early
 * returns and is also told to the assistant. Past those returns the inventory query feeds the
 * table, the spinner, the spoken count and the error line. The outer component does no more than
 * key the inner one by account, so that local state ends with the account it belongs to.
 */
import { counted } from '@orvenix/common/counted'
import { type ReactNode, type Ref, useRef, useState } from 'react'
import { useCloudAccount } from '../../../data/accessors/account-scope.ts'
import { useCloudStatus, useInventory } from '../../../data/accessors/cloud.ts'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import { useSettledValue } from '../../../data/accessors/settled-value.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { Button, IconButton } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { Input } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Loading } from '../../kit/feedback/loading.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { Spoken } from '../../kit/feedback/spoken.tsx'
import { PageHead } from '../../kit/page-head.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { cloudErrorMessage, isCloudSignedOut, NO_CLOUD } from '../shopping/cloud-failure.ts'
import { CloudProblem } from '../shopping/cloud-problem.tsx'
import { AddItemForm } from './add-item-form.tsx'
import { InventoryTable } from './inventory-table.tsx'

const SETTLE_MS = 250

const INSTRUCTION =
  'Organization inventory is separate from the project BOM and board part replacement. Check the active organization and existing quantities before proposing inventory changes.'

/** The parts that the account's organisation has on hand, whatever the project. */
export function InventoryView() {
  const account = useCloudAccount()
  // Another key mounts the view anew: the search text and an open form don't pass from one account
  // to the next. Without an account a fixed key is used.
  return <InventoryViewForAccount key={account || 'signed-out'} />
}

function InventoryViewForAccount() {
  const [search, setSearch] = useState('')
  const [addsItem, setAddsItem] = useState(false)
  const addRef = useRef<HTMLButtonElement>(null)
  // Trimmed before it settles, so " nut " asks for "nut", and a blank added at the end doesn't
  // change the query.
  const query = useSettledValue(search.trim(), SETTLE_MS) ?? ''
  const status = useCloudStatus()
  // Boolean turns the undefined of a status that hasn't been read into false.
  const isReady = Boolean(status.data?.available && status.data.signedIn)
  const inventory = useInventory(query, isReady)

  // The order counts. Loading and a failed check come first, since the status says nothing
  // reliable then; "=== false" keeps a missing status from being called unavailable. With
  // available true and signedIn false the first three tests fail and the result is "Sign-in
  // required". The returns below compare with these very texts, so a new wording has to be changed
  // in both places.
  const access = status.isLoading
    ? 'Checking access'
    : isUnreadable(status)
      ? 'Service check failed'
      : status.data?.available === false
        ? 'Unavailable in this build'
        : isReady
          ? 'Signed in'
          : 'Sign-in required'
  const projectId = useUiStore((ui) => ui.activeProjectId)
  // Stands ahead of the early returns because hooks have to run in the same order at each render;
  // that way the assistant also learns of a failed check or a missing sign-in. Without an active
  // project there is nothing to attach to, so null is passed. While no stock has been read
  // listedItems is undefined, and JSON.stringify leaves it out instead of reporting 0.
  useAssistantSurface(
    projectId === null
      ? null
      : {
          projectId,
          scope: 'inventory',
          label: 'Parts inventory',
          priority: 10,
          details: JSON.stringify({
            search: query,
            view: addsItem ? 'Add inventory item' : 'Inventory list',
            access,
            loading: status.isLoading || inventory.isLoading,
            inventoryLoadFailed: inventory.isError,
            listedItems: inventory.data?.items.length,
            instruction: INSTRUCTION,
          }),
        },
  )

  // A plain function and not a component: a component defined in here would be a new type at each
  // render, and React would mount its content anew, taking the focus out of the search field with
  // each letter.
  const inFrame = (content: ReactNode) => (
    <div className="zq-page flex h-full flex-col" data-testid="inventory-view">
      {content}
    </div>
  )
  if (access === 'Checking access') return inFrame(<Loading />)
  if (access === 'Service check failed') {
    return inFrame(<LoadError title="Could not check inventory access" onRetry={() => void status.refetch()} />)
  }
  if (access === 'Unavailable in this build') {
    // The reason given by the status goes before the general text.
    return inFrame(<EmptyState title="Inventory unavailable">{status.data?.error ?? NO_CLOUD}</EmptyState>)
  }
  // The status can still say signed in when the inventory request is refused for want of a
  // sign-in, so both are asked.
  if (!isReady || isCloudSignedOut(inventory.error)) return inFrame(<SignIn />)

  // Also empty while the stock is loading or couldn't be read. That is why the list below checks
  // isLoading and isError before it says that there is nothing.
  const items = inventory.data?.items ?? []
  return inFrame(
    <>
      <Head
        search={search}
        onSearch={setSearch}
        isReading={inventory.isFetching}
        onAdd={() => setAddsItem(!addsItem)}
        addRef={addRef}
      />
      <CloudProblem className="mt-3 flex-none" />
      {addsItem && (
        <AddItemForm
          onDone={() => {
            setAddsItem(false)
            // Closing the form removes the element that had the focus, which would leave keyboard
            // users at the top of the page. The ref is passed inside a function, so it is read
            // when the focus is to be moved and not before.
            focusIfLost(() => addRef.current)
          }}
        />
      )}
      {inventory.isError && (
        <div role="alert" className="mt-3 flex flex-none items-center gap-3 text-danger">
          {cloudErrorMessage(inventory.error)}
          <Button size="sm" disabled={inventory.isFetching} onClick={() => void inventory.refetch()}>
            Retry inventory
          </Button>
        </div>
      )}
      <Spoken>{inventory.data ? `${counted(items.length, 'item')} listed` : ''}</Spoken>
      <div className="mt-3 min-h-40 flex-1">
        {inventory.isLoading ? (
          <Loading />
        ) : items.length > 0 ? (
          <InventoryTable items={items} />
        ) : (
          !inventory.isError && (
            <EmptyState>
              {query
                ? `Nothing matches "${query}".`
                : 'No inventory yet. Add parts here, or ask the agent to use inventory_add.'}
            </EmptyState>
          )
        )}
      </div>
    </>,
  )
}

/**
 * Stands for both cases, a status without sign-in and a refused request. Signing in happens in the
 * settings, so the button opens them at the account section.
 */
const SignIn = () => (
  <EmptyState
    title="Sign in to Tallvine"
    action={
      <Button variant="primary" onClick={() => useUiStore.getState().setSettingsOpen(true, 'auth')}>
        Open Account settings
      </Button>
    }
  >
    The inventory belongs to an account or its team.
  </EmptyState>
)

/**
 * The search text and the ref belong to the view: it needs the one for its query and the other to
 * give the focus back after the form closes.
 */
interface HeadProps {
  search: string
  onSearch: (text: string) => void
  isReading: boolean
  onAdd: () => void
  addRef: Ref<HTMLButtonElement>
}

function Head({ search, onSearch, isReading, onAdd, addRef }: HeadProps) {
  const { host } = useCore()
  // Until the status has been read this falls back to an empty object, so there are no
  // organisations and no dashboard button. An activeOrgId that matches none of them leaves the
  // heading without a subtitle.
  const { orgs = [], activeOrgId, dashboardUrl } = useCloudStatus().data ?? {}
  return (
    <PageHead title="Parts Inventory" text={orgs.find(({ id }) => id === activeOrgId)?.name}>
      {isReading && <Spinner />}
      <Input
        type="search"
        size="sm"
        className="w-64 max-w-full"
        aria-label="Search inventory"
        placeholder="Search name, MPN, SKU..."
        data-testid="inventory-search"
        before={<Icon name="search" width={14} height={14} aria-hidden />}
        value={search}
        onChange={({ target }) => onSearch(target.value)}
      />
      {dashboardUrl && (
        <Button variant="ghost" size="sm" onClick={() => void host.openExternal(`${dashboardUrl}/inventory`)}>
          Dashboard ↗
        </Button>
      )}
      <Button ref={addRef} variant="primary" size="sm" onClick={onAdd}>
        <Icon name="plus" width={16} height={16} aria-hidden />
        Add item
      </Button>
      <IconButton
        title="Close Parts Inventory"
        size="sm"
        data-testid="inventory-close"
        onClick={() => useUiStore.getState().setInventoryOpen(false)}
      >
        <Icon name="close" width={16} height={16} />
      </IconButton>
    </PageHead>
  )
}

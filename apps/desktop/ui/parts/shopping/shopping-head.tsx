/*
 * Shows the name of a shopping list, its source repositories and its progress, all derived from
 * the cart on each render.
 */
import type { Cart } from '@orvenix/model/core-answers'
import type { ReactNode } from 'react'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { PageHead } from '../../kit/page-head.tsx'

interface Props {
  cart: Cart
  /** What can be done with the whole list. */
  children: ReactNode
}

/** What the list is called, what it was built from, and how much of it has arrived. */
export function ShoppingHead({ cart: { name, repos, items }, children }: Props) {
  // Units add up quantities, while progress counts items: with 5 pieces received and 10 still
  // needed, it says 15 units, but 1 of 2 received.
  const units = items.reduce((sum, { quantity }) => sum + quantity, 0)
  // An empty list has 0 of 0 received. The bar then takes 1 as its maximum, because `max` must be
  // greater than zero.
  const received = items.filter(({ status }) => status === 'received').length
  return (
    <>
      <PageHead
        title={
          <Tooltip cut text={name} className="block truncate">
            {name}
          </Tooltip>
        }
        text="Shopping list"
      >
        {children}
      </PageHead>
      {repos.length > 0 && (
        <div className="mt-2 flex flex-none flex-wrap items-center gap-2 text-sm">
          <span className="text-muted">Sources</span>
          <ul aria-label="Source repositories" className="contents">
            {repos.map((address) => (
              <li key={address} className="min-w-0">
                <Tooltip text={address}>
                  <span className="zq-badge max-w-80 truncate">{repositoryName(address)}</span>
                </Tooltip>
              </li>
            ))}
          </ul>
        </div>
      )}
      <div className="mt-3 flex flex-none items-center gap-4 text-sm">
        <span className="font-medium">
          {items.length} items · {units} units
        </span>
        <progress
          aria-label="Items received"
          className="max-w-120 min-w-12 flex-1 [--zq-accent:var(--zq-success)]"
          value={received}
          max={items.length || 1}
        />
        <span className="text-muted">
          {received} of {items.length} received
        </span>
      </div>
    </>
  )
}

/**
 * Shortens an address for its badge: a leading http or https scheme and a final `.git` go, host
 * and path stay. Other forms keep their beginning, and the tooltip has the full address.
 */
const repositoryName = (address: string): string => address.replace(/^https?:\/\//, '').replace(/\.git$/, '')

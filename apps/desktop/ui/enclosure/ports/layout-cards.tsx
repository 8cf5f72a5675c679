/*
 * Shows a card for each layout goal, with either the figures of its proposal and a button to use
 * it, or the error that came instead. Nothing is applied here: `onUse` hands the chosen proposal
 * up, and `onCancel` reports that the comparison is dismissed. When another set of choices
 * arrives, the list asks for the focus and scrolls into view.
 */
import { useEffect, useRef } from 'react'
import { Button } from '../../kit/button.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import type { EnclosureLayoutChoice, EnclosureLayoutProposal, LayoutGoal } from '../geometry/layout/layout-records.ts'
import { takeFocusBack } from './take-focus-back.ts'

/**
 * The `Record` type makes a goal without texts a type error. The name serves as the card's title
 * and accessible name, and in lower case on its button: "Assembly space" gives "Use assembly
 * space".
 */
const goals: Record<LayoutGoal, { name: string; line: string }> = {
  compact: { name: 'Compact', line: 'Prioritize a smaller footprint' },
  assembly: { name: 'Assembly space', line: 'Leave more space between boards' },
  ports: { name: 'Ports together', line: 'Prefer fewer case walls for ports' },
}

interface Props {
  choices: readonly EnclosureLayoutChoice[]
  busy: boolean
  onUse: (proposal: EnclosureLayoutProposal) => void
  onCancel: () => void
}

/** The layouts that were found, side by side. */
export function LayoutCards({ choices, busy, onUse, onCancel }: Props) {
  const listRef = useRef<HTMLDivElement>(null)
  // Runs on mount and whenever `choices` is another array, but not when only `busy` changes, so
  // the focus isn't moved while a layout is being applied.
  useEffect(() => {
    // The list has a `tabIndex` of -1, without which a `div` couldn't take the focus from a
    // script; it adds no stop for the Tab key.
    takeFocusBack(listRef.current)
    // "nearest" scrolls no further than needed, and not at all if the list is already in view.
    listRef.current?.scrollIntoView({ block: 'nearest' })
  }, [choices])
  // Cards are keyed by goal, so `choices` may hold a goal only once.
  return (
    <div ref={listRef} tabIndex={-1} aria-label="Layouts found" role="group" aria-live="polite" className="grid gap-3">
      {choices.map(({ goal, proposal, error }) => (
        <article key={goal} aria-label={goals[goal].name} className="zq-card grid gap-2 p-3">
          <p className="zq-lines">
            <b>{goals[goal].name}</b>
            <small>{goals[goal].line}</small>
          </p>
          {proposal ? (
            <Proposal proposal={proposal} busy={busy} onUse={onUse} />
          ) : (
            <p role="status" className="text-sm">
              {error}
            </p>
          )}
        </article>
      ))}
      <p className="zq-hint">
        Different priorities can produce the same layout. These are search results, not proof of a global optimum.
      </p>
      <Button variant="ghost" size="sm" className="-ms-2 justify-self-start" disabled={busy} onClick={onCancel}>
        Dismiss comparison
      </Button>
    </div>
  )
}

function Proposal({ proposal, busy, onUse }: Pick<Props, 'busy' | 'onUse'> & { proposal: EnclosureLayoutProposal }) {
  const { goal, design, cables, unresolved, notes } = proposal
  const { width, depth, height } = design.space
  // The names double as React keys and have to differ from one another.
  const figures: [string, string | number][] = [
    ['Layouts checked', proposal.search.attempts],
    ['Accessible ports', `${proposal.openingsAdded} / ${proposal.externalPorts}`],
    ['Port walls', proposal.wallCount],
    ['Board spacing', `${proposal.boardGap} mm`],
  ]
  // Left out when there are no cables, where it would read "0 / 0". Three cables of which two
  // reach give "2 / 3".
  if (cables.length > 0) {
    figures.push(['Cable length checks', `${cables.filter(({ reachable }) => reachable).length} / ${cables.length}`])
  }
  // Unresolved ports are counted in the warning and spelled out ahead of the notes in the
  // disclosure. The sentences themselves are the keys there.
  return (
    <>
      <p>
        <b className="font-semibold tabular-nums">{`${width} × ${depth} × ${height}`}</b>{' '}
        <span className="text-muted">mm inside</span>
      </p>
      <dl className="grid gap-1 text-sm">
        {figures.map(([name, value]) => (
          <div key={name} className="flex justify-between gap-2">
            <dt className="text-muted">{name}</dt>
            <dd className="tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      {unresolved.length > 0 && (
        <p className="text-sm text-warning">{unresolved.length} ports still need manual review.</p>
      )}
      <Disclosure variant="compact" label="Assumptions & checks" className="gap-2">
        {[...unresolved, ...notes].map((sentence) => (
          <p key={sentence} className="zq-hint wrap-anywhere">
            {sentence}
          </p>
        ))}
      </Disclosure>
      <Button size="sm" className="justify-self-start" disabled={busy} onClick={() => onUse(proposal)}>
        Use {goals[goal].name.toLowerCase()}
      </Button>
    </>
  )
}

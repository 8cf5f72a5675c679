/*
 * Draws the side panel for the part being connected. Until a partner is found it offers a choice
 * of target; after that it shows the pin connections and a footer with the actions. The components
 * hold no state of their own: they read everything from `connections` and hand each click back to
 * it, so a change comes round as new props. A saved link whose other end can't be found still gets
 * a section here, so that it can be removed.
 */
import type { BoardPart, ListedPartLink } from '@orvenix/model/board-workspace'
import { partPins, pinCheckLabel, type PinMapCheck, sameEndpoint } from '@orvenix/model/pin-map'
import { useMemo } from 'react'
import { Button, IconButton } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { LINK_STATE_LABEL, partLabel } from '../pairs/pair-parts.ts'
import { LinkState } from './link-state.tsx'
import { PinTable } from './pin-table.tsx'
import { TargetChoice } from './target-choice.tsx'
import type { Connections } from './use-connections.ts'

interface Props {
  connections: Connections
  /** The part that is being connected. */
  source: BoardPart
  /**
   * The path of the board the source is on. With the part's ref it makes up the endpoint by which
   * its links are found.
   */
  sourceBoard: string
}

/** Where a part connects, and by which pins. Mount it afresh for each part. */
export function ConnectPanel({ connections, source, sourceBoard }: Props) {
  const { links, shown, target, nameOf, busy } = connections
  const ownEnd = { boardPath: sourceBoard, ref: source.ref }
  // A link may name this part at either end, depending on where it was begun, so both ends are
  // compared. The board path counts as well as the ref, since two boards may each have a J1.
  const own = links.filter(({ a, b }) => sameEndpoint(a, ownEnd) || sameEndpoint(b, ownEnd))
  // This compares objects, not ids: `shown` has to be the very object that is in `links`, or the
  // link on show would be listed a second time under the other connections. With nothing shown,
  // all of the part's links stay in.
  const others = own.filter((link) => link !== shown)
  // A shown link without a target gets its warning and, below it, the choice of a new target.
  // `isFirst` goes by `own` and not by `others`, so a part whose only link is the one on show
  // doesn't count as unconnected.
  return (
    <>
      <header className="zq-head">
        <div className="zq-lines py-1.5">
          <h2 className="zq-ref text-md">{source.ref}</h2>
          <Tooltip text={sourceBoard}>
            <small className="truncate text-sm text-muted">
              {[partLabel(source), nameOf(sourceBoard)].filter(Boolean).join(' · ')}
            </small>
          </Tooltip>
        </div>
        <IconButton title="Close" size="sm" disabled={busy} onClick={connections.clear}>
          <Icon name="close" width={16} height={16} aria-hidden />
        </IconButton>
      </header>
      <div className="zq-body">
        {shown && !target && <MissingEnd link={shown} connections={connections} />}
        {others.length > 0 && <OtherLinks {...{ connections, ownEnd, links: others }} />}
        {target ? (
          <PinConnections {...{ connections, source, target }} />
        ) : (
          <TargetChoice {...{ connections, source }} isFirst={own.length === 0} />
        )}
      </div>
      {target && <Footer {...{ connections, source, target }} />}
    </>
  )
}

/**
 * Stands in for the pin section when the link is saved but its partner can't be found. An empty
 * list of reasons joins to an empty string, which is falsy, so the general sentence takes its
 * place.
 */
function MissingEnd({ link, connections }: { link: ListedPartLink; connections: Connections }) {
  return (
    <section aria-label="Missing connection endpoint" className="border-t border-line py-3">
      <p className="text-danger">{link.reasons.join('; ') || 'The other part is unavailable.'}</p>
      <Button size="sm" className="mt-2" disabled={connections.busy} onClick={connections.remove}>
        Remove link
      </Button>
    </section>
  )
}

interface OtherLinksProps {
  connections: Connections
  links: readonly ListedPartLink[]
  ownEnd: ListedPartLink['a']
}

/**
 * Lists the part's links apart from the one on show. Clicking a row goes through `openLink`, which
 * puts that link on show and so takes it out of this list.
 */
function OtherLinks({ connections, links, ownEnd }: OtherLinksProps) {
  return (
    <details className="border-t border-line py-1.5">
      <DisclosureSummary variant="compact" icon="route" label={`Other connections (${links.length})`} />
      <div className="-mx-2.5">
        {links.map((link) => {
          // Expects links that touch `ownEnd`, as the panel's filter ensures. If the part is `a`,
          // the peer is `b`; otherwise the part must be `b` and the peer is `a`.
          const peer = sameEndpoint(link.a, ownEnd) ? link.b : link.a
          return (
            <button
              key={link.id}
              type="button"
              className="zq-row"
              disabled={connections.busy}
              onClick={() => connections.openLink(link)}
            >
              <span className="zq-lines">
                <b className="zq-ref">{peer.ref}</b>
                <small>{connections.nameOf(peer.boardPath)}</small>
              </span>
              <LinkState state={link.state}>{LINK_STATE_LABEL[link.state]}</LinkState>
            </button>
          )
        })}
      </div>
    </details>
  )
}

interface PinsProps {
  connections: Connections
  source: BoardPart
  target: BoardPart
}

/**
 * Chooses one of three bodies, in this order: a fixed list if the pins can't be edited, a hint if
 * a part has no pads, else the table for editing. The first test has to come first, as the table
 * gives each source pin a single target.
 */
function PinConnections({ connections, source, target }: PinsProps) {
  const { shown, isEditable, isEdited, check, pinMap, choice, busy, nameOf, targetSide } = connections
  // The board on a side may be null, while the name lookup below is given a string in either case.
  const targetBoard = choice.boards[targetSide] ?? ''
  // Pins that are mapped though nothing is saved and nothing was edited can only have been filled
  // in for the user, who is then asked to check them. The first edit sets `isEdited`, and the
  // general help takes the place of that request.
  const isSuggested = !shown && !isEdited && mappedCount(connections) > 0
  // Looks at the source first, so if neither part has pads the hint names the source alone.
  const withoutPins = [source, target].find((part) => part.pads.length === 0)
  return (
    <section aria-label="Pin connections" className="border-t border-line pt-3">
      <div className="flex items-center gap-2">
        <h3 className="zq-ref flex-1 text-md">{`${source.ref} → ${target.ref}`}</h3>
        <Button
          variant="ghost"
          size="sm"
          className="-mr-2.5"
          disabled={busy}
          onClick={() => connections.chooseTarget(null)}
        >
          {shown ? 'Connect to another part' : 'Change'}
        </Button>
      </div>
      <p className="zq-hint truncate">{[partLabel(target), nameOf(targetBoard)].filter(Boolean).join(' · ')}</p>
      {shown && (
        <p className="mt-1 text-pretty">
          <LinkState state={shown.state}>
            {LINK_STATE_LABEL[shown.state] + (shown.reasons.length > 0 ? `: ${shown.reasons.join('; ')}` : '')}
          </LinkState>
        </p>
      )}
      {!isEditable ? (
        <FixedPins check={check} />
      ) : withoutPins ? (
        <p className="zq-hint mt-3">{`${withoutPins.ref} has no numbered pins, so this links the parts only.`}</p>
      ) : (
        <>
          {isSuggested ? (
            <p className="zq-hint mt-2">Filled in from matching net names. Check each pin before saving.</p>
          ) : (
            <details className="mt-1">
              <DisclosureSummary variant="compact" icon="info" label="Pin mapping help" />
              <p className="zq-hint pb-1">
                Map each pin below, or click a source pad followed by its destination pad on the other board.
              </p>
            </details>
          )}
          <PinTable
            {...{ source, target, pinMap, check, busy }}
            activePin={choice.activePin}
            onActivePin={connections.setActivePin}
            onPin={connections.editPin}
          />
        </>
      )}
    </section>
  )
}

/**
 * Lists the pairs without controls. One pin may stand in several rows, such as 1 → 2 and 1 → 3, so
 * the key is made of both pins; pin `a` alone would give duplicate keys.
 */
function FixedPins({ check }: { check: PinMapCheck }) {
  return (
    <>
      <p role="status" className="zq-hint mt-2">
        This pin connects to more than one pin. All saved pairs are shown below. Select the other end to edit when each
        pin has a single target.
      </p>
      <ul className="zq-ref mt-2 flex flex-col gap-1">
        {check.rows.map(({ a, b }) => (
          <li key={`${a} ${b}`}>{`Pin ${a} → pin ${b}`}</li>
        ))}
      </ul>
    </>
  )
}

/**
 * Counts source pins, not pairs. An editable map of { 1: '4', 2: '' } gives 1, because an empty
 * value means not connected. A fixed list with the rows 1 → 2, 1 → 3 and 2 → 4 gives 2, because
 * the set takes pin 1 once.
 */
const mappedCount = ({ isEditable, pinMap, check }: Connections) =>
  isEditable ? Object.values(pinMap).filter(Boolean).length : new Set(check.rows.map(({ a }) => a)).size

/**
 * With `none` the tone is undefined, and React then leaves the `data-tone` attribute out.
 */
const CHECK_TONES = { none: undefined, agree: 'success', review: 'warning', conflict: 'conflict' } as const

/**
 * Saving is offered for a new link or an edited one, and removal for a saved one, so a saved link
 * with edits shows both rows of buttons. Saving is disabled while the pins can't be edited.
 */
function Footer({ connections, source, target }: PinsProps) {
  const { shown, check, isEditable, isEdited, busy } = connections
  // Worked out again only when `source` is another object. Its length is the total in the last
  // line, so "2 of 3" counts against the source's pins, not the target's.
  const pins = useMemo(() => partPins(source), [source])
  // The net-name check needs pads on both parts. A link between parts of which one has none can
  // still be saved, but gets no status line.
  const hasPins = source.pads.length > 0 && target.pads.length > 0
  return (
    <footer className="flex flex-col gap-2.5">
      {hasPins && (
        <p
          role="status"
          className={cn(
            'zq-status',
            // Nothing else here can destroy a board.
            check.status === 'conflict' && 'rounded-md bg-(--tone) px-2.5 py-1.5 text-white [&>svg]:text-white',
          )}
          data-tone={CHECK_TONES[check.status]}
          data-check={check.status}
        >
          {check.status !== 'none' && (
            <Icon name={check.status === 'agree' ? 'check' : 'warning'} width={14} height={14} aria-hidden />
          )}
          {pinCheckLabel(check)}
        </p>
      )}
      {(!shown || isEdited) && (
        <div className="flex gap-2">
          <Button
            variant="primary"
            size="sm"
            className="flex-1"
            disabled={busy || !isEditable}
            onClick={connections.save}
          >
            {shown ? 'Save pins' : 'Save connection'}
          </Button>
          {isEdited && (
            <Button size="sm" disabled={busy} onClick={connections.discardEdits}>
              Discard changes
            </Button>
          )}
        </div>
      )}
      {shown && (
        <div className="flex gap-2">
          {shown.state === 'needs-review' && (
            <Button size="sm" className="flex-1" disabled={busy} onClick={connections.review}>
              Mark reviewed
            </Button>
          )}
          <Button variant="ghost" size="sm" className="flex-1" disabled={busy} onClick={connections.remove}>
            Remove link
          </Button>
        </div>
      )}
      <p className="zq-hint">
        {`${mappedCount(connections)} of ${pins.length} pins mapped. Net-name checks do not verify the circuit.`}
      </p>
    </footer>
  )
}

/*
 * Shows the saved and declared part links of a project in a side panel, followed by the problems
 * reported with them and, when asked for, suggestions for the two chosen boards. Opening a row of
 * either list ends in connections.showLink, so the panel keeps no choice of its own and takes the
 * highlighted row from connections.shown. A listed link is told from a declared one by its `state`
 * field, which decides both the key of a row and its last line.
 */
import { counted } from '@orvenix/common/counted'
import type { DeclaredPartLink, ListedPartLink, PartLinkSuggestion } from '@orvenix/model/board-workspace'
import type { PartEndpoint } from '@orvenix/model/part-links'
import { pinCheckLabel } from '@orvenix/model/pin-map'
import { usePartLinkSuggestions } from '../../../data/accessors/board-workspace.ts'
import { List } from '../../kit/lists/list.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { LINK_STATE_LABEL } from '../pairs/pair-parts.ts'
import { LinkState } from './link-state.tsx'
import type { Connections } from './use-connections.ts'

type Entry = ListedPartLink | DeclaredPartLink

interface Props {
  projectId: string
  connections: Connections
  /** Whether parts are looked for that may connect as well. */
  suggesting: boolean
}

/** All connections of the project. */
export function LinkList({ projectId, connections, suggesting }: Props) {
  const { links, declared, linkList, shown, nameOf } = connections
  // Saved links come first, then the declared ones. Both kinds share one list, so their keys must
  // not collide.
  const entries: Entry[] = [...links, ...declared]
  // The list hands over a key, which is looked up again among the entries. An undefined key, as
  // from an emptied choice, matches no entry and changes nothing.
  const show = (key: string | undefined) => {
    const link = entries.find((entry) => keyOf(entry) === key)
    if (link) connections.showLink(link)
  }
  return (
    <aside
      className="zq-panel zq-float w-64 flex-none @max-6xl:absolute @max-6xl:inset-y-0 @max-6xl:start-(--zq-canvas-gutter) @max-6xl:z-10 @max-6xl:mb-6"
      aria-label="Connections of this project"
    >
      <div className="zq-body px-1.5 py-2">
        <List
          label="Part links"
          className="[--zq-row:64px]"
          items={entries}
          keyOf={keyOf}
          textOf={endsOf}
          chosen={shown ? [keyOf(shown)] : undefined}
          onChoose={([key]) => show(key)}
          empty={<p className="px-2.5 py-2 text-sm text-muted">No links yet.</p>}
        >
          {(link) => (
            <span className="zq-lines">
              <b className="zq-ref font-medium">{endsOf(link)}</b>
              <small>{`${nameOf(link.a.boardPath)} ↔ ${nameOf(link.b.boardPath)}`}</small>
              {'state' in link ? (
                <LinkState state={link.state}>{stateText(link)}</LinkState>
              ) : (
                <small>{link.source === 'mechanical' ? 'From enclosure' : 'From assembly'}</small>
              )}
            </span>
          )}
        </List>
        {linkList.data?.problems?.map((problem) => (
          <p key={problem} role="status" className="px-2.5 py-2 text-sm text-pretty text-warning">
            {problem}
          </p>
        ))}
        {suggesting && <Suggestions {...{ projectId, connections }} />}
      </div>
    </aside>
  )
}

const endsOf = ({ a, b }: { a: PartEndpoint; b: PartEndpoint }) => `${a.ref} ↔ ${b.ref}`

/**
 * A declared link carries its source in the key, so an id that a saved link has too stays
 * distinct: "x1" against "mechanical x1".
 */
const keyOf = (link: Entry) => ('state' in link ? link.id : `${link.source} ${link.id}`)

function stateText({ state, pins = [], check }: ListedPartLink): string {
  // Count and conflict are `false` where they don't apply, and filter(Boolean) drops them below. A
  // link without pins and without a conflict reads as the bare label of its state.
  const count = pins.length > 0 && ` · ${counted(pins.length, 'pin')}`
  const conflict = check.status === 'conflict' && ` · ${pinCheckLabel(check)}`
  return [LINK_STATE_LABEL[state], count, conflict].filter(Boolean).join('')
}

/** More names are only counted. */
const NAMED_NETS = 3

/**
 * Mounted only while suggestions are wanted, so they are not asked for before that.
 */
function Suggestions({ projectId, connections }: Omit<Props, 'suggesting'>) {
  const { left, right } = connections.choice.boards
  // The error is tested before the data, so a failed read shows its message even if earlier rows
  // are still held.
  const { data, isError } = usePartLinkSuggestions(projectId, left, right, true)
  return (
    <section aria-label="Suggested links" className="mt-2 border-t border-line pt-2">
      <h3 className="zq-label px-2.5 pb-1">Suggestions</h3>
      {isError ? (
        <p role="alert" className="px-2.5 py-2 text-sm text-danger">
          Could not read suggestions.
        </p>
      ) : data ? (
        <List
          label="Suggested links"
          className="[--zq-row:48px]"
          items={data}
          keyOf={endsOf}
          textOf={endsOf}
          onOpen={connections.showLink}
          empty={<p className="px-2.5 py-2 text-sm text-muted">No parts on these boards share a named net.</p>}
        >
          {(link) => (
            <span className="zq-lines">
              <b className="zq-ref font-medium">{endsOf(link)}</b>
              <Tooltip text={netsOf(link).join(', ')}>
                <small className="zq-ref">{shortNets(link)}</small>
              </Tooltip>
            </span>
          )}
        </List>
      ) : (
        <Spinner className="zq-late m-2.5" />
      )}
    </section>
  )
}

/**
 * The tooltip lists these names in full, while the row itself shows the shortened form.
 */
const netsOf = ({ sharedNets }: PartLinkSuggestion) => sharedNets.map(({ net }) => net)

function shortNets(link: PartLinkSuggestion): string {
  const nets = netsOf(link)
  // With five shared nets this is 2, giving three names and " +2". With three or fewer it is zero
  // or negative, and nothing is appended.
  const more = nets.length - NAMED_NETS
  return nets.slice(0, NAMED_NETS).join(', ') + (more > 0 ? ` +${more}` : '')
}

/*
 * Lays out the connections page: a bar, a heading with a colour guide, an optional list of links,
 * two boards side by side and a side panel. One call of `useConnections` holds the choice, the
 * loaded boards and the actions, and the components below are given its result. Clicks on a board,
 * in the list or in the panel change that shared choice, from which the markers, lines and panel
 * are worked out anew. Only the switches for the list, the suggestions and the lines are kept
 * here.
 */
import type { BoardView, ListedPartLink } from '@orvenix/model/board-workspace'
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { isUnreadable, knownReason } from '../../../data/connection/http-error.ts'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { Legend, type LegendItem } from '../../kit/legend.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { Status } from '../../kit/feedback/status.tsx'
import { PageHead } from '../../kit/page-head.tsx'
import { ReadError } from '../../widgets/read-error.tsx'
import { timelineEntryLabel } from '../history/timeline.ts'
import { BoardPairView } from '../pairs/board-pair-view.tsx'
import type { PairSide } from '../pairs/shown-drawing.ts'
import { partCenter } from '../pairs/pair-parts.ts'
import { pairLinkLines, type PairLine, pairPinLines } from '../pairs/part-lines.ts'
import { ConnectPanel } from './connect-panel.tsx'
import { type SideName, otherSide } from './connection-choice.ts'
import { ConnectionsBar } from './connections-bar.tsx'
import { LinkList } from './link-list.tsx'
import { hintFor, markersFor, pinsFor } from './part-marks.ts'
import { SidePicker } from './side-picker.tsx'
import { UnreadLinks } from './unread-links.tsx'
import { type Connections, useConnections } from './use-connections.ts'

/** Which part of one board connects to which part of another, and by which pins. */
export function ConnectionsWorkspace({ projectId }: { projectId: string }) {
  const connections = useConnections(projectId)
  const { boardList, linkList, boards, links, declared, views } = connections
  const [isListOpen, setIsListOpen] = useState(false)
  const [isSuggesting, setIsSuggesting] = useState(false)
  const [showsLines, setShowsLines] = useState(true)

  // The order of these early returns matters. Without the list of boards nothing else can be
  // judged, so its failure comes first, and the empty state comes last, when both lists have been
  // dealt with.
  if (isUnreadable(boardList)) {
    return <ReadError title="Could not list this project's boards" query={boardList} />
  }
  // A list of links that has failed doesn't hold the page at the spinner, but goes on to the
  // checks below.
  if (boardList.isPending || (linkList.isPending && !linkList.isError)) {
    return (
      <div className="zq-late grid h-full place-items-center">
        <Spinner />
      </div>
    )
  }
  if (isUnreadable(linkList)) {
    return <UnreadLinks projectId={projectId} error={linkList.error} onRetry={() => void linkList.refetch()} />
  }
  // A project with one board but a saved link still gets the workspace, because that link can only
  // be seen and removed there. One board and no links gives the empty state.
  if (boards.length < 2 && links.length + declared.length === 0) {
    return (
      <EmptyState title="Connections need at least two boards" icon="route">
        {boards.length === 1
          ? 'This project has one board. Add another KiCad board to link parts across them.'
          : 'Add KiCad boards to this project to link parts across them.'}
      </EmptyState>
    )
  }
  return (
    <div className="@container flex h-full flex-col max-[780px]:min-h-230" data-testid="connections-workspace">
      <ConnectionsBar
        connections={connections}
        isListOpen={isListOpen}
        onToggleList={() => setIsListOpen(!isListOpen)}
        isSuggesting={isSuggesting}
        onToggleSuggestions={() => {
          setIsSuggesting(!isSuggesting)
          // `isSuggesting` still has its value from before the click here, so this runs when the
          // suggestions are being turned on. Turning them off leaves the list as it was.
          if (!isSuggesting) setIsListOpen(true)
        }}
        showsLines={showsLines}
        onToggleLines={() => setShowsLines(!showsLines)}
      />
      <PageHead
        title="Connections"
        text="Choose two boards. Select a part, choose its partner, then save the pin connections."
        className="px-(--zq-canvas-gutter) pt-2 pb-3"
      >
        {connections.error && (
          <div role="alert" className="min-w-0">
            <Status state="failed">{connections.error}</Status>
          </div>
        )}
        <ColourGuide baseline={views.left.data?.baseline ?? views.right.data?.baseline} />
      </PageHead>
      <div className="relative flex min-h-0 flex-1 gap-3 px-(--zq-canvas-gutter) pb-6 max-[780px]:flex-col max-[780px]:pb-(--zq-foot-room)">
        {isListOpen && <LinkList {...{ projectId, connections }} suggesting={isSuggesting} />}
        <Boards connections={connections} showsLines={showsLines} />
        <SidePanel connections={connections} />
      </div>
    </div>
  )
}

/**
 * A click on a drawing goes to `pick`, and clearing goes to the same `stepBack` as Escape in the
 * side panel, so both undo one step at a time.
 */
function Boards({ connections, showsLines }: { connections: Connections; showsLines: boolean }) {
  return (
    <BoardPairView
      left={panelFor(connections, 'left')}
      right={panelFor(connections, 'right')}
      leftLabel="Left board"
      rightLabel="Right board"
      lines={showsLines ? linesFor(connections) : []}
      onPick={connections.pick}
      onClear={connections.stepBack}
    />
  )
}

/**
 * Gathers what one side of the pair shows. Which side is the source is part of the choice, so left
 * and right are first turned into source and target; pins, hints and candidates depend on that and
 * not on the position.
 */
function panelFor(connections: Connections, side: SideName): PairSide {
  const { choice, views, links, nameOf, candidates, sourceSide } = connections
  const view = views[side]
  const parts = view.data?.parts ?? []
  const [board, ref] = [choice.boards[side], choice.refs[side]]
  const end = side === sourceSide ? 'source' : 'target'
  // A part counts as gone only once the board has been read. While `view.data` is undefined the
  // list of parts is empty too, and without that test each chosen part would be reported as
  // missing during loading.
  const isGone = ref !== null && view.data !== undefined && !parts.some((part) => part.ref === ref)
  // A side without a board isn't loading, even if its query is pending. A missing part takes
  // precedence over a read error in the notice, and likely matches are marked on the target's side
  // alone.
  return {
    header: <SidePicker connections={connections} side={side} />,
    svg: view.data?.drawing,
    viewKey: `${side}:${board ?? ''}`,
    parts,
    selectedRef: ref,
    loading: view.isPending && board !== null,
    notice: isGone ? `${ref} is not on this board` : view.error ? 'Could not read this board.' : null,
    problem: knownReason(view.error),
    markers: markersFor({
      parts,
      links,
      nameOf,
      board: board ?? '',
      otherBoard: choice.boards[otherSide(side)],
      candidates: end === 'target' ? candidates : new Map(),
    }),
    pins: pinsFor({ ...connections, activePin: choice.activePin }, end),
    hint: hintFor({ ...connections, activePin: choice.activePin }, end),
  }
}

/**
 * Draws links between the two boards as lines from part to part, and the chosen pair pin by pin
 * where it has joined pins.
 */
function linesFor({ choice, links, views, shown, check, sourceSide, source, target }: Connections): PairLine[] {
  const { left, right } = choice.boards
  // The flag says whether the source is on the left, so that the pin lines run from the proper
  // side.
  const pins = source && target ? pairPinLines(check, sourceSide === 'left', source, target) : []
  // The pin lines take the place of the shown link's own line, which would otherwise be drawn
  // along with them. Without joined pins the link keeps its single line.
  const drawn = pins.length > 0 ? links.filter((link) => link !== shown) : links
  // A board that hasn't been read yet counts as having no parts.
  const [leftParts, rightParts] = [views.left.data?.parts ?? [], views.right.data?.parts ?? []]
  const lines = [...pairLinkLines(drawn, left ?? '', right ?? '', leftParts, rightParts, shown?.id ?? null), ...pins]
  // The draft line is for two chosen parts with neither a saved link nor joined pins, which would
  // otherwise show no line between them.
  if (!source || !target || shown || pins.length > 0) return lines
  // Lines are given by left and right, not by source and target. With the source on the right, the
  // target's centre becomes the left end.
  const [from, to] = sourceSide === 'left' ? [source, target] : [target, source]
  return [...lines, { id: 'draft', tone: 'draft', left: partCenter(from), right: partCenter(to) }]
}

/**
 * Shows the connect panel while the source part is on its board, and otherwise a short prompt.
 * Both go through `frame`, so they share the ref, the label and the handling of keys.
 */
function SidePanel({ connections }: { connections: Connections }) {
  const { source, target, sourceEnd, shown, busy } = connections
  const boxRef = useRef<HTMLElement>(null)
  // What had the focus may have gone with what it did: a row of the list, or the button that saves. While something is being
  // saved, nothing here can take it.
  useEffect(
    () => focusIfLost(() => boxRef.current?.querySelector<HTMLElement>('.zq-body :is(.zq-pin-row button, input)')),
    [source?.ref, target?.ref, shown?.id, shown?.state, busy],
  )
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    const isTyped = event.target instanceof HTMLInputElement && event.target.value !== ''
    // In a field with text `stepBack` isn't even called, so one press never both empties the field
    // and drops a choice. If there was nothing to take back, the event travels on to the handlers
    // further out.
    if (isTyped || connections.stepBack()) event.stopPropagation() // a search field empties itself
  }
  // The key is made of board and ref, such as `main.kicad_pcb J1`. Another part thus mounts a
  // fresh panel, as `ConnectPanel` asks for, and no state below it is carried over.
  const frame = (label: string, content: ReactNode, key?: string) => (
    <aside
      key={key}
      ref={boxRef}
      className="zq-panel zq-float flex-none min-[781px]:@max-5xl:w-72 max-[780px]:h-80 max-[780px]:w-full"
      aria-label={label}
      data-side-panel
      onKeyDown={onKeyDown}
    >
      {content}
    </aside>
  )
  if (source && sourceEnd) {
    const { boardPath, ref } = sourceEnd
    return frame(
      `Connect ${ref}`,
      <ConnectPanel {...{ connections, source }} sourceBoard={boardPath} />,
      `${boardPath} ${ref}`,
    )
  }
  // Reached with no part chosen, or with a chosen one that its board doesn't have; `sourceEnd`
  // tells the two apart. A saved link can still be on show in that case and needs its own button
  // for removal here.
  return frame(
    'Connect a part',
    <div className="zq-body pt-3.5">
      {shown && <UnreachableLink {...{ shown, busy }} onRemove={connections.remove} />}
      <p className="text-muted">
        {sourceEnd
          ? `${sourceEnd.ref} is not on this board.`
          : 'Click a part on either board, then say where it connects.'}
      </p>
    </div>,
  )
}

interface UnreachableProps {
  shown: ListedPartLink
  busy: boolean
  onRemove: () => void
}

/** A saved connection of which not even the first part is there. */
function UnreachableLink({ shown, busy, onRemove }: UnreachableProps) {
  return (
    <section className="mb-3 border-b border-line pb-3">
      <h2 className="zq-ref text-md">{`${shown.a.ref} ↔ ${shown.b.ref}`}</h2>
      <p className="mt-1 text-danger">{shown.reasons.join('; ') || 'A linked board or part is unavailable.'}</p>
      <Button size="sm" className="mt-2" disabled={busy} onClick={onRemove}>
        Remove link
      </Button>
    </section>
  )
}

/** What the colours mean. Where the drawings mark changes, it names the revision beside which they do. */
function ColourGuide({ baseline }: Pick<BoardView, 'baseline'>) {
  // A ref that starts with `export:` is labelled as an export, any other as a git revision.
  // Without a baseline the kind falls to `git`, but is never used, as `revision` is then
  // undefined.
  const kind = baseline?.ref.startsWith('export:') ? 'export' : 'git'
  const revision = baseline && timelineEntryLabel({ kind, title: baseline.label })
  // With a revision the guide has eight entries. Without one there is nothing to compare with, so
  // "New" and "Changed" are left out, "Existing" is called "Part", and six remain.
  const items: LegendItem[] = [
    ...(revision
      ? [
          { tone: 'new', label: 'New', hint: `Not on ${revision}` },
          { tone: 'changed', label: 'Changed', hint: `Different from ${revision}` },
        ]
      : []),
    { tone: 'existing', label: revision ? 'Existing' : 'Part' },
    { tone: 'connector', label: 'Connector', line: 'dashed' },
    { tone: 'candidate', label: 'Likely match' },
    { tone: 'linked', label: 'Connected' },
    { tone: 'review', label: 'Needs review' },
    { tone: 'missing', label: 'Part missing' },
  ]
  return (
    <details className="relative -mb-1 flex-none">
      <DisclosureSummary variant="compact" icon="info" label="Colour guide" />
      <div className="zq-float absolute end-0 top-full z-10 w-max p-3">
        <Legend items={items} />
      </div>
    </details>
  )
}

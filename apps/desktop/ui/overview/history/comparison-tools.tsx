/*
 * Shows the row of tools for a comparison: step buttons, one filter button for each kind of change
 * found, a note on copper, warnings about linked parts, the legend and the switch for the change
 * list. Filter, step and list state belong to the parent, and clicks only report the wanted value.
 * A warning instead writes to the UI store and leads to the connections area. Until there is a
 * comparison, the filters, note, warnings and list switch are left out.
 */
import type {
  LinkImpact,
  PartChange,
  ProjectBoard,
  RevisionComparison,
  TimelineEntry,
} from '@orvenix/model/board-workspace'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Legend, type LegendItem } from '../../kit/legend.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { boardNameOf } from '../pairs/part-lines.ts'
import { CHANGE_FILTERS } from './history-labels.ts'
import { timelineStep } from './timeline.ts'

/**
 * An index of null means that the pair isn't a step of the timeline, and then there are no step
 * buttons. The comparison is undefined until one has been read.
 */
interface Props {
  projectId: string
  boards: readonly ProjectBoard[]
  entries: readonly TimelineEntry[]
  index: number | null
  onStep: (index: number | null) => void
  comparison: RevisionComparison | undefined
  filter: PartChange['kind'] | null
  setFilter: (kind: PartChange['kind'] | null) => void
  listsChanges: boolean
  setListsChanges: (isOpen: boolean) => void
}

/**
 * The first three tones are those that changeTone gives. Moved, changed and renamed parts share
 * "changed", so they have one entry between them.
 */
const COLOURS: LegendItem[] = [
  { tone: 'new', label: 'Added' },
  { tone: 'removed', label: 'Removed' },
  { tone: 'changed', label: 'Moved or changed' },
  { tone: 'existing', label: 'Unchanged' },
  { tone: 'connector', label: 'Connector', line: 'dashed' },
]
/**
 * Further impacts are left out without a count, which keeps the row short.
 */
const SHOWN_IMPACTS = 3

/** Steps through the timeline, and says and filters what has changed. */
export function ComparisonTools(props: Props) {
  const { projectId, boards, entries, index, onStep, comparison, filter, setFilter, listsChanges, setListsChanges } =
    props
  // Keeps the order of CHANGE_FILTERS and leaves out kinds with a count of 0. It is empty without
  // a comparison, and it also decides whether the change list can be opened and how the copper
  // note is worded.
  const found = CHANGE_FILTERS.filter(({ kind }) => comparison && comparison.summary[kind] > 0)
  return (
    <div className="flex flex-none flex-wrap items-center gap-2">
      <div className="flex flex-wrap items-center gap-2" role="group" aria-label="Filter changes">
        {index !== null && <Steps entries={entries} index={index} onStep={onStep} />}
        {comparison && found.length > 0 && (
          <div className="zq-float zq-toolbar">
            {found.map(({ kind, mark, label }) => (
              <Button
                key={kind}
                variant="ghost"
                size="sm"
                aria-pressed={filter === kind}
                onClick={() => setFilter(filter === kind ? null : kind)}
              >
                {`${mark}${comparison.summary[kind]} ${label}`}
              </Button>
            ))}
          </div>
        )}
        {comparison && <span className="px-1 text-sm text-muted">{copperNote(comparison, found.length > 0)}</span>}
        {comparison?.impacts?.slice(0, SHOWN_IMPACTS).map((impact) => (
          <Button
            key={`${impact.linkId} ${impact.changedRef}`}
            variant="ghost"
            size="sm"
            onClick={() => showConnection(projectId, impact)}
          >
            <Icon name="warning" width={14} height={14} aria-hidden />
            {`${impact.changedRef} affects ${impact.peer.ref} on ${boardNameOf(impact.peer.boardPath, boards)}`}
          </Button>
        ))}
      </div>
      <span className="flex-1" />
      <div className="@max-5xl:hidden">
        <Legend items={COLOURS} />
      </div>
      {found.length > 0 && (
        <Button variant="ghost" size="sm" aria-pressed={listsChanges} onClick={() => setListsChanges(!listsChanges)}>
          Change list
        </Button>
      )}
    </div>
  )
}

/**
 * Three entries make two steps, as a step compares two revisions: the newest reads "Step 2 of 2".
 */
function Steps({ entries, index, onStep }: Pick<Props, 'entries' | 'onStep'> & { index: number }) {
  // Null at either end of the timeline disables that button. The target is worked out here, so a
  // click hands over a finished index and not a direction.
  const [older, newer] = [timelineStep(entries, index, -1), timelineStep(entries, index, 1)]
  return (
    <div className="zq-float zq-toolbar" role="group" aria-label="Move through revisions">
      <Tooltip text="Older revision (Left arrow)">
        <Button
          variant="ghost"
          size="sm"
          aria-label="Step to older revision"
          disabled={older === null}
          onClick={() => onStep(older)}
        >
          <Icon name="chevronLeft" width={16} height={16} aria-hidden />
        </Button>
      </Tooltip>
      <output className="px-1 text-sm tabular-nums" aria-live="polite">
        Step {index} of {entries.length - 1}
      </output>
      <Tooltip text="Newer revision (Right arrow)">
        <Button
          variant="ghost"
          size="sm"
          aria-label="Step to newer revision"
          disabled={newer === null}
          onClick={() => onStep(newer)}
        >
          <Icon name="chevronRight" width={16} height={16} aria-hidden />
        </Button>
      </Tooltip>
    </div>
  )
}

/**
 * Says what the filter buttons can't. With 3 tracks added, 1 removed and no part changes it gives
 * "No part changes · copper changed (+3 −1 tracks)"; with part changes, just "+3 −1 tracks".
 */
function copperNote({ copper: { tracksAdded, tracksRemoved } }: RevisionComparison, hasPartChanges: boolean): string {
  // False when both counts are 0, which the lines below turn into an empty note or a plain "No
  // part changes".
  const tracks = tracksAdded + tracksRemoved > 0 && `+${tracksAdded} −${tracksRemoved} tracks`
  if (hasPartChanges) return tracks || ''
  return tracks ? `No part changes · copper changed (${tracks})` : 'No part changes'
}

/**
 * Runs on a click and not while rendering, so it reads the store with getState and subscribes to
 * nothing. The focus carries the project along with the link.
 */
function showConnection(projectId: string, { linkId }: LinkImpact): void {
  const { setPartLinkFocus, setWorkspaceArea } = useUiStore.getState()
  setPartLinkFocus({ projectId, linkId })
  setWorkspaceArea('connections')
}

/*
 * Explains in a foldable panel what the parts list was made from: one entry for each board source,
 * then one for the extra hardware. Coverage comes from the snapshot as it was read, while the
 * counts use the lines passed in, which include later hardware edits. The summary of both feeds
 * the badge, the warnings and the totals. Where a source has a place in the schematic, its entry
 * gets a handler that leads there.
 */
import { counted } from '@orvenix/common/counted'
import type { BomLine, ProjectBomSnapshot } from '@orvenix/model/bill-of-materials'
import { certain } from '../../../data/accessors/certain.ts'
import { useBoardSources } from '../../../data/accessors/projects.ts'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Icon } from '../../kit/icon.tsx'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { OriginEntry } from './origin-entry.tsx'
import { bomOrigins, hardwareText, type HardwareStatus, needsReview, originsBadge, schematicPlace } from './origins.ts'

interface Props {
  snapshot: ProjectBomSnapshot
  /** With the hardware as it has been edited since. */
  lines: readonly BomLine[]
  open: boolean
  /**
   * Called only when the element and the prop differ. The browser also fires the toggle event
   * after the prop itself has opened or closed the panel, and that must not be reported as a
   * user's choice.
   */
  onOpenChange: (open: boolean) => void
  hardwareState: HardwareStatus
  /** Whether the list on show is an earlier one. */
  refreshFailed: boolean
}

/** Which boards and hardware the parts list was made from. */
export function BomOrigins({ snapshot, lines, open, onOpenChange, hardwareState, refreshFailed }: Props) {
  const { projectId, coverage } = snapshot
  // Takes the edited lines, not those of the snapshot, so the hardware count keeps up with edits.
  const summary = bomOrigins({ coverage, lines })
  const { attention, mountedParts, hardwareParts } = summary
  const boards = certain(useBoardSources(projectId))
  const chosen = useUiStore((ui) => ui.assemblyBoardByProject[projectId])
  // Sources that need review come first, and both groups keep their order: with only B in need of
  // review, A, B, C becomes B, A, C.
  const sources = [...coverage.filter(needsReview), ...coverage.filter((source) => !needsReview(source))]

  return (
    <details
      open={open}
      className="max-w-full min-w-0 flex-none open:basis-full"
      onToggle={({ currentTarget }) => currentTarget.open !== open && onOpenChange(currentTarget.open)}
    >
      <DisclosureSummary
        variant="compact"
        icon="pcb"
        label="Included boards and hardware"
        badge={originsBadge(summary, hardwareState, refreshFailed)}
        warning={attention > 0 || hardwareState === 'error' || refreshFailed}
      />
      <div className="zq-card mt-2 text-base">
        <div className="flex flex-col gap-1 border-b border-line px-3 py-2">
          <p>Where this parts list comes from — design files and extra hardware, not suppliers.</p>
          <p className="text-muted">
            {counted(lines.length, 'BOM line groups', 'BOM lines group')} {mountedParts + hardwareParts} listed parts
            per complete build. Build quantity multiplies these quantities.
          </p>
          {refreshFailed && (
            <Warning>
              Showing the last successful read. Use Refresh parts to try again; current files may have changed.
            </Warning>
          )}
          {attention > 0 && (
            <Warning>Listed quantities may be incomplete. Review the sources below, then refresh parts.</Warning>
          )}
        </div>
        <ul>
          {sources.map((source) => {
            // Without a place the entry gets no handler at all.
            const place = schematicPlace(boards, snapshot, source, chosen)
            const openSchematic = () => {
              // Asked again on the click, since another project may have become active after this
              // was drawn.
              if (!place || !isActiveProject(projectId)) return
              // Read at the moment of the click; the actions need no subscription.
              const { setAssemblyBoard, setBoardTab } = useUiStore.getState()
              // The root schematic belongs to no board that could be chosen, so only the tab
              // changes. Otherwise the board is set before its tab is shown.
              if (place !== 'root') setAssemblyBoard(place)
              setBoardTab('schematic')
            }
            return (
              <OriginEntry
                key={source.sourceId}
                snapshot={snapshot}
                source={source}
                onSchematic={place ? openSchematic : undefined}
              />
            )
          })}
          <li className="zq-lines border-b border-line px-3 py-2">
            <b>Extra hardware</b>
            <small>{hardwareText(hardwareState, hardwareParts)}</small>
          </li>
        </ul>
        <p className="px-3 py-2 text-sm text-muted">
          Reading a source does not check PCB/schematic agreement, electrical correctness or supplier stock.
        </p>
      </div>
    </details>
  )
}

/**
 * The status role lets screen readers announce a warning that appears later, without interrupting.
 */
const Warning = ({ children }: { children: string }) => (
  <p role="status" className="flex items-center gap-2 text-warning">
    <Icon name="warning" width={16} height={16} className="flex-none" aria-hidden />
    {children}
  </p>
)

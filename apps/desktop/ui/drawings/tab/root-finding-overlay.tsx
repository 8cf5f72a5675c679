import { DRC_REPORT_PATH, PCB_PATH } from '@orvenix/model/project-files'
import { PCB_PREVIEW_REVISION_PATH } from '@orvenix/model/receipts'
import { useProjectJson, useProjectText } from '../../../data/accessors/projects.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { reportFingerprint as fingerprintOf } from '../../../data/inspections/check-reports.ts'
import { hasCheckedPcb } from '../../../data/inspections/check-state.ts'
import { usePcbCheckRevision } from '../../../data/inspections/inspections.ts'
import { Button } from '../../kit/button.tsx'
import { askAboutSurface } from '../../state/assistant.ts'
import type { RootCheckFinding } from '../../../data/inspections/pinned-findings.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { SavedFindingOverlay } from '../embed/saved-finding-overlay.tsx'
import { useCheckedValue } from '../selection/checked-value.ts'
import { type DrawingBox, placeOnDrawing } from '../viewer/svg-geometry.ts'
import { assemblyFindingPreviewMatches } from '../../../data/inspections/pinned-findings.ts'

interface Props {
  projectId: string
  /** The PCB drawing that is shown. */
  svg: string
  box: DrawingBox | null
  /** Whether the drawing is known to be of the board as it is now. */
  ready: boolean
  onOpenChecks?: (() => void) | undefined
}

/** The check finding that the user has opened, on the board's drawing. */
export function RootFindingOverlay(props: Props) {
  const { baseUrl } = useCore()
  const finding = useUiStore((ui) => ui.rootFinding)
  const isOwn = finding?.projectId === props.projectId && finding.endpoint === baseUrl
  return isOwn && <RootFinding {...props} finding={finding} />
}

function RootFinding({ finding, projectId, svg, box, ready, onOpenChecks }: Props & { finding: RootCheckFinding }) {
  const { point, description, itemDescription, sourceSha256 } = finding
  const { isVerified, isReading } = useFindingCheck(finding, svg)
  const isCurrent = ready && isVerified
  const position = isCurrent && box ? placeOnDrawing(box, point) : null
  const isShown = () => isActiveProject(projectId) && useUiStore.getState().rootFinding === finding

  const ask = () => {
    if (!isShown()) return
    const details = {
      source: PCB_PATH,
      report: DRC_REPORT_PATH,
      finding: { description, item: itemDescription, pointMm: point, recordedSourceSha256: sourceSha256 },
      locationVerified: position !== null,
      instruction:
        'Inspect latest saved source and report before explaining whether this finding still applies. Explain the cause and proposed fix before changing the design.',
    }
    askAboutSurface(
      { projectId, label: 'PCB / Saved finding', details: JSON.stringify(details) },
      `Explain this PCB finding: ${description}. What should I check before fixing it?`,
    )
  }
  const openChecks = () => (onOpenChecks ? onOpenChecks() : useUiStore.getState().setBoardTab('drc'))
  return (
    <SavedFindingOverlay
      description={description}
      detail={findingDetail(finding, isCurrent, isReading)}
      point={point}
      position={position}
      outside={isCurrent && !position}
      focusKey={finding}
      canFocus={isShown}
      onDismiss={() => useUiStore.getState().dismissRootFinding()}
    >
      <Button size="sm" disabled={!isCurrent} onClick={ask}>
        Ask about finding
      </Button>
      <Button size="sm" variant="ghost" onClick={openChecks}>
        Back to checks
      </Button>
    </SavedFindingOverlay>
  )
}

/** Whether report, board and drawing are still those in which the finding was opened. */
function useFindingCheck({ projectId, sourceSha256, reportFingerprint }: RootCheckFinding, svg: string) {
  const report = useProjectJson(projectId, DRC_REPORT_PATH)
  const receipt = useProjectText(projectId, PCB_PREVIEW_REVISION_PATH)
  const check = usePcbCheckRevision(projectId)
  const reads = [report, receipt, check]
  const isReportSame = report.data !== undefined && fingerprintOf(report.data) === reportFingerprint
  const isDrawingSame = useCheckedValue(
    typeof receipt.data === 'string' ? [svg, receipt.data, sourceSha256] : null,
    assemblyFindingPreviewMatches,
  )
  const isReading = reads.some(({ isFetching }) => isFetching)
  return {
    isReading,
    isVerified:
      !isReading &&
      !reads.some(({ isError }) => isError) &&
      report.parseError === null &&
      hasCheckedPcb(check.data) &&
      isReportSame &&
      isDrawingSame === true,
  }
}

function findingDetail({ point, itemDescription }: RootCheckFinding, isCurrent: boolean, isReading: boolean): string {
  if (isCurrent) return `${point.x.toFixed(3)}, ${point.y.toFixed(3)} mm · ${itemDescription}`
  if (isReading) return 'Checking saved finding and drawing…'
  return 'Finding or drawing changed or is unverified. Marker hidden; review checks again.'
}

import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { PCB_PREVIEW_REVISION_PATH } from '@orvenix/model/receipts'
import { certain } from '../../../data/accessors/certain.ts'
import { useProjectText } from '../../../data/accessors/projects.ts'
import type { AssemblySelection } from '../../../data/inspections/assembly.ts'
import { useCheckedValue } from '../../drawings/selection/checked-value.ts'
import { assemblyFindingPreviewMatches } from '../../../data/inspections/pinned-findings.ts'
import { assemblyCheckFindingOwned } from '../../../data/inspections/pinned-findings.ts'
import { useUiStore } from '../../state/ui-store.ts'

interface Facts {
  selection: AssemblySelection
  boards: ProjectBoardSources
  /** What the paths of the board's files begin with. */
  prefix: string
  /** The drawing that is shown, as far as it is read and no newer one is on its way. */
  svg: string | null
  /** Whether the board is certain, and its drawing proven to be of the PCB as it is saved. */
  isCurrent: boolean
}

/** The finding that the user has opened on this board, and whether its place may be shown on this drawing. */
export function usePinnedFinding({ selection, boards, prefix, svg, isCurrent }: Facts) {
  const finding = useUiStore(({ assemblyFinding: pinned }) =>
    pinned?.selection.projectId === selection.projectId &&
    pinned.selection.instanceId === selection.instanceId &&
    pinned.selection.sourceId === selection.sourceId
      ? pinned
      : null,
  )
  const receipt = useProjectText(finding && selection.projectId, prefix + PCB_PREVIEW_REVISION_PATH)
  const known = certain(receipt)
  const matches = useCheckedValue(
    finding && svg !== null && typeof known === 'string' ? [svg, known, finding.sourceSha256] : null,
    assemblyFindingPreviewMatches,
  )
  return { finding, ready: isCurrent && matches === true && assemblyCheckFindingOwned(boards, finding!) }
}

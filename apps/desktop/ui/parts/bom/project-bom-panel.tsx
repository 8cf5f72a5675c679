/*
 * Picks what the parts panel shows: a notice without an active project, a spinner during the first
 * reading, or the parts list. The two sources, board parts and hardware, are read side by side,
 * and the list waits for both.
 */
import { useProjectBom } from '../../../data/accessors/project-bom.ts'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { useHardware } from '../hardware/use-hardware.ts'
import { PartsList } from './parts-list.tsx'

/** The parts of one complete build of the open project: what is mounted on its boards, and its hardware. */
export function ProjectBomPanel() {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  return projectId ? <ProjectBom projectId={projectId} /> : <EmptyState title="No project selected" />
}

function ProjectBom({ projectId }: { projectId: string }) {
  const bom = useProjectBom(projectId)
  const hardware = useHardware(projectId)
  // Hardware in error passes, so board parts are listed even when the hardware file can't be read.
  // If either source fell back to loading, PartsList would unmount and lose its open dialog.
  if (!bom.isPending && hardware.state.status !== 'loading') {
    return <PartsList projectId={projectId} bom={bom} hardware={hardware} />
  }
  return (
    <div role="status" className="zq-late flex-1">
      <EmptyState icon={<Spinner />} title="Reading parts for this build…">
        Loading saved design sources and project hardware. You can keep working and follow design tasks in Project
        activity.
      </EmptyState>
    </div>
  )
}

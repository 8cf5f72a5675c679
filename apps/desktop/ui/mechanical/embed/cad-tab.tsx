/*
 * Joins the open project's CAD session and kernel tree and hands both to the mechanical workspace
 * as its advanced part.
 */
import { useCadKernels } from '../../../data/accessors/cad.ts'
import { EnclosureDesigner } from '../../enclosure/embed/enclosure-designer.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { AdvancedCad } from '../cad/advanced-cad.tsx'
import { CAD_KERNEL_TREE_POLL_MS } from '../cad/cad-tab.ts'
import { useCadSession } from '../cad/use-cad-session.ts'
import { MechanicalWorkspace } from '../workspace/mechanical-workspace.tsx'

/** The mechanical workspace of the open project, and beside it the optional CAD engine. */
export function CadTab() {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  const { state, session } = useCadSession(projectId)
  const tree = useCadKernels(projectId, CAD_KERNEL_TREE_POLL_MS)
  // Stays below the hooks, as React needs them in the same order on every render.
  if (!projectId) return <EmptyState title="Open a project to assemble your models" />
  // The key remounts the workspace for another project, so local state isn't carried over.
  return (
    <MechanicalWorkspace
      key={projectId}
      projectId={projectId}
      cadRuntime={state.runtime}
      designer={EnclosureDesigner}
      advanced={<AdvancedCad {...{ projectId, tree, state, session }} />}
    />
  )
}

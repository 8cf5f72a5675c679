/*
 * Offers the next steps for the board in `exported`: going on in a working copy, opening the file,
 * or asking how to continue. Nothing is drawn until the store holds an export.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { askAboutCopy } from '../screen/questions.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { isBlocked } from '../workspace/workspace-state.ts'

/** The board that was exported last, and the ways on from it. */
export function ExportedCopy({ workspace }: { workspace: PlacementController }) {
  const { nameCopy, view } = workspace
  const exported = useStore(view, (state) => state.exported)
  // Blocks only the step into a working copy; inspecting the file and asking stay possible.
  const blocked = useStore(view, isBlocked)
  // This return has to stay below the `useStore` calls, because React needs the same hooks in the
  // same order on each render.
  if (!exported) return null
  return (
    <section className="flex flex-col gap-2">
      <h3 className="text-base">PCB copy ready</h3>
      <p className="zq-hint">
        This copy has no tracks, vias or zones. It is separate from the saved PCB used by Routing and Checks.
      </p>
      <p className="zq-ref text-sm wrap-anywhere">{exported.path}</p>
      <Button size="sm" variant="primary" disabled={blocked} onClick={nameCopy}>
        Continue in a working copy
      </Button>
      <Button size="sm" variant="ghost" onClick={() => useUiStore.getState().openProjectFile(exported.path)}>
        Inspect exported copy
      </Button>
      <Button size="sm" onClick={() => askAboutCopy(workspace)}>
        Ask how to continue
      </Button>
    </section>
  )
}

/*
 * Two dialogs for the two steps from a layout to a project that can be routed: the first exports
 * an unrouted PCB, the second creates a working copy that uses that export. Both take their state
 * from the workspace store and leave the work to the controller. While the controller is busy,
 * closing, cancelling and confirming are all disabled, so a step can be neither abandoned halfway
 * nor started twice from here.
 */
import { useStore } from 'zustand'
import { useProject } from '../../../data/accessors/projects.ts'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Field, Input } from '../../kit/fields/field.tsx'
import { keepsSharedBoard, MAX_COPY_NAME } from '../drafts/working-copy.ts'
import type { PlacementController } from '../workspace/controller.ts'

/**
 * The dialogs in this module call `onClose` for cancelling and closing, not after their action has
 * run; what follows success or failure is up to the controller.
 */
export interface DialogFrame {
  workspace: PlacementController
  onClose: () => void
}

export function ExportDialog({ workspace: { canvas, exportPcb, view }, onClose }: DialogFrame) {
  // Holds text, not a flag: empty means idle, and anything else is shown on the confirming button
  // in place of its label.
  const busy = useStore(view, (state) => state.busy)
  return (
    <Dialog open title="Create a PCB copy from this layout" closeDisabled={busy !== ''} onClose={onClose}>
      <div className="flex flex-col gap-3">
        <p>
          This creates a new KiCad file in your project's <b>placement</b> folder with the edited component positions.
        </p>
        <p>
          <b>Tracks, vias and copper zones are removed.</b> The schematic and original PCB are unchanged. This copy is
          not active in Routing or Checks. Inspect it in Files, or open it in a separate project before routing and
          running KiCad DRC.
        </p>
        <p>Keep-out areas, such as those below antennas, are removed with the zones: draw them again before routing.</p>
        <p className="text-muted">
          Groups, edge anchors, reserved areas and spacing guidelines are retained in the placement draft, not the
          exported PCB.
        </p>
        <div className="zq-actions mt-2">
          <Button disabled={busy !== ''} onClick={onClose}>
            Cancel
          </Button>
          <Button variant="primary" disabled={busy !== ''} onClick={() => void exportPcb()}>
            {busy || (canvas ? 'Create copy & continue…' : 'Export unrouted copy')}
          </Button>
        </div>
      </div>
    </Dialog>
  )
}

/**
 * The name lives in the store as `copyName`, not in the dialog, so `continueCopy` needs no
 * argument and the text isn't lost when the dialog unmounts.
 */
export function CopyDialog({ workspace: { baseline, continueCopy, set, view }, onClose }: DialogFrame) {
  const busy = useStore(view, (state) => state.busy)
  const name = useStore(view, (state) => state.copyName)
  // Compares the revision that was exported with the draft's present one: exported at 4 and now at
  // 5, the warning appears. With no export or no history there is nothing to compare and no
  // warning. It only warns; the copy can still be created.
  const isOutdated = useStore(
    view,
    ({ exported, history }) => exported !== null && history !== null && exported.revision !== history.revision,
  )
  // Undefined until the project has loaded, and until then the paragraph on the shared board is
  // left out.
  const manifest = useProject(baseline.projectId).data?.manifest
  // A name of nothing but spaces counts as empty. Only this test trims; the store keeps what was
  // typed.
  const canCreate = busy === '' && name.trim() !== ''
  return (
    <Dialog open title="Continue in a separate working copy" closeDisabled={busy !== ''} onClose={onClose}>
      <form
        className="flex flex-col gap-3"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew. The
          // condition is tested here again, so that submitting doesn't rest on the disabled button
          // alone.
          event.preventDefault()
          if (canCreate) void continueCopy()
        }}
      >
        <p>
          Create a new project with the source files and local assets, then use the exported unrouted PCB in that copy.
          The original project stays unchanged.
        </p>
        {manifest && keepsSharedBoard(baseline, manifest) && (
          <p>
            This copy keeps its shared-board connection. After routing and checks, use Publish to send the saved PCB
            back. A newer shared version will still block an outdated update.
          </p>
        )}
        <p className="text-muted">
          Generated previews, reports and manufacturing outputs are excluded. Re-run routing and checks; copied files do
          not establish electrical compatibility or manufacturing readiness.
        </p>
        {isOutdated && (
          <p role="status" className="text-warning">
            This export comes from an earlier draft revision. Cancel and export again to include your latest edits.
          </p>
        )}
        <Field label="Project name">
          <Input
            aria-label="Placement working copy name"
            aria-labelledby={undefined}
            maxLength={MAX_COPY_NAME}
            disabled={busy !== ''}
            value={name}
            onChange={({ target }) => set({ copyName: target.value })}
          />
        </Field>
        <div className="zq-actions mt-2">
          <Button disabled={busy !== ''} onClick={onClose}>
            Cancel
          </Button>
          <Button variant="primary" type="submit" disabled={!canCreate}>
            {busy || 'Create copy & open routing'}
          </Button>
        </div>
      </form>
    </Dialog>
  )
}

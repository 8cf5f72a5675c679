/*
 * Draws the board tab of the inspector: a resize form, a picker for other sources, and the
 * sections for areas and guidelines. The size fields and the adjust switch pass what is entered to
 * `set` and read it back from the workspace's `view` store, so a new size is only proposed once
 * the button hands those values to `propose`. Project boards and the saved draft are opened by a
 * `load` that is wrapped in `replace`, whereas an example goes straight to `loadExample`. While
 * `isBlocked` holds, the pickers, the buttons and the adjust switch are disabled.
 */
import { useStore } from 'zustand'
import { useProject } from '../../../data/accessors/projects.ts'
import { Button } from '../../kit/button.tsx'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Select } from '../../kit/fields/field.tsx'
import { NumberField } from '../../kit/fields/number-field.tsx'
import { placementSourceDraftPath } from '../drafts/placement-source.ts'
import { useBoardFiles } from '../screen/board-files.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { isBlocked } from '../workspace/workspace-state.ts'
import { AreasSection } from './areas-section.tsx'
import { GuidelinesSection } from './guidelines-section.tsx'

/** The board itself: its size, other layouts to open, the room that is kept free. */
export const BoardPanel = ({ workspace }: { workspace: PlacementController }) => (
  <>
    <Dimensions workspace={workspace} />
    <Sources workspace={workspace} />
    <AreasSection workspace={workspace} />
    <GuidelinesSection workspace={workspace} />
  </>
)

/**
 * The values rendered in the fields are the ones that the button proposes, together with `adjust`.
 * Entering 80 and 50 leads to a proposal of kind 'resize' with w 80 and h 50, and nothing is
 * proposed while the numbers are still being entered.
 */
function Dimensions({ workspace: { propose, set, view } }: { workspace: PlacementController }) {
  const adjust = useStore(view, (state) => state.adjust)
  const w = useStore(view, (state) => state.width)
  const h = useStore(view, (state) => state.height)
  const blocked = useStore(view, isBlocked)
  // Both fields share these limits, from 5 to 2000 mm in steps of 0.25. Without `as const`, `size`
  // would widen to a plain string and no longer fit a prop that takes fixed names.
  const length = { unit: '', size: 'sm', min: 5, max: 2000, step: 0.25, decimals: 4 } as const
  return (
    <section className="flex flex-col gap-2.5">
      <CheckLine
        label="Adjust placement when resizing"
        checked={adjust}
        disabled={blocked}
        onChange={(isOn) => set({ adjust: isOn })}
      />
      <p className="zq-hint">Drag the board's bottom-right handle, or enter exact dimensions below.</p>
      <p className="zq-hint">Preview a new outline size. Footprints and cutouts keep their physical dimensions.</p>
      <div className="grid grid-cols-2 gap-1.5">
        <NumberField {...length} label="Width · mm" value={w} onChange={(width) => set({ width })} />
        <NumberField {...length} label="Height · mm" value={h} onChange={(height) => set({ height })} />
      </div>
      <Button
        size="sm"
        disabled={blocked}
        onClick={() => void propose({ kind: 'resize', w, h, adjust }, 'Resize board')}
      >
        Preview resize
      </Button>
    </section>
  )
}

/** Other boards, examples and the saved draft, which take the place of the open one. */
function Sources({ workspace }: { workspace: PlacementController }) {
  const { baseline, canvas, load, loadExample, replace, view } = workspace
  const source = useStore(view, (state) => state.source)
  const blocked = useStore(view, isBlocked)
  // The select shows `source` only if it is among these paths. For any other source, such as an
  // example that is no project file, it falls back to its placeholder, and picking the placeholder
  // itself loads nothing.
  const boards = useBoardFiles(workspace)
  const draftPath = placementSourceDraftPath(baseline)
  // Undefined until the project's data is there, so the button for the draft stays hidden during
  // that time as well as when no file has the draft's path.
  const hasDraft = useProject(baseline.projectId).data?.files.some(({ path }) => path === draftPath)
  // The load is passed as a callback, so it starts when `replace` runs it and not before. Both the
  // board picker and the draft button take this way.
  const open = (path: string) => replace(() => void load(path))
  return (
    <details>
      <DisclosureSummary variant="compact" icon="folderOpen" label="Open another source or example" />
      <div className="flex flex-col gap-2 pt-1">
        {!canvas && (
          <label className="flex flex-col gap-1 text-sm">
            Try an example
            <Select
              size="sm"
              aria-label="Example board"
              disabled={blocked}
              value=""
              onChange={({ target }) => void loadExample(target.value)}
            >
              <option value="">Choose an example…</option>
              <option value="usb-timer">USB timer</option>
              <option value="constraint-board">Connectors & cutout</option>
            </Select>
          </label>
        )}
        <p className="zq-hint">
          Open a board from this project. Existing placement edits stay in your draft until you replace it.
        </p>
        <Select
          size="sm"
          aria-label="Project board file"
          disabled={blocked}
          value={boards.includes(source) ? source : ''}
          onChange={({ target }) => target.value && open(target.value)}
        >
          <option value="">Choose a project board…</option>
          {boards.map((path) => (
            <option key={path}>{path}</option>
          ))}
        </Select>
        {hasDraft && (
          <Button size="sm" disabled={blocked} onClick={() => open(draftPath)}>
            Reopen saved draft
          </Button>
        )}
      </div>
    </details>
  )
}

/*
 * Offers the ways to a first draft: the project's board, a file that is chosen or dropped, or one
 * of two examples in the classic layout. Choosing a file is left to the parent through
 * `onOpenFile`; the other ways call the workspace directly. While work is going on or the project
 * is still being looked up, a status line takes the place of the main buttons.
 */
import { useStore } from 'zustand'
import { useProject } from '../../../data/accessors/projects.ts'
import { Button } from '../../kit/button.tsx'
import { useFileDrop } from '../../kit/fields/file-drop.ts'
import { Icon } from '../../kit/icon.tsx'
import { Spinner } from '../../kit/marks.tsx'
import type { PlacementController } from '../workspace/controller.ts'
import { useBoardFiles } from './board-files.ts'

interface Props {
  workspace: PlacementController
  onOpenFile: () => void
}

/**
 * The texts serve as React keys too, so no two may be the same. The number in front is the index
 * plus one after a fixed zero: index 0 gives 01, which suits up to nine steps.
 */
const STEPS = ['Arrange parts', 'Review changes', 'Export a copy']

/** As long as no draft is open: how one begins. */
export function StartScreen({ workspace, onOpenFile }: Props) {
  const { canvas, load, loadExample, view } = workspace
  // The status line shows this text first and speaks of finding boards only when it is empty. The
  // example buttons look at this alone, so they can be used while the project is still loading.
  const busy = useStore(view, (state) => state.busy)
  const project = useProject(workspace.baseline.projectId)
  // Only the first board file is offered; with an empty list `board` is undefined and its button
  // is left out.
  const [board] = useBoardFiles(workspace)
  // Of several dropped files only the first is loaded. `load` is called without `replace`, as no
  // draft is open here that could be replaced.
  const drop = useFileDrop(([file]) => file && void load(file.name, file), busy !== '')
  return (
    <div className="zq-placement-start" data-over={drop.isOver} {...drop.props}>
      <div className="zq-empty-state">
        <Icon name="pcb" width={40} height={40} aria-hidden />
        <p className="text-xs font-medium text-muted">BOARD PLACEMENT</p>
        <h2>A little room. A better layout.</h2>
        <p className="zq-empty-state-text">
          Arrange components, inspect their connections, and explore a cleaner layout. Start with your project board or
          open a KiCad file.
        </p>
        {busy || project.isLoading ? (
          <p role="status" className="flex items-center gap-2">
            <Spinner aria-hidden />
            {busy || 'Finding project boards…'}
          </p>
        ) : (
          <div className="zq-actions justify-center">
            {board !== undefined && (
              <Button variant="primary" onClick={() => void load(board)}>
                Open project board
              </Button>
            )}
            <Button onClick={onOpenFile}>Open KiCad board</Button>
            {project.isError && <Button onClick={() => void project.refetch()}>Retry project</Button>}
          </div>
        )}
        {!canvas && (
          <div className="zq-actions justify-center">
            <Button variant="ghost" size="sm" disabled={busy !== ''} onClick={() => void loadExample('usb-timer')}>
              Try USB timer
            </Button>
            <Button
              variant="ghost"
              size="sm"
              disabled={busy !== ''}
              onClick={() => void loadExample('constraint-board')}
            >
              Try connectors & cutout
            </Button>
          </div>
        )}
        <p className="zq-hint">Drop a .kicad_pcb or .placement.json here. Source files stay unchanged.</p>
        <ol className="zq-placement-steps">
          {STEPS.map((step, index) => (
            <li key={step}>
              <span className="zq-ref text-muted">0{index + 1}</span>
              {step}
            </li>
          ))}
        </ol>
      </div>
    </div>
  )
}

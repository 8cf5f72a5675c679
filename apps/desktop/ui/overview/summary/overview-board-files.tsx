import { useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { WorkOnBoardDialog } from '../../review/embed/work-on-board-dialog.tsx'
import { boardFileLabel } from '../pairs/part-lines.ts'

interface Props {
  projectId: string
  paths: readonly string[]
  onOpen: (path: string) => void
}

/** The boards of a project that has none at its root: it can work on a copy of each. */
export function OverviewBoardFiles({ projectId, paths, onOpen }: Props) {
  const [next, setNext] = useState<string | null>(null)
  return (
    <section aria-label="Saved board files" className="flex flex-col gap-3">
      <header className="flex items-center gap-3">
        <h2 className="flex-1 text-lg">Boards</h2>
        <Button size="sm" onClick={() => useUiStore.getState().setWorkspaceArea('mechanical')}>
          Open enclosure
        </Button>
      </header>
      <div className="grid grid-cols-[repeat(auto-fill,minmax(260px,1fr))] gap-3">
        {paths.map((path) => (
          <div key={path} className="flex flex-col items-start gap-2">
            <button
              type="button"
              aria-label={`Open board file: ${path}`}
              className="zq-card w-full p-4"
              onClick={() => onOpen(path)}
            >
              <b className="block truncate">{boardFileLabel(path)}</b>
              <span className="zq-ref block truncate text-muted">{path}</span>
              <span className="mt-2 block text-sm">View source file →</span>
            </button>
            <Button size="sm" aria-label={`Work on this board: ${path}`} onClick={() => setNext(path)}>
              Work on this board
            </Button>
          </div>
        ))}
      </div>
      {next !== null && <WorkOnBoardDialog projectId={projectId} path={next} onClose={() => setNext(null)} />}
    </section>
  )
}

/*
 * Shows a menu that names the file an imported board came from and offers what can be done with it
 * and with other board files of the project. Opening a file and asking the assistant act at once
 * through shared state. Taking over a changed original and working on another board both go
 * through one dialog, which is open as long as a path is chosen for it. Without an imported board
 * in the manifest, nothing is rendered.
 */
import { importedBoardLabel, isBackupBoard, sortImportedBoards } from '@orvenix/common/imported-boards'
import { isKicadScratch, PCB_PATH } from '@orvenix/model/project-files'
import { useState } from 'react'
import { useProject } from '../../../data/accessors/projects.ts'
import { cn } from '../../kit/cn.ts'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { askAboutSurface } from '../../state/assistant.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { WorkOnBoardDialog } from '../embed/work-on-board-dialog.tsx'

const LABEL = 'Imported board identity'
/**
 * Travels with the question as part of its details, so the assistant does not take the recorded
 * path and hash for the present state of the files.
 */
const INSTRUCTION =
  'The recorded path/hash identify the historical import selection, not current freshness or all repository boards. Inspect the working source before proposing edits; do not modify other repository versions.'
const QUESTION = 'Explain the selected imported board and how its working copy relates to the repository versions.'

/** Tells under which names an imported board lies in the project, and which of them the project works on. */
export function ImportedBoardIdentity({ projectId }: { projectId: string }) {
  const { data: project } = useProject(projectId)
  // The path that the dialog is open for, or null while it is closed. It is either the imported
  // path itself or one of the other versions.
  const [next, setNext] = useState<string | null>(null)
  const importedBoard = project?.manifest.importedBoard
  // Also covers the time before the project has loaded. It has to stay below the hooks, which must
  // run in the same order on each render.
  if (!importedBoard) return null
  const { path } = importedBoard
  const { changedOriginal, files } = project
  // The imported path is taken out separately because it has entries of its own in the menu. With
  // the files board.kicad_pcb, v1/old.kicad_pcb and an imported lamp.kicad_pcb, v1/old.kicad_pcb
  // can remain.
  const others = sortImportedBoards(files.map((file) => file.path).filter(isOtherVersion)).filter(
    (file) => file !== path,
  )

  const show = (file: string) => {
    // Read at the click and not at rendering, so the comparison uses the project that is active
    // now. For another project the click does nothing, as openProjectFile is given no project to
    // open the file in.
    const { activeProjectId, openProjectFile } = useUiStore.getState()
    if (projectId === activeProjectId) openProjectFile(file)
  }
  const ask = () => {
    // The details carry the whole manifest entry plus the working file, so the question can
    // compare the two without naming them in its own text.
    const details = JSON.stringify({ importedBoard, workingSource: PCB_PATH, instruction: INSTRUCTION })
    askAboutSurface({ projectId, label: LABEL, details }, QUESTION)
  }
  return (
    <>
      <WorkspaceMenu
        label={
          <>
            {/* On a phone there has to be room for the board's views beside it: there a colour says the same. */}
            <Tooltip
              text={path}
              className={cn('truncate max-[600px]:max-w-20', changedOriginal && 'max-[600px]:text-warning')}
            >
              {importedBoardLabel(path)}
            </Tooltip>
            {changedOriginal && <span className="text-warning max-[600px]:sr-only">saved since</span>}
            <Icon name="chevronDown" width={14} height={14} aria-hidden />
          </>
        }
      >
        <div className="flex flex-col gap-1 px-2.5 py-2 text-sm">
          <b>Imported board</b>
          <span className="zq-ref wrap-anywhere">{path}</span>
          <p className="text-muted">
            Working source: board.kicad_pcb. This records the file selected during import; later edits may differ. Other
            repository versions are separate files.
          </p>
          {changedOriginal && (
            <p role="status" className="wrap-anywhere text-warning">
              {changedOriginal} has been saved since. This project works on board.kicad_pcb.
            </p>
          )}
        </div>
        {changedOriginal && (
          <button type="button" onClick={() => setNext(path)}>
            Take over what was saved…
          </button>
        )}
        <button type="button" onClick={() => show(PCB_PATH)}>
          Show working PCB in Files
        </button>
        {path !== PCB_PATH && (
          <button type="button" onClick={() => show(path)}>
            Show imported file in Files
          </button>
        )}
        <button type="button" onClick={ask}>
          Ask about this board
        </button>
        {others.length > 0 && <p className="zq-menu-caption">Work on another board</p>}
        {others.map((other) => (
          <button key={other} type="button" onClick={() => setNext(other)}>
            <span className="wrap-anywhere">{other}</span>
          </button>
        ))}
      </WorkspaceMenu>
      {next !== null && <WorkOnBoardDialog projectId={projectId} path={next} onClose={() => setNext(null)} />}
    </>
  )
}

/**
 * The ending is matched in either case, so LAMP.KICAD_PCB counts too. The folders exports and
 * renders are excluded at the top level only: exports/a.kicad_pcb is dropped here, while
 * v1/exports/a.kicad_pcb passes this last condition.
 */
const isOtherVersion = (path: string) =>
  /\.kicad_pcb$/i.test(path) &&
  path !== PCB_PATH &&
  !isKicadScratch(path) &&
  !isBackupBoard(path) &&
  !/^(?:exports|renders)\//.test(path)

/*
 * Leads from the form to an opened project, with a stop at the board choice when an import leaves
 * something to decide. One task is shared by both steps, so its running state locks the dialog and
 * its error is shown by whichever step is in view. The caller learns of the project through
 * onCreated, which in the import case may be called long after the project was made.
 */
import type { ImportedRepository } from '@orvenix/model/core-answers'
import { useState } from 'react'
import { useProjectMaker } from '../../../data/accessors/project-creation.ts'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { BoardChoice } from './board-choice.tsx'
import { type CreationMode, ProjectForm } from './project-form.tsx'
import { type Task, useTask } from './use-task.ts'

interface Props {
  initialMode?: CreationMode
  /** The user has left without a project, or without opening it. */
  onClose: () => void
  onCreated: (projectId: string) => void
}

/** Makes a project, empty or from a public repository, of whose boards the user chooses one. */
export function CreateProjectDialog({ initialMode = 'create', onClose, onCreated }: Props) {
  const task = useTask()
  const [mode, setMode] = useState(initialMode)
  // Null while the form is shown. Once set, the project exists already, and closing the dialog
  // doesn't undo that.
  const [imported, setImported] = useState<ImportedRepository | null>(null)
  // Both steps use the same frame, so neither can be closed while a task is running.
  const frame = { open: true, closeDisabled: task.running !== null, onClose, fallbackFocus: openedProject }

  if (imported) {
    return (
      <Dialog {...frame} title="Project imported">
        <ImportedProject {...{ imported, task, onCreated }} />
      </Dialog>
    )
  }
  return (
    <Dialog {...frame} title={mode === 'create' ? 'Create project' : 'Import from GitHub'}>
      <ProjectForm
        {...{ mode, task, onClose }}
        onMode={(next) => {
          // The error belongs to the mode that was left: a failed clone, say, would otherwise
          // stand under the form for an empty project.
          task.forgetError()
          setMode(next)
        }}
        onCreated={(projectId) => {
          // The project is opened before the focus is asked for, since the message field is to be
          // that of the new project.
          onCreated(projectId)
          useUiStore.getState().focusComposer()
        }}
        onImported={(repository) => {
          const { boards, adoptedBoard, project } = repository
          // One board that was adopted already needs no question. With one board not adopted, or
          // with three, the user chooses; with none, the next step says so and offers to open the
          // project.
          if (boards.length === 1 && adoptedBoard) onCreated(project.id)
          else setImported(repository)
        }}
      />
    </Dialog>
  )
}

/** Takes the focus when what has opened the dialog is gone with home. Its views are still being loaded. */
const openedProject = () => document.querySelector<HTMLElement>('main[tabindex]')

interface ImportedProps {
  imported: ImportedRepository
  task: Task
  onCreated: (projectId: string) => void
}

function ImportedProject({ imported: { project, boards }, task, onCreated }: ImportedProps) {
  const { adoptBoard } = useProjectMaker()
  const isBusy = task.running !== null
  // Opens the imported project without adopting a board. It starts on the files with the assistant
  // closed, unlike the form's way, which goes to the message field.
  const openWithoutBoard = () => {
    onCreated(project.id)
    const { setBoardTab, setAssistantOpen } = useUiStore.getState()
    setBoardTab('files')
    setAssistantOpen(false)
  }
  return (
    <div className="flex flex-col gap-4">
      {boards.length === 0 ? (
        <p>Project imported. No KiCad board was found. You can add one later.</p>
      ) : (
        <BoardChoice
          boards={boards}
          disabled={isBusy}
          onChoose={(path) =>
            void task.run('adopt', async () => {
              // The project is opened after the adoption has succeeded. If that fails, the list
              // stays, with the error below it, and another board can be chosen or the project
              // opened without one.
              await adoptBoard(project.id, path)
              onCreated(project.id)
            })
          }
        />
      )}
      {isBusy && (
        <p role="status" className="flex items-center gap-2 text-muted">
          <Spinner aria-hidden />
          Opening board…
        </p>
      )}
      {task.error !== null && <ErrorNotice error={task.error} />}
      <div className="zq-actions">
        <Button
          variant={boards.length === 0 ? 'primary' : 'secondary'}
          autoFocus={boards.length === 0}
          disabled={isBusy}
          onClick={openWithoutBoard}
        >
          {boards.length === 0 ? 'Open project' : 'Open without board'}
        </Button>
      </div>
    </div>
  )
}

/*
 * Offers the ways to begin a project other than typing: a sketch, an image, an art board, a KiCad
 * folder or a GitHub import. The last three are shown while no project is active; inside a project
 * without an idea draft, a smaller button leads to its art board instead. Sketch, upload and that
 * button just change the UI store. The art board and the folder each run in a useTask of their
 * own, so one doesn't block the other and both errors can stand below the buttons at once.
 */
import { messageOf } from '@orvenix/common/message-of'
import { useState } from 'react'
import { useProjectMaker } from '../../../data/accessors/project-creation.ts'
import { useProject } from '../../../data/accessors/projects.ts'
import { Button } from '../../kit/button.tsx'
import { Icon, type IconName } from '../../kit/icon.tsx'
import { openProject } from '../../state/opening.ts'
import { SCREENS } from '../../state/screens.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { useOpenFolder } from '../creation/use-open-folder.ts'
import { useTask } from '../creation/use-task.ts'

/** The ways to begin without a message. */
export function FreshStartActions() {
  // Read through a selector, so that the choice of buttons follows when a project is opened or
  // closed.
  const projectId = useUiStore((ui) => ui.activeProjectId)
  const { data: project } = useProject(projectId)
  // Taken without a subscription: these are called from click handlers, and nothing drawn here
  // depends on them.
  const { setSketchOpen, setBoardTab } = useUiStore.getState()
  const art = useNewArtBoard()
  const folder = useOpenFolder()
  const [isImporting, setImporting] = useState(false)
  // Both the import button and its dialog are left out when this screen is not registered. The
  // capital letter is needed because JSX takes a lower-case tag for an HTML element.
  const { createProject: CreateProjectDialog } = SCREENS
  return (
    <div className="flex flex-col items-center gap-2 pb-4">
      <div role="group" aria-label="Start your project" className="flex flex-wrap justify-center">
        <Start icon="compose" label="Draw a sketch" onClick={() => setSketchOpen(true, 'draw')} />
        <Start icon="upload" label="Upload an image" onClick={() => setSketchOpen(true, 'upload')} />
        {!projectId && (
          <Start
            icon="image"
            label={art.isRunning ? 'Creating art board…' : 'Start with artwork'}
            disabled={art.isRunning}
            onClick={art.create}
          />
        )}
        {!projectId && folder.choose && (
          <Start icon="folderOpen" label="Open KiCad folder" disabled={folder.isRunning} onClick={folder.choose} />
        )}
        {!projectId && CreateProjectDialog && (
          <Start icon="download" label="Import from GitHub" onClick={() => setImporting(true)} />
        )}
      </div>
      {projectId && !project?.manifest.ideaDraft && (
        <Button variant="ghost" size="sm" className="text-muted" onClick={() => setBoardTab('art')}>
          Create an art board
        </Button>
      )}
      {[art.error, folder.error].map(
        (error, index) =>
          error !== null && (
            <p key={index} role="alert" className="text-danger">
              {messageOf(error)}
            </p>
          ),
      )}
      {isImporting && CreateProjectDialog && (
        <CreateProjectDialog
          initialMode="github"
          onClose={() => setImporting(false)}
          onCreated={(id) => {
            openProject(id)
            useUiStore.getState().setBoardOpen(true)
            setImporting(false)
          }}
        />
      )}
    </div>
  )
}

interface StartProps {
  icon: IconName
  label: string
  disabled?: boolean
  onClick: () => void
}

/**
 * The rest is disabled and onClick, which go to the Button unchanged.
 */
const Start = ({ icon, label, ...rest }: StartProps) => (
  <Button variant="ghost" size="sm" {...rest}>
    <Icon name={icon} width={16} height={16} aria-hidden />
    {label}
  </Button>
)

/** Makes a project for artwork, and opens it if the user is still where they asked for it. */
function useNewArtBoard() {
  const maker = useProjectMaker()
  const { running, error, run } = useTask()
  // The promise can be dropped with void because run catches what the work throws and keeps it as
  // error. A second click while one runs returns at once and makes no second project.
  const create = () =>
    void run('create', async () => {
      // Noted before the wait, as the place from which the user asked.
      const { activeThreadId } = useUiStore.getState()
      const { id } = await maker.create('Untitled art board')
      // Read anew, since the state taken before the wait is a snapshot and doesn't change. If the
      // user asked with no thread active and has opened thread 'a' since, 'a' differs from null
      // and the function returns: the project exists, but the user isn't pulled away to it.
      const now = useUiStore.getState()
      if (now.activeProjectId !== null || now.activeThreadId !== activeThreadId) return
      now.adoptSketchProject(id)
      now.setBoardTab('art')
    })
  return { create, isRunning: running !== null, error }
}

/*
 * Turns an idea draft into a named project and then passes on the build that the user had asked
 * for. The steps run as one task: promote, remember that the project exists, send or draft the
 * request, close. The dialog has two faces: the form until the promotion succeeds, and after that
 * a status view which can no longer create anything. Whichever way it goes, the request ends up
 * either sent or in a message draft.
 */
import type { ProjectDetail } from '@orvenix/model/projects'
import { useState } from 'react'
import { useProjectMaker } from '../../../data/accessors/project-creation.ts'
import { useSendMessage } from '../../../data/accessors/threads.ts'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Field, Input } from '../../kit/fields/field.tsx'
import { addToDraft } from '../../state/add-to-draft.ts'
import { newChatDraftKey } from '../../state/draft-key.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { ProjectLocation } from './project-location.tsx'
import { useFolderChoice } from './use-folder-choice.ts'
import { useTask } from './use-task.ts'

/**
 * A draft with exactly this name counts as unnamed: the field then starts empty and the user must
 * type a name. Any other name is offered as it is.
 */
const UNNAMED = 'Untitled idea'

interface Props {
  project: ProjectDetail
  /** The open conversation, which goes on with what the user has asked for. */
  threadId: string | null
  onClose: () => void
}

/** Makes a project of an idea draft, and has the agent begin with the build that was asked for. */
export function CreateIdeaProjectDialog({ project, threadId, onClose }: Props) {
  const { promoteIdea } = useProjectMaker()
  const { mutateAsync: sendMessage } = useSendMessage()
  const task = useTask()
  const { folder, choose, chooseUsual } = useFolderChoice()
  const [typed, setName] = useState(project.name === UNNAMED ? '' : project.name)
  // Set once and never taken back, since a promotion can't be repeated from here.
  const [isCreated, setCreated] = useState(false)
  // The trimmed name is what is checked and sent, so a name of spaces alone can't be submitted.
  // The field itself keeps the spaces while the user types.
  const name = typed.trim()
  const { running, error } = task
  const isBusy = running !== null

  const requestedBuild = project.manifest.ideaDraft?.requestedBuild
  // Counts the files below sketches/ for the line in the form, which says "1 reference" but "0
  // references" and "2 references".
  const references = project.files.filter(({ path }) => path.startsWith('sketches/')).length

  const submit = () =>
    task.run('create', async () => {
      // If this fails, nothing after it runs: the form stays with the typed name and folder, shows
      // the error, and can be submitted again.
      await promoteIdea(project.id, name, folder)
      // Must come before the sending. If the message fails after this, the dialog shows the status
      // view instead of the form, so the user isn't invited to promote the same draft twice.
      setCreated(true)
      if (requestedBuild && threadId) {
        try {
          await sendMessage({ threadId, content: requestedBuild })
        } catch (reason) {
          // The request goes back into the draft of the same conversation, which is what the
          // status view tells the user.
          addToDraft(threadId, requestedBuild)
          // Thrown on so that the task ends as failed and the closing below is skipped. Swallowing
          // it would close the dialog as if the agent had begun.
          throw reason
        }
      } else if (requestedBuild) {
        // Without an open conversation there is nothing to send to, so the request waits in the
        // project's new chat.
        addToDraft(newChatDraftKey(project.id), requestedBuild) // the project doesn't keep it
      }
      // Reached after a successful sending, after drafting for a new chat, or when no build was
      // asked for. The composer is focused after the dialog has been told to close, not while it
      // is still in front.
      onClose()
      useUiStore.getState().focusComposer()
    })

  // Shown already while the message is being sent, with closing disabled. When the task fails, the
  // same view changes its title and text and offers the way back to the project.
  if (isCreated) {
    return (
      <Dialog
        open
        className="w-narrow"
        title={isBusy ? 'Starting your request…' : 'Project created'}
        closeDisabled={isBusy}
        onClose={onClose}
      >
        <div className="flex flex-col gap-4">
          <p role="status">
            {isBusy
              ? 'Your project is created. Continuing your request in this conversation…'
              : 'Your conversation and sketches are kept. The request could not start; it is back in your composer to review and send.'}
          </p>
          {error !== null && <ErrorNotice error={error} />}
          <div className="zq-actions">
            <Button variant="primary" disabled={isBusy} onClick={onClose}>
              Return to project
            </Button>
          </div>
        </div>
      </Dialog>
    )
  }
  return (
    <Dialog open title="Create a project to build this" closeDisabled={isBusy} onClose={onClose}>
      <form
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          // Keeps the browser from submitting the form itself, which would load the page anew.
          event.preventDefault()
          if (name) void submit()
        }}
      >
        <p>Your conversation and sketches stay with it. You can keep exploring without creating a project.</p>
        <Field label="Project name">
          <Input
            required
            maxLength={80}
            autoFocus
            placeholder="e.g. USB sensor"
            value={typed}
            disabled={isBusy}
            onChange={(event) => setName(event.target.value)}
          />
        </Field>
        <ProjectLocation
          label="Save location"
          folder={folder}
          chooseLabel="Choose…"
          onChoose={choose && (() => void task.run('folder', choose))}
          onUsual={chooseUsual}
          isChoosing={running === 'folder'}
          disabled={isBusy}
        >
          <p className="zq-hint">A new project folder will be created here. Your draft files move with it.</p>
        </ProjectLocation>
        <p className="text-muted">
          {references} saved {references === 1 ? 'reference' : 'references'} · All conversations
        </p>
        {requestedBuild && (
          <section aria-label="Continue after setup" className="zq-labelled">
            <h3 className="zq-label">Continue after setup</h3>
            <p
              tabIndex={0}
              className="max-h-32 overflow-y-auto rounded-md border border-line p-3 wrap-anywhere whitespace-pre-wrap"
            >
              {requestedBuild}
            </p>
          </section>
        )}
        {error !== null && <ErrorNotice error={error} />}
        <div className="zq-actions sticky -bottom-5 -mx-5 -mb-5 border-t border-line bg-panel px-5 py-3">
          <Button disabled={isBusy} onClick={onClose}>
            Keep exploring
          </Button>
          <Button type="submit" variant="primary" disabled={!name || isBusy}>
            {running === 'create'
              ? 'Creating project…'
              : requestedBuild && threadId
                ? 'Create project & generate'
                : 'Create project'}
          </Button>
        </div>
      </form>
    </Dialog>
  )
}

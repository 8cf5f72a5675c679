/*
 * Shows one of several dialogs while a project is being left, chosen from the UI store. Unfinished
 * edits of the project come first and allow only going back; without them, Close sums up what is
 * kept and what goes on running, and closes on demand. If a removal was asked for along with the
 * closing, its own dialog follows once no project is active. The counts in the summary join drafts
 * and runs from the stores with chats and jobs from the core.
 */
import { jobIsActive } from '@orvenix/model/jobs'
import type { ThreadRecord } from '@orvenix/model/threads'
import { useShallow } from 'zustand/react/shallow'
import { projectJobs, useJobs } from '../../data/accessors/jobs.ts'
import { useProject } from '../../data/accessors/projects.ts'
import { isMissing } from '../../data/connection/http-error.ts'
import { useCore } from '../../data/connection/provider.tsx'
import { useRunsStore } from '../../data/connection/runs-store.ts'
import { useThreads } from '../../data/accessors/threads.ts'
import { useWaitingThreads } from '../../data/accessors/waiting.ts'
import { Button } from '../kit/button.tsx'
import { askBeforeClosing } from '../kit/closing.ts'
import { Dialog } from '../kit/popups/dialog.tsx'
import { newChatDraftKey, notesDraftKey } from '../state/draft-key.ts'
import { SCREENS } from '../state/screens.ts'
import { useUiStore } from '../state/ui-store.ts'

// What keeps the project open would be lost with the window, too.
askBeforeClosing(() => Object.keys(useUiStore.getState().projectExitBlocks).length > 0)

/** Asks before the project closes, and tells what stays behind or is still unfinished. */
export function CloseProjectDialog() {
  // Null unless closing has been requested, so the rest of the component needs only this one value
  // to know whether to ask.
  const projectId = useUiStore((state) => (state.projectExitRequested ? state.activeProjectId : null))
  // Held back while a project is active: the removal dialog appears only after closeProject has
  // cleared the active project.
  const removal = useUiStore((state) => (state.activeProjectId ? null : state.removalAfterExit))
  const { projectAction: ProjectActionDialog } = SCREENS
  // The filter makes a new array at every run. Without the shallow comparison the store would see
  // a change each time and draw again without end.
  const blocks = useUiStore(
    useShallow((state) => Object.values(state.projectExitBlocks).filter((block) => block.projectId === projectId)),
  )
  if (removal && ProjectActionDialog) return <ProjectActionDialog project={removal} onClose={stay} />
  if (!projectId) return null
  return blocks.length > 0 ? (
    <OpenEdits messages={blocks.map(({ message }) => message)} />
  ) : (
    <Close {...{ projectId }} />
  )
}

/**
 * Withdraws the request and leaves the project open. It serves every way of backing out, the
 * removal dialog's included.
 */
const stay = () => useUiStore.getState().requestProjectClose(false)

function OpenEdits({ messages }: { messages: string[] }) {
  return (
    <Dialog open className="w-narrow" title="Finish your open edit first" onClose={stay}>
      <p>Resolve these edits before returning to Home:</p>
      <ul className="my-3 list-disc pl-5">
        {messages.map((message, index) => (
          <li key={index}>{message}</li>
        ))}
      </ul>
      <div className="zq-actions mt-5">
        <Button variant="primary" onClick={stay}>
          Return to edit
        </Button>
      </div>
    </Dialog>
  )
}

function Close({ projectId }: { projectId: string }) {
  // Until the project has loaded, the dialog speaks of "this project" and can already be
  // confirmed.
  const { data: project, error } = useProject(projectId)
  // While the chats load the list is empty, so the counts below may rise once they arrive.
  const { data: threads = [] } = useThreads({ projectId })
  // For a project that is gone, the sentences about saved files, running tasks and reopening would
  // be untrue, so they are replaced or left out.
  const isGone = isMissing(error)
  const drafts = useUnsentDrafts(projectId, threads)
  const notes = useUnsavedNotes(projectId)
  const tasks = useRunningTasks(projectId, threads)
  const noun = project?.manifest.ideaDraft ? 'idea' : 'project'

  // What doesn't apply yields false and is filtered out. Two drafts and no notes leave just "2
  // unsent conversation drafts are kept."
  const kept = [
    drafts > 0 && `${drafts} unsent conversation ${drafts === 1 ? 'draft is' : 'drafts are'} kept.`,
    notes && 'Your unsaved Notes draft is kept; it has not been saved to NOTES.md.',
  ].filter(Boolean)

  return (
    <Dialog open className="w-narrow" title={`Close ${noun}?`} onClose={stay}>
      <div className="space-y-3">
        <p>
          Close <strong>{project?.name ?? 'this project'}</strong> and return to Home.
        </p>
        <p>
          {isGone
            ? `This ${noun} isn’t there any more. Its conversations are kept.`
            : `Saved files and conversations stay with this ${noun}.`}
        </p>
        {kept.length > 0 && <p>{kept.join(' ')}</p>}
        <WaitsElsewhere projectId={projectId} />
        {!isGone && (
          <p>
            {tasks > 0
              ? `${tasks} running ${tasks === 1 ? 'task continues' : 'tasks continue'} on the connected core. Reopen this project to see progress and results.`
              : 'Any running tasks continue on the connected core. Reopen the project to review its activity.'}
          </p>
        )}
      </div>
      <div className="zq-actions mt-5">
        <Button onClick={stay}>Keep working</Button>
        <Button
          variant="primary"
          autoFocus
          data-testid="close-project"
          onClick={() => useUiStore.getState().closeProject()}
        >
          Close {noun}
        </Button>
      </div>
    </Dialog>
  )
}

/** The way to a chat of another project leads through here. */
function WaitsElsewhere({ projectId }: { projectId: string }) {
  // Asks for the chats of all projects, since the one that waits belongs to another.
  const { data: threads = [] } = useThreads()
  // A waiting chat that isn't in the list, as while it loads, becomes undefined and is passed over
  // below.
  const waiting = useWaitingThreads().map(({ threadId }) => threads.find(({ id }) => id === threadId))
  const thread = waiting.find((candidate) => candidate && candidate.projectId !== projectId)
  // A hook, so it has to run before the early return; without a thread it is given null. The
  // sentence appears without the project's name until that has loaded.
  const { data: project } = useProject(thread?.projectId ?? null)
  if (!thread) return null
  return (
    <p>
      “{thread.title}”{project && ` in ${project.name}`} waits for you. Home leads there.
    </p>
  )
}

/**
 * Counts chats, not texts: one with both a draft and attachments counts once. The project's new
 * chat has no thread yet, so its key is added to those of the threads.
 */
const useUnsentDrafts = (projectId: string, threads: ThreadRecord[]): number =>
  useUiStore(
    ({ drafts, attachments }) =>
      [newChatDraftKey(projectId), ...threads.map(({ id }) => id)].filter(
        (key) => drafts[key]?.trim() || attachments[key]?.length,
      ).length,
  )

function useUnsavedNotes(projectId: string): boolean {
  const { baseUrl } = useCore()
  const draft = useUiStore((state) => state.notesDrafts[notesDraftKey(baseUrl, projectId)])
  // Text that has been changed back to what it started from no longer counts as unsaved.
  return draft !== undefined && draft.content !== draft.base
}

/** Jobs and agents at work in the project. */
function useRunningTasks(projectId: string, threads: ThreadRecord[]): number {
  const { baseUrl } = useCore()
  const { data: saved = [] } = useJobs(true, projectId)
  const live = useRunsStore((runs) => runs.jobs)
  // Looks only at the project's own chats; agents running in other projects don't count.
  const agents = useRunsStore((runs) => threads.filter(({ id }) => runs.runsByThread[id]).length)
  // Saved and live jobs are brought together before the active ones are counted. One running job
  // and one chat with an agent at work give 2.
  return projectJobs(projectId, saved, live, baseUrl).filter(jobIsActive).length + agents
}

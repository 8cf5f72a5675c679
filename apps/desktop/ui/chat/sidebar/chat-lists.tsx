/*
 * Turns the loaded chats and projects into the sidebar's sections and draws them as lists. The
 * grouping functions work on the loaded data, while folding is owned by the caller and passed in
 * as `folds`. The rows and project groups report back through callbacks, which either change a
 * chat or set the local state that opens a dialog. A `Section` gets its rows twice, as data for
 * the arrow keys and as drawn items, and hands its children the key of the row at which Tab stops.
 * Both must therefore have the same keys and the same order.
 */
import type { ThreadRecord } from '@orvenix/model/threads'
import { type ReactNode, useMemo, useState } from 'react'
import { useProjects } from '../../../data/accessors/projects.ts'
import { useThreadMutations, useThreads } from '../../../data/accessors/threads.ts'
import { IconButton } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import type { Row } from '../../kit/lists/rows.ts'
import { useRows } from '../../kit/lists/use-rows.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { openProject } from '../../state/opening.ts'
import { type ProjectAction, SCREENS } from '../../state/screens.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { useBranchThread } from './branch-thread.ts'
import { ChatRow } from './chat-row.tsx'
import { DeleteChatDialog } from './delete-chat-dialog.tsx'
import type { Folds } from './folds.ts'
import { ProjectGroup } from './project-group.tsx'
import { groupThreadsByProject, type SidebarGroup, sidebarRows, sidebarSections } from './sidebar-groups.ts'

interface Props {
  /** The text in the find box. */
  find: string
  /** The project to which the list is limited. */
  onlyProjectId: string | null
  /**
   * Asked and set with the keys of the groups, which also serve as project ids here.
   */
  folds: Folds
  onOpenProject?: ((projectId: string) => void) | undefined
}

/** All chats, by project. */
export function ChatLists({ find, onlyProjectId, folds, onOpenProject }: Props) {
  const { data: threads, isError } = useThreads()
  const projects = useProjects()
  const pinnedProjectIds = useUiStore((ui) => ui.pinnedProjectIds)
  // The error of a failed change stays until `forgetPatch` resets it, which the notice does when
  // it is dismissed.
  const { mutate: patch, error: patchError, reset: forgetPatch } = useThreadMutations().patch
  const branch = useBranchThread()
  // Kept here because `useBranchThread` hands out just the function: a failure shows up nowhere
  // but in its rejected promise.
  const [branchError, setBranchError] = useState<unknown>(null)
  // The chat that the delete dialog asks about. Null means that no dialog is open.
  const [doomed, setDoomed] = useState<ThreadRecord | null>(null)
  const [projectAction, setProjectAction] = useState<ProjectAction | null>(null)
  const [isCreating, setCreating] = useState(false)

  const sections = useMemo(() => {
    // Without a limit this lets all chats through. While the chats are loading it gives undefined,
    // which counts as an empty list below.
    const listed = threads?.filter(({ projectId }) => !onlyProjectId || projectId === onlyProjectId)
    const groups = groupThreadsByProject(listed ?? [], projects.data ?? [])
    // Limiting the chats is not enough, because groups come from the list of projects, too.
    // Limited to project A, project B would otherwise remain as a group without chats. Groups of
    // another kind than 'project' pass.
    const shown = groups.filter(
      ({ kind, projectId }) => !onlyProjectId || kind !== 'project' || projectId === onlyProjectId,
    )
    return sidebarSections(shown, pinnedProjectIds)
  }, [threads, projects.data, pinnedProjectIds, onlyProjectId])
  const { pinnedProjects, pinnedChats, chats } = sections

  // `ChatRow` is memoised, so this object has to stay the same between renders. A new one each
  // time would draw all the rows again whenever a dialog opens or a project folds.
  const actions = useMemo(
    () => ({
      patch,
      branch: (thread: ThreadRecord) => {
        // Takes away the notice of an earlier failure before the next attempt.
        setBranchError(null)
        void branch(thread).catch(setBranchError) // the open chat stays
      },
      remove: setDoomed,
    }),
    [patch, branch],
  )
  // `stop` may be the key of a project or of a chat, or undefined. At most the row with that very
  // id can be reached by Tab.
  const chatRows = (listed: ThreadRecord[], stop: string | undefined) =>
    listed.map((thread) => (
      <li key={thread.id}>
        <ChatRow thread={thread} actions={actions} isStop={thread.id === stop} />
      </li>
    ))

  // A failed branch hides a failed change, and the title of the notice follows the same order.
  const failure = branchError ?? patchError
  // Clears both errors. If the branch error alone went, an older patch error would appear in its
  // place.
  const forgetFailure = () => {
    setBranchError(null)
    forgetPatch()
  }

  // Text in the find box shows the groups as open without touching the folds, so the user's own
  // choices are back once the box is empty. Spaces alone don't count as text.
  const isFinding = find.trim() !== ''
  const isOpen = ({ key }: SidebarGroup) => isFinding || folds.isOpen(key)
  // Says nothing while the chats are loading or have failed to load, as a note above the sections
  // tells that already. One pinned chat of the project is enough for the hint at Pinned, and this
  // comes before the other two texts.
  const emptyText = ({ projectId }: SidebarGroup) => {
    if (!threads || isError) return null
    if (pinnedChats.some((thread) => thread.projectId === projectId)) return 'Chats are in Pinned'
    return isFinding ? 'No matching chats' : 'No chats'
  }
  // Hands the same `stop` to the group and to its chats, since the rows of projects and chats form
  // one list for the keyboard.
  const projectGroups = (listed: SidebarGroup[], stop: string | undefined) =>
    listed.map((group) => (
      <ProjectGroup
        key={group.key}
        projectId={group.key}
        title={group.title}
        isOpen={isOpen(group)}
        isStop={group.key === stop}
        onFold={(isOpen) => folds.set(group.key, isOpen)}
        onOpenProject={onOpenProject}
        onAction={setProjectAction}
      >
        {group.threads.length > 0 ? <ul>{chatRows(group.threads, stop)}</ul> : <Note>{emptyText(group)}</Note>}
      </ProjectGroup>
    ))

  // A screen may be absent; its dialog is then left out, and for `createProject` the button as
  // well. The capitals are needed, as JSX takes a lower-case tag for an HTML element.
  const { createProject: CreateProjectDialog, projectAction: ProjectActionDialog } = SCREENS
  // Pinned projects count, too: with one pinned and no others the section stays empty, but doesn't
  // claim that there are no projects. Nor does it while they are loading or after a failure.
  const noProjects = projects.isSuccess && pinnedProjects.length + sections.projects.length === 0
  return (
    <>
      {failure !== null && (
        <ErrorNotice
          error={failure}
          title={branchError === null ? 'Could not change this chat' : 'Could not branch this chat'}
          onDismiss={forgetFailure}
        />
      )}
      {isError ? <Note>Could not load chats</Note> : !threads && <Note>Loading...</Note>}
      {pinnedProjects.length + pinnedChats.length > 0 && (
        <Section title="Pinned" rows={sidebarRows(pinnedProjects, pinnedChats, isOpen)} onFold={folds.set}>
          {(stop) => (
            <>
              {projectGroups(pinnedProjects, stop)}
              {chatRows(pinnedChats, stop)}
            </>
          )}
        </Section>
      )}
      <Section
        title={onlyProjectId ? 'This project' : 'Projects'}
        rows={sidebarRows(sections.projects, [], isOpen)}
        onFold={folds.set}
        tool={
          !onlyProjectId &&
          CreateProjectDialog && (
            <IconButton title="New project" size="xs" className="text-muted" onClick={() => setCreating(true)}>
              <Icon name="plus" width={16} height={16} />
            </IconButton>
          )
        }
      >
        {(stop) =>
          noProjects ? (
            <li>
              <Note>No projects yet.</Note>
            </li>
          ) : (
            projectGroups(sections.projects, stop)
          )
        }
      </Section>
      {chats.length > 0 && (
        <Section title="Chats" rows={sidebarRows([], chats, isOpen)} onFold={folds.set}>
          {(stop) => chatRows(chats, stop)}
        </Section>
      )}

      {doomed && <DeleteChatDialog thread={doomed} onClose={() => setDoomed(null)} />}
      {projectAction && ProjectActionDialog && (
        <ProjectActionDialog project={projectAction} onClose={() => setProjectAction(null)} />
      )}
      {isCreating && CreateProjectDialog && (
        <CreateProjectDialog
          onClose={() => setCreating(false)}
          onCreated={(projectId) => {
            openProject(projectId)
            setCreating(false)
          }}
        />
      )}
    </>
  )
}

export const Note = ({ children }: { children: ReactNode }) => (
  <p className="px-2 py-1.5 text-sm text-muted">{children}</p>
)

interface SectionProps {
  title: string
  tool?: ReactNode
  /**
   * In the order in which `children` draws them, because `onFold` finds the key by its index here.
   */
  rows: Row[]
  onFold: Folds['set']
  /** Gets the key of the row at which the Tab key stops. */
  children: (stop: string | undefined) => ReactNode
}

function Section({ title, tool, rows, onFold, children }: SectionProps) {
  const activeProjectId = useUiStore((ui) => ui.activeProjectId)
  const activeThreadId = useUiStore((ui) => ui.activeThreadId)
  // Prefers the open chat, and takes its project if the chat has no row in this section. With chat
  // c1 open in project p1, rows p1 and c1 give c1, and p1 alone gives p1. If neither is here,
  // nothing is chosen.
  const active = [activeThreadId, activeProjectId].find((id) => rows.some(({ key }) => key === id))
  // `stop` is an index in `rows`. In an empty section it finds no row, and the children get
  // undefined as their key.
  const { bodyRef, stop, handlers } = useRows<HTMLUListElement>({
    rows,
    chosen: active ? [active] : [],
    onFold: (index, isOpen) => onFold(rows[index]!.key, isOpen),
  })
  return (
    <section aria-label={title} className="mb-2">
      <div className="flex h-8 items-center justify-between px-2 text-muted">
        <h2 className="text-xs">{title}</h2>
        {tool}
      </div>
      <ul ref={bodyRef} {...handlers}>
        {children(rows[stop]?.key)}
      </ul>
    </section>
  )
}

/*
 * Turns flat lists of threads and projects into what the sidebar shows. Grouping comes first and
 * puts each unarchived thread into exactly one group. The groups then go either to the split into
 * pinned and other sections or to the title search, and both sort projects by the same comparison.
 * Rows for the keyboard are built from projects and chats that are already in order. The inputs
 * are left as they are, since sorting works on copies.
 */
import { compareTexts, compareTitles } from '@orvenix/common/collate'
import type { ProjectSummary } from '@orvenix/model/projects'
import type { ThreadRecord } from '@orvenix/model/threads'
import type { Row } from '../../kit/lists/rows.ts'

export interface SidebarGroup {
  /** The project's id, or the kind of the other groups. */
  key: string
  title: string
  kind: 'pinned' | 'unassigned' | 'project'
  projectId?: string
  threads: ThreadRecord[]
}

export interface SidebarSections {
  pinnedProjects: SidebarGroup[]
  projects: SidebarGroup[]
  pinnedChats: ThreadRecord[]
  /** Those without a project. */
  chats: ThreadRecord[]
}

/**
 * A title of nothing but spaces counts as missing, so '  ' becomes 'Untitled'.
 */
export const threadTitle = ({ title }: Pick<ThreadRecord, 'title'>): string => title.trim() || 'Untitled'

/** The chats of each project. Archived ones are only found by searching. */
export function groupThreadsByProject(
  threads: readonly ThreadRecord[],
  projects: readonly Pick<ProjectSummary, 'id' | 'name'>[],
): SidebarGroup[] {
  const pinned: SidebarGroup = { key: 'pinned', title: 'Pinned', kind: 'pinned', threads: [] }
  const unassigned: SidebarGroup = { key: 'unassigned', title: 'Chats', kind: 'unassigned', threads: [] }
  const byProject = new Map<string, SidebarGroup>()
  // Finds the group of a project or creates it. The title matters only on creation, so a later
  // call without one doesn't overwrite a known name.
  const groupOf = (projectId: string, title = 'Unknown project') => {
    const group = byProject.get(projectId) ?? { key: projectId, title, kind: 'project', projectId, threads: [] }
    byProject.set(projectId, group)
    return group
  }
  // Has to run before the threads are placed: otherwise a project would first be met through a
  // thread and keep the title 'Unknown project'. It also gives projects without chats a group.
  for (const { id, name } of projects) groupOf(id, name)
  for (const thread of threads) {
    if (thread.archived) continue
    // Pinned wins over the project. A project id that isn't in the list still gets a group, so its
    // chats don't vanish.
    const group = thread.pinned ? pinned : thread.projectId ? groupOf(thread.projectId) : unassigned
    group.threads.push(thread)
  }
  return [pinned, ...byProject.values(), unassigned]
}

export function sidebarSections(groups: readonly SidebarGroup[], pinnedProjectIds: readonly string[]): SidebarSections {
  const isPinned = ({ key }: SidebarGroup) => pinnedProjectIds.includes(key)
  // Sorted once, before the split, so both project sections inherit the order.
  const projects = groups.filter(({ kind }) => kind === 'project').toSorted(byTitle)
  const threadsOf = (kind: SidebarGroup['kind']) => groups.find((group) => group.kind === kind)?.threads ?? []
  return {
    pinnedProjects: projects.filter(isPinned),
    projects: projects.filter((group) => !isPinned(group)),
    pinnedChats: threadsOf('pinned').toSorted(
      (a, b) => compareTitles(threadTitle(a), threadTitle(b)) || compareTexts(a.id, b.id),
    ),
    chats: threadsOf('unassigned'),
  }
}

/** What arrow keys and letters go through: the projects, with the chats below those that are open, and the other chats. */
export function sidebarRows(
  projects: readonly SidebarGroup[],
  chats: readonly ThreadRecord[],
  isOpen: (project: SidebarGroup) => boolean,
): Row[] {
  // Level 2 is for chats below an open project, level 1 for those that stand beside the projects.
  const chatRow = (level: number) => (thread: ThreadRecord) => ({ key: thread.id, text: threadTitle(thread), level })
  return [
    ...projects.flatMap((project) => [
      { key: project.key, text: project.title, level: 1, isOpen: isOpen(project) },
      ...(isOpen(project) ? project.threads.map(chatRow(2)) : []),
    ]),
    ...chats.map(chatRow(1)),
  ]
}

/** The projects whose title holds every word of the text. */
export function searchProjectGroups(groups: readonly SidebarGroup[], text: string): SidebarGroup[] {
  // Blank text gives one empty word, which every title includes, so all projects are returned.
  const words = text.trim().toLocaleLowerCase().split(/\s+/)
  return groups
    .filter(({ kind, title }) => {
      const searched = title.toLocaleLowerCase()
      return kind === 'project' && words.every((word) => searched.includes(word))
    })
    .toSorted(byTitle)
}

/**
 * Equal titles are ordered by key, so projects of the same name don't depend on the order in which
 * they arrive.
 */
const byTitle = (a: SidebarGroup, b: SidebarGroup): number =>
  compareTitles(a.title, b.title) || compareTexts(a.key, b.key)

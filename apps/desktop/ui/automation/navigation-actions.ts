import type { ProjectSummary } from '@orvenix/model/projects'
import { projectOfScope, usePartSelection } from '../drawings/selection/part-selection.ts'
import { openProject } from '../state/opening.ts'
import { SCREENS } from '../state/screens.ts'
import { BOARD_TABS, type BoardTab, SETTINGS_SECTIONS, type SettingsSection, useUiStore } from '../state/ui-store.ts'
import { settle } from './settling.ts'
import { runtime, uiSnapshot } from './snapshot.ts'

async function settledSnapshot() {
  await settle()
  return uiSnapshot()
}

/** Opens a project by its id, name or path. The answer shows the old one where the user is first asked to close it. */
export async function selectProject(text: string) {
  const { client } = runtime()
  const project = client && projectCalled(text, await client.listProjects())
  const projectId = project?.id ?? text
  openProject(projectId)
  return { projectId, name: project?.name ?? null, ...(await settledSnapshot()) }
}

function projectCalled(text: string, projects: ProjectSummary[]): ProjectSummary {
  const project =
    projects.find(({ id }) => id === text) ??
    projects.find(({ name, path }) => name === text || path === text) ??
    projects.find(({ name }) => name.toLowerCase() === String(text).toLowerCase()) // callers send anything
  if (project) return project
  const known = projects.map(({ id, name }) => `${name} [${id}]`).join(', ') || 'none'
  throw new Error(`project not found: ${text} (known: ${known})`)
}

export async function openTab(tab: BoardTab) {
  if (!BOARD_TABS.includes(tab)) throw new Error(`unknown board tab "${tab}" (expected ${BOARD_TABS.join(', ')})`)
  useUiStore.getState().setBoardTab(tab)
  return settledSnapshot()
}

export async function openThread(threadId: string) {
  if (!threadId) throw new Error('thread id is required')
  useUiStore.getState().setActiveThread(threadId)
  return settledSnapshot()
}

/** Asks the user for the project of a new chat. */
export function newChat() {
  useUiStore.getState().setProjectPickerOpen(true)
  return settledSnapshot()
}

export async function openSettings(section?: SettingsSection | null) {
  if (section && !SETTINGS_SECTIONS.includes(section)) {
    throw new Error(`unknown settings section "${section}" (expected ${SETTINGS_SECTIONS.join(', ')})`)
  }
  // A screen that isn't there could never be closed again, and the shortcuts would stay off.
  if (SCREENS[section === 'auth' ? 'profile' : 'settings']) useUiStore.getState().setSettingsOpen(true, section)
  return settledSnapshot()
}

/** Clears the selected part of the open project, and with the event the place that was picked on its drawing. */
export async function clearSelection() {
  const projectId = useUiStore.getState().activeProjectId
  const { selection, clear } = usePartSelection.getState()
  if (selection && projectOfScope(selection.scope) === projectId) clear(selection.scope)
  window.dispatchEvent(new CustomEvent('orvenix-clear-selection', { detail: { projectId } }))
  return { projectId, selectedComponent: null, ...(await settledSnapshot()) }
}

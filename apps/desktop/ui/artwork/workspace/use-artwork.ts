/*
 * Creates one artwork workspace for a component and keeps it supplied with what the project
 * queries report. The workspace is opened in an effect, a newly made project is recorded as
 * visited, and changes in files or board sources are passed on through setProject. Data flows from
 * the queries into the workspace, and the component gets the same workspace object on each render.
 */
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useArtworkCore, useProjectRefresh } from '../../../data/accessors/artwork.ts'
import { recentProjectsKey } from '../../../data/accessors/project-threads.ts'
import { useBoardSources, useProject } from '../../../data/accessors/projects.ts'
import { useCoreIdentity } from '../../../data/accessors/service.ts'
import { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import { fileVersion } from '../../../data/inspections/file-version.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { ArtworkWorkspace } from './artwork-workspace.ts'
import { createArtworkWorkspace } from './create-workspace.ts'
import { ART_DRAFT_PATH } from './project-draft.ts'

/**
 * Needs a name before the extension and accepts subfolders and upper case: "sketches/a/b.JPG"
 * fits, "sketches/.png" doesn't.
 */
const SKETCH = /^sketches\/.+\.(?:png|jpe?g|webp|gif)$/is

/** The artwork of a project, or of none, for as long as the component is shown. Another project needs another component. */
export function useArtworkWorkspace(projectId: string | null): ArtworkWorkspace {
  const core = useArtworkCore()
  const refreshProject = useProjectRefresh()
  const { run: runTool } = useRunTool()
  // The initializer runs for the first render only, so a later projectId wouldn't reach this
  // workspace.
  const [workspace] = useState(() => createArtworkWorkspace({ core, projectId, runTool, refreshProject }))
  // What open returns becomes the effect's cleanup.
  useEffect(() => workspace.open(), [workspace])

  // Home shows it first, as it would if it had been opened.
  const { data: coreId } = useCoreIdentity()
  const made = useStore(workspace.view, (state) => state.madeProject)
  useEffect(() => {
    if (made) useUiStore.getState().recordProjectVisit(recentProjectsKey(coreId, core.baseUrl), made)
  }, [made, coreId, core.baseUrl])

  const { data: project } = useProject(projectId)
  const sources = useBoardSources(projectId)
  const boardsFailed = isUnreadable(sources)
  // Until the sources have data, mode is undefined and isSingleBoard therefore false.
  const { isFetching: isCheckingBoards, data: { mode } = {} } = sources
  useEffect(() => {
    // A project that hasn't loaded counts as one without files, so the sketches are empty and
    // existingBoard is false until the effect runs again.
    const paths = project?.files.map(({ path }) => path) ?? []
    workspace.setProject({
      name: project?.name,
      sketches: paths.filter((path) => SKETCH.test(path)),
      existingBoard: paths.includes('board.kicad_pcb'),
      isSingleBoard: mode === 'single',
      isCheckingBoards,
      boardsFailed,
      draftVersion: fileVersion(project?.files ?? [], ART_DRAFT_PATH),
    })
  }, [workspace, project, mode, isCheckingBoards, boardsFailed])
  return workspace
}

/*
 * Ties each board action to a tool, the tab where the result shows and a function that builds the
 * tool's arguments. The run takes the open project from the UI store, switches the tab, asks the
 * reader about the board sources, then builds the arguments and calls the tool. A rejected read or
 * run passes to the caller, as does an error made from the tool's own reply.
 */
import { SCHEMATIC_PATH } from '@orvenix/model/project-files'
import type { useProjectReader } from '../../../data/accessors/projects.ts'
import type { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { toolFailure } from '../../../data/inspections/tool-reply.ts'
import { laserStencilArguments, stencilArguments } from '../../outputs/exports/run-arguments.ts'
import { drcArguments, routeArguments } from '../../routing/runs/run-arguments.ts'
import { type BoardTab, useUiStore } from '../../state/ui-store.ts'

export type BoardAction = 'routeBoard' | 'runDrc' | 'renderBoard' | 'exportStencil' | 'exportLaserStencil'

type ProjectReader = ReturnType<typeof useProjectReader>

/** The tool that each action runs, and the view in which its result appears. */
export const BOARD_ACTIONS: Record<
  BoardAction,
  { tab: BoardTab; tool: string; args: (projectId: string, reader: ProjectReader) => object | Promise<object> }
> = {
  routeBoard: { tab: 'cinema', tool: 'route', args: (projectId) => routeArguments(projectId) },
  runDrc: {
    tab: 'drc',
    tool: 'drc',
    // Whether a schematic exists is known only from the project's file list, so these arguments
    // have to be awaited.
    async args(projectId, reader) {
      const { files } = await reader.getProject(projectId)
      return drcArguments(
        projectId,
        files.some(({ path }) => path === SCHEMATIC_PATH),
      )
    },
  },
  renderBoard: { tab: 'renders', tool: 'render', args: (projectId) => ({ projectId }) },
  exportStencil: {
    tab: 'files',
    tool: 'stencil',
    // The thickness is read when the action runs, not when this table is built, so the latest
    // setting counts; a project without one passes undefined.
    args: (projectId) => stencilArguments(projectId, useUiStore.getState().stencilThicknessByProject[projectId]),
  },
  exportLaserStencil: {
    tab: 'files',
    tool: 'export_laser_stencil',
    args: (projectId) => laserStencilArguments(projectId),
  },
}

/**
 * Shows the view and runs the tool; fails with its reason when it refuses. Where a project has several boards, the view lets
 * the user choose one first.
 */
export async function runBoardAction(
  action: BoardAction,
  reader: ProjectReader,
  run: ReturnType<typeof useRunTool>['run'],
): Promise<void> {
  // Without an open project the action ends quietly, before any tab changes.
  const { activeProjectId: projectId, setBoardTab } = useUiStore.getState()
  if (!projectId) return
  const { tab, tool, args } = BOARD_ACTIONS[action]
  // Comes before the first await, so the view is already there if a later step stops or fails.
  setBoardTab(tab)
  const { mode } = await reader.inspectBoardSources(projectId)
  // Any other mode, such as `assembly`, ends without a run and without an error.
  if (mode !== 'single') return
  const failure = toolFailure(await run(tool, await args(projectId, reader)))
  if (failure !== null) throw new Error(failure)
}

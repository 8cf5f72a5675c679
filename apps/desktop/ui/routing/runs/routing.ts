import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { PCB_PATH, PCB_SVG_PATH } from '@orvenix/model/project-files'
import { useEffect, useState } from 'react'
import { certain } from '../../../data/accessors/certain.ts'
import { useProject } from '../../../data/accessors/projects.ts'
import { routeRunIsActive, useRouters } from '../../../data/accessors/routing.ts'
import { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { toolFailure } from '../../../data/inspections/tool-reply.ts'
import { useBoardWork } from '../../state/board-work.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useCinemaStore } from '../playback/playback.ts'
import { DEFAULT_ROUTER, optionOfRun, routerPickerOptions } from './router-options.ts'
import { routeArguments } from './run-arguments.ts'
import { runFailureText } from './run-text.ts'
import { useShownRun } from './shown-run.ts'

/** The board that a routing view is about. Another one gets a view of its own. */
export interface RoutedBoard {
  projectId: string
  /** Whether it is certain which board that is. */
  scopeReady: boolean
  /** For a member of an assembly, with its PCB's digest and its name. */
  board?: BoardSourceSelection | undefined
  sourceSha256?: string | undefined
  sourceName?: string | undefined
  /** What the paths of its files begin with. */
  prefix?: string
}

export type Routing = ReturnType<typeof useRouting>

/** Everything that can be done with a board's routing, and how it stands. */
export function useRouting(routed: RoutedBoard) {
  const { projectId, scopeReady, sourceSha256, prefix = '' } = routed
  const [board] = useState(routed.board) // the same as long as the view stands, though its record is made anew
  const project = useProject(projectId)
  const routers = useRouters()
  const [routerId, chooseRouter] = useState(DEFAULT_ROUTER)
  const [isApplying, setApplying] = useState(false)
  const starting = useRunTool()
  const cancelling = useRunTool()
  /** The newest run when the last one was started. */
  const [earlier, setEarlier] = useState<string>()
  const isStarting = starting.state.status === 'running'
  const shown = useShownRun(projectId, board, isStarting)
  const { run, runs, history, record } = shown

  const isRunning = run !== undefined && routeRunIsActive(run)
  const isBusy = isApplying || isStarting || isRunning || runs.some(routeRunIsActive)
  useEffect(() => {
    useBoardWork.setState({ isBusy })
    return () => useBoardWork.setState({ isBusy: false })
  }, [isBusy])

  const options = routerPickerOptions(routers.data?.routers ?? [], routers.data?.preferredRouter)
  const router = options.find(({ id }) => id === routerId)
  const files = project.data?.files ?? []
  const has = (path: string) => files.some((file) => file.path === prefix + path)
  const isSettled = [routers, project, history].every((query) => certain<unknown>(query) !== undefined)
  const canStart = scopeReady && has(PCB_PATH) && isSettled && router?.disabled === false && !isBusy

  const refreshRuns = () => Promise.all([record.refetch(), history.refetch()])
  return {
    ...routed,
    ...shown,
    board,
    prefix,
    project,
    routers,
    options,
    router,
    chooseRouter,
    isRunning,
    isBusy,
    /** Whether other work on the board may begin. */
    isFree: scopeReady && !isBusy,
    isApplying,
    setApplying,
    canStart,
    hasPcb: has(PCB_PATH),
    hasDrawing: has(PCB_SVG_PATH),
    failure: runFailureText(run),
    routerIsOff: optionOfRun(options, run?.router)?.disabled === true,
    /** Why no run has begun. One that has tells itself why it has stopped. */
    startError: runs[0]?.id === earlier ? toolFailure(starting.state) : null,
    cancelError: isRunning ? toolFailure(cancelling.state) : null,
    /** Only while there is a run that the core service can stop. */
    cancelState:
      !isRunning || !cancelling.manifest?.some(({ name }) => name === 'route_cancel')
        ? null
        : cancelling.state.status === 'running' || run.status === 'cancel_requested' || run.status === 'cancelling'
          ? ('pending' as const)
          : ('possible' as const),

    /** The call lasts as long as the run. */
    startRouting: async () => {
      if (!canStart || !isActiveProject(projectId)) return
      useCinemaStore.getState().goLive()
      setEarlier(runs[0]?.id)
      const member = board && sourceSha256 ? { board, expectedSourceSha256: sourceSha256 } : null
      await starting.run('route', routeArguments(projectId, member, routerId === DEFAULT_ROUTER ? null : routerId))
      await history.refetch()
    },
    cancel: async () => {
      if (!run || !isActiveProject(projectId)) return
      await cancelling.run('route_cancel', { projectId, ...(board && { board }), runId: run.id })
      await refreshRuns()
    },
    /** After a candidate has become the saved board. */
    refreshAll: async () => {
      await Promise.all([refreshRuns(), project.refetch()])
    },
  }
}

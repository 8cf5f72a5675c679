/*
 * Turns events of the core service into changes of the query cache and the runs store. What an
 * event carries itself, such as text, a title or a session, is written at once; for what it only
 * announces, the queries are refreshed and fetch the rest. Pieces of a message find their thread
 * through `threadByRun`, so `agent.started` has to come before them, while requests to the user
 * bring their thread along.
 */
import type { CoreEvent } from '@orvenix/model/events'
import type { MessageRecord } from '@orvenix/model/threads'
import type { RouteFrame, RouteMeta, RouteResult, RouteStatic } from '@orvenix/model/routing'
import type { SchematicFocus } from '@orvenix/model/schematic-focus'
import type { QueryClient } from '@tanstack/react-query'
import { setAuthState } from './auth-store.ts'
import { applyChange, forgetEarlyChanges } from './message-changes.ts'
import {
  appendDelta,
  appendPart,
  patchMessage,
  patchRequestPart,
  patchRunMessage,
  patchThreadCaches,
  upsertRequestPart,
} from './messages.ts'
import type { ProjectChanges } from './project-changes.ts'
import {
  allRouteRunsKey,
  cloudKey,
  doctorKey,
  finishItKey,
  jobsKey,
  messagesKey,
  projectDataKey,
  refresh,
  refreshThread,
  remoteKey,
  routeRunKey,
  routersKey,
  settingsKey,
  threadKey,
  threadsKey,
  writeAnswer,
} from './query-keys.ts'
import { useRunsStore } from './runs-store.ts'

/** Shows a routing run while it happens. */
export interface RouteSink {
  ingest: (line: RouteMeta | RouteStatic | RouteFrame) => void
  setDone: (result: RouteResult) => void
}

/**
 * What an event needs besides itself. Without `route` or `onSchematicFocus` the events for them
 * pass, though the lists of routing runs are still refreshed.
 */
export interface EventContext {
  cache: QueryClient
  /** The base URL of the core service that sends the events. */
  baseUrl: string
  projectChanges: Pick<ProjectChanges, 'add'>
  route?: RouteSink
  onSchematicFocus?: (focus: SchematicFocus) => void
}

/** Applies one event to the caches and stores. The page also gets topics that no screen follows: they pass. */
export function handleCoreEvent(event: CoreEvent, context: EventContext): void {
  const { cache, baseUrl } = context
  // The state at this moment: what the calls below change in the store doesn't show in it.
  const runs = useRunsStore.getState()
  /** Changes the message that a run writes. A run that the page hasn't seen start arrives with the next fetch. */
  const write = (
    { runId, messageId, revision }: { runId: string; messageId: string; revision?: number },
    apply: (message: MessageRecord) => MessageRecord,
  ) => {
    // Deltas and tool parts name only the run, and the store knows its thread.
    const threadId = runs.threadByRun[runId]
    if (threadId) patchMessage(cache, { threadId, runId, messageId }, { revision, apply })
  }
  /** The same for a request to the user, which doesn't name the message in which it stands. */
  const writeRequest = (
    { threadId, runId, revision }: { threadId: string; runId: string; revision?: number },
    apply: (message: MessageRecord) => MessageRecord,
  ) => {
    // The event gives the run but no message id, so the message is looked up by the run, and the
    // revision goes to `applyChange` here instead of to `patchMessage`.
    patchRunMessage(cache, threadId, runId, (message) => applyChange(message, { revision, apply }))
    refresh(cache, threadKey(threadId))
  }

  switch (event.topic) {
    case 'agent.started': {
      const { runId, threadId, agentId, ts } = event
      // The run starts at the time of the event, not of its arrival, so one that is sent again
      // after a break keeps its start.
      return runs.startRun({ runId, threadId, agentId, startedAt: ts })
    }
    case 'agent.delta':
      return write(event, (message) => appendDelta(message, event.part, event.delta))
    case 'agent.tool_use': {
      const { id, name, input } = event
      return write(event, (message) => appendPart(message, { type: 'tool_use', id, name, input }))
    }
    case 'agent.tool_result': {
      const { id, output, isError } = event
      const part = { type: 'tool_result' as const, id, output, ...(isError !== undefined && { isError }) }
      return write(event, (message) => appendPart(message, part))
    }
    case 'agent.usage': {
      const { inputTokens, outputTokens, costUsd } = event
      // An event with only `outputTokens: 50` is passed on as just that, without undefined for the
      // others.
      return runs.setRunUsage(event.runId, given({ inputTokens, outputTokens, costUsd }))
    }
    case 'agent.error':
      return runs.setRunError(event.runId, event.message)
    case 'agent.done':
      runs.endRun(event.runId)
      // Read anew, since `runs` still holds the run that has just ended: with it the count would
      // be 1 even after the last run, and `forgetEarlyChanges` would not be called.
      if (Object.keys(useRunsStore.getState().runsByThread).length === 0) forgetEarlyChanges()
      return refreshThread(cache, event.threadId)

    case 'agent.approval_requested': {
      const { requestId, tool, input, summary, forChat } = event
      const about = { requestId, tool, input, summary, ...(forChat && { forChat }) }
      const part = { type: 'approval', ...about, decision: 'pending' } as const
      return writeRequest(event, (message) => upsertRequestPart(message, part))
    }
    case 'agent.approval_resolved': {
      const { requestId, decision, by } = event
      // A part of another type stays as it is, also when its `requestId` fits.
      return writeRequest(event, (message) =>
        patchRequestPart(message, requestId, (part) =>
          part.type === 'approval' ? { ...part, decision, ...(by && { by }) } : part,
        ),
      )
    }
    case 'agent.input_requested': {
      const { requestId, question, options } = event
      const part = { type: 'question', requestId, question, ...(options && { options }), answer: null } as const
      return writeRequest(event, (message) => upsertRequestPart(message, part))
    }
    case 'agent.input_resolved': {
      const { requestId, answer } = event
      return writeRequest(event, (message) =>
        patchRequestPart(message, requestId, (part) => (part.type === 'question' ? { ...part, answer } : part)),
      )
    }

    case 'job.started': {
      const { jobId, kind, projectId, ts } = event
      // The event doesn't say which core service runs the job, so the address that it came from is
      // noted.
      runs.upsertJob({
        jobId,
        endpoint: baseUrl,
        kind,
        status: 'running',
        startedAt: ts,
        ...(projectId && { projectId }),
      })
      return refresh(cache, jobsKey)
    }
    case 'job.progress':
      return runs.patchJob(event.jobId, given({ progress: event.progress, note: event.note }))
    case 'job.done':
      // Sets the progress to 1, since the last `job.progress` may have stopped short of it.
      runs.patchJob(event.jobId, { status: 'done', result: event.result, progress: 1 })
      return refresh(cache, jobsKey)
    case 'job.failed':
      runs.patchJob(event.jobId, { status: 'failed', error: event.error })
      return refresh(cache, jobsKey)
    case 'job.cancelled':
      runs.patchJob(event.jobId, { status: 'cancelled' })
      return refresh(cache, jobsKey)

    case 'route.meta':
      // `route.meta` and `route.done` refresh the list of runs. Frames go to the sink alone: each
      // of them would otherwise cause a fetch.
      context.route?.ingest(event.meta)
      return refresh(cache, allRouteRunsKey)
    case 'route.static':
      return context.route?.ingest(event.static)
    case 'route.frame':
      return context.route?.ingest(event.frame)
    case 'route.done':
      context.route?.setDone(event.result)
      return refresh(cache, allRouteRunsKey, routeRunKey(event.result.runId))

    case 'project.changed':
      return context.projectChanges.add(event.projectId, event.paths)
    case 'project.schematic_focus':
      return context.onSchematicFocus?.(event.focus)

    case 'thread.created':
      return refresh(cache, threadsKey)
    case 'thread.updated': {
      const { threadId, title } = event
      // Without a title something else about the thread has changed, and the refresh alone brings
      // it. With one, the caches have the new name before the fetch ends.
      if (title !== undefined) patchThreadCaches(cache, threadId, (thread) => ({ ...thread, title }))
      return refreshThread(cache, threadId)
    }
    case 'thread.deleted':
      // Null takes the thread out of the cached lists before the fetch below has answered.
      patchThreadCaches(cache, event.threadId, () => null)
      // Not removed: a window that shows the chat has to learn that it is gone.
      for (const queryKey of [threadKey(event.threadId), messagesKey(event.threadId)])
        void cache.resetQueries({ queryKey })
      return refresh(cache, threadsKey)

    case 'auth.state':
      return setAuthState(cache, event.state)

    case 'finish_it.done':
    case 'finish_it.started':
    case 'finish_it.progress':
    case 'finish_it.milestone':
    case 'finish_it.stopped':
    case 'finish_it.failed':
      // All six events carry the session, so it is written as the answer and needs no fetch of its
      // own.
      writeAnswer(cache, finishItKey(event.session.projectId), event.session)
      if (event.topic === 'finish_it.done') {
        // Not only refreshed: what an earlier run has left to do says nothing of this one.
        void cache.resetQueries({ queryKey: projectDataKey('finish-it-needs-work', event.session.projectId) })
      }
      return refreshThread(cache, event.session.threadId)

    case 'settings.changed':
      return refresh(cache, settingsKey, routersKey, doctorKey, remoteKey)

    case 'cloud.changed':
      return refresh(cache, cloudKey)

    // A topic that isn't named above ends here and changes nothing; `parseCoreEvent` lets such
    // topics through.
    default:
  }
}

/** Only the members that have a value: the others must not overwrite what is known. */
const given = <T extends object>(values: T): Partial<T> =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined)) as Partial<T>

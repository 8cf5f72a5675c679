import type { CoreEvent } from '@orvenix/model/events'
import type { SchematicFocus } from '@orvenix/model/schematic-focus'
import { type QueryClient, useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { resetCloudAccountCache, useAuthStore } from './auth-store.ts'
import type { CoreClient } from './client.ts'
import type { SseStatus } from './event-stream.ts'
import { handleCoreEvent, type RouteSink } from './events.ts'
import { syncLiveJobs, syncLiveRuns } from './live-runs.ts'
import { ProjectChanges } from './project-changes.ts'
import { askAgainWhenRegained } from './regained.ts'
import { messagesKey, refresh, refreshEverything } from './query-keys.ts'

/** All that the page follows, in one subscription. */
export const EVENT_TOPICS = [
  'agent.*',
  'route.*',
  'job.*',
  'project.*',
  'thread.*',
  'auth.*',
  'core.*',
  'finish_it.*',
  'settings.*',
  'cloud.*',
]

export interface EventTargets {
  route?: RouteSink
  onSchematicFocus?: (focus: SchematicFocus) => void
  /** Takes the place of the client's own subscription. */
  subscribe?: (
    topics: readonly string[],
    onEvent: (event: CoreEvent) => void,
    onStatus: (status: SseStatus) => void,
  ) => { close: () => void }
}

/** After a break, events may be missing: everything that is shown has to be read again. */
export const resyncOnStatus = (hasBegun: boolean, status: SseStatus): boolean => hasBegun && status === 'open'

/** Asks until nothing has changed: a run can end while the answer that names it is on its way. */
async function followLiveRuns(client: CoreClient, cache: QueryClient): Promise<void> {
  const threadIds = await syncLiveRuns(client)
  for (const threadId of threadIds) refresh(cache, messagesKey(threadId))
  if (threadIds.length > 0) await followLiveRuns(client, cache)
}

/** Applies the core service's events to the connection's caches for as long as the caller is shown. */
export function useCoreEvents(
  client: CoreClient,
  onStatus: (status: SseStatus) => void,
  { route, onSchematicFocus, subscribe }: EventTargets = {},
): void {
  const cache = useQueryClient()
  useEffect(() => {
    const projectChanges = new ProjectChanges(cache)
    const context = { cache, baseUrl: client.baseUrl, projectChanges, route, onSchematicFocus }
    let hasBegun = false
    const follow = (status: SseStatus) => {
      client.news.open(status === 'open')
      if (resyncOnStatus(hasBegun, status)) void refreshEverything(cache)
      hasBegun = true // also without success: what was read until the next attempt may be out of date
      if (status === 'open') {
        void followLiveRuns(client, cache)
        void syncLiveJobs(client)
      }
      onStatus(status)
    }
    const subscription = (subscribe ?? client.subscribe.bind(client))(
      EVENT_TOPICS,
      (event) => {
        client.news.read(event)
        handleCoreEvent(event, context)
      },
      follow,
    )
    return () => {
      subscription.close()
      projectChanges.close()
      client.news.open(false)
    }
  }, [cache, client, onStatus, route, onSchematicFocus, subscribe])
}

interface CoreEventBridgeProps extends EventTargets {
  client: CoreClient
  onStatus: (status: SseStatus) => void
}

/** Stands beside the screens of a connection and shows nothing. */
export function CoreEventBridge({ client, onStatus, ...targets }: CoreEventBridgeProps): null {
  const cache = useQueryClient()
  useEffect(
    () => useAuthStore.subscribe((next, previous) => resetCloudAccountCache(cache, previous.state, next.state)),
    [cache],
  )
  useEffect(() => askAgainWhenRegained(cache, client), [cache, client])
  useCoreEvents(client, onStatus, targets)
  return null
}

import { focusManager, QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { createContext, type ReactNode, useContext, useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { type AppHost, nullHost } from '../../bridge/contract/app-host.ts'
import { useAuthStore } from './auth-store.ts'
import type { CoreClient } from './client.ts'
import { CoreEventBridge, type EventTargets } from './event-bridge.ts'
import type { SseStatus } from './event-stream.ts'
import { isLoopback } from '@orvenix/common/loopback'

/** What every screen below the provider knows of its connection to a core service. */
export interface CoreConnection {
  /** The core service's address. What is remembered of one of them doesn't hold for another. */
  baseUrl: string
  host: AppHost
  /** The state of the event stream. */
  sseStatus: SseStatus
}

const CoreContext = createContext<{ client: CoreClient; connection: CoreConnection } | null>(null)

function useCoreContext() {
  const core = useContext(CoreContext)
  if (!core) throw new Error('useCore must be used inside <CoreProvider>')
  return core
}

export const useCore = (): CoreConnection => useCoreContext().connection

/** For accessors: screens ask and change what the core service keeps through them. */
export const useCoreClient = (): CoreClient => useCoreContext().client

export interface CoreProviderProps extends EventTargets {
  client: CoreClient
  host?: AppHost
  /** Used in place of a cache of its own. */
  queryClient?: QueryClient
  children?: ReactNode
}

/** Holds one connection: a new client starts all screens afresh, with an empty cache. */
export function CoreProvider({ client, host = nullHost, queryClient, children, ...targets }: CoreProviderProps) {
  const [connection, setConnection] = useState<{ client: CoreClient; given?: QueryClient; cache: QueryClient }>()
  const [sseStatus, setSseStatus] = useState<SseStatus>('connecting')
  const core = useMemo(
    () => ({ client, connection: { baseUrl: client.baseUrl, host, sseStatus } }),
    [client, host, sseStatus],
  )

  useLayoutEffect(() => {
    // The store outlives the connection: whoever was signed in to the last core service isn't yet to this one.
    useAuthStore.getState().setState(null)
    // oxlint-disable-next-line react/set-state-in-effect -- no screen may read the store before it is cleared
    setConnection({ client, given: queryClient, cache: queryClient ?? createQueryClient(client.baseUrl) })
  }, [client, queryClient])

  useEffect(watchFocus, [])

  // Nothing is shown until the connection is set up, so no screen ever sees a mixture of two of them.
  if (connection?.client !== client || connection.given !== queryClient) return null
  return (
    <QueryClientProvider client={connection.cache}>
      <CoreContext value={core}>
        <CoreEventBridge client={client} onStatus={setSseStatus} {...targets} />
        {children}
      </CoreContext>
    </QueryClientProvider>
  )
}

// By itself the library only notices when the window is covered as a whole, not when it stands beside another one.
const watchFocus = () =>
  focusManager.setEventListener((onFocus) => {
    const notice = () => onFocus()
    window.addEventListener('focus', notice)
    document.addEventListener('visibilitychange', notice)
    return () => {
      window.removeEventListener('focus', notice)
      document.removeEventListener('visibilitychange', notice)
    }
  })

function createQueryClient(baseUrl: string): QueryClient {
  // This computer's own core service answers without any network, too.
  const networkMode = isLoopback(baseUrl) ? 'always' : 'online'
  return new QueryClient({
    defaultOptions: {
      queries: { networkMode, retry: 1, staleTime: 5000, refetchOnWindowFocus: false },
      // Without a network the user learns at once that nothing was done: what waited for one could meet something else by then.
      mutations: { networkMode: 'always' },
    },
  })
}

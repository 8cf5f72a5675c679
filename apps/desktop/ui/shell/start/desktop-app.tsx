/*
 * Follows what the host says of the core service and turns it into a client. With an address and a
 * token the application is rendered around that client; without them the status screen takes its
 * place and offers a restart and the logs. The first info comes in as a prop, so the first render
 * has something to show.
 */
import { messageOf } from '@orvenix/common/message-of'
import { useEffect, useMemo, useState } from 'react'
import type { AppHost } from '../../../bridge/contract/app-host.ts'
import type { CoreInfo, DesktopBridge } from '../../../bridge/contract/channels.ts'
// oxlint-disable-next-line no-restricted-imports -- the connection of all screens begins here
import { CoreClient } from '../../../data/connection/client.ts'
import { onDemand } from '../../kit/on-demand.tsx'
import { CoreStatusScreen } from './core-status-screen.tsx'
import { OrvenixApp } from './orvenix-app.tsx'
import { sharePageRuntime } from './page-runtime.ts'
import { ThemeSync } from './theme-sync.tsx'

const HostListeners = onDemand(async () => (await import('../bridges/host-listeners.tsx')).HostListeners)

interface Props {
  bridge: DesktopBridge
  host: AppHost
  /** What the host has said of the core service already. */
  firstInfo: CoreInfo
}

/** The page in the desktop application: whenever the core service is ready, the application starts afresh with it. */
export function DesktopApp({ bridge, host, firstInfo }: Props) {
  const info = useCoreInfo(bridge, firstInfo)
  const { url, token, status } = info
  // Depends on address and token alone: a mere change of status keeps the client, a new address or
  // token makes another.
  const client = useMemo(() => (url && token ? new CoreClient({ baseUrl: url, token }) : null), [url, token])
  useEffect(() => sharePageRuntime(client, info), [client, info])

  return (
    <>
      <ThemeSync bridge={bridge} />
      {client ? (
        <OrvenixApp client={client} host={host} coreStatus={status}>
          <HostListeners bridge={bridge} />
        </OrvenixApp>
      ) : (
        <CoreStatusScreen
          status={status}
          onRestart={() => void bridge.restartCore()}
          onOpenLogs={() => void bridge.openLogs()}
        />
      )}
    </>
  )
}

/**
 * A rejected call becomes a crashed status without address or token, so its reason ends up on the
 * status screen and callers need no error handling of their own.
 */
export const askForCore = (bridge: DesktopBridge): Promise<CoreInfo> =>
  bridge
    .coreInfo()
    .catch((error: unknown) => ({ url: null, token: null, status: { state: 'crashed', message: messageOf(error) } }))

function useCoreInfo(bridge: DesktopBridge, firstInfo: CoreInfo): CoreInfo {
  const [info, setInfo] = useState(firstInfo)
  useEffect(() => {
    // The question below can't be called back, so an answer that comes after the cleanup is
    // dropped here.
    let isShown = true
    const follow = (next: CoreInfo) => {
      if (isShown) setInfo(next)
    }
    // Subscribed before asking, so that no change can slip through between the answer and the
    // first event.
    const unsubscribe = bridge.onCoreStatus(follow)
    void askForCore(bridge).then(follow) // it may have changed before anybody listened
    return () => {
      isShown = false
      unsubscribe()
    }
  }, [bridge])
  return info
}

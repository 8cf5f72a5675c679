import { useEffect, useMemo, useState } from 'react'
import { browserHost } from '../../../bridge/adapters.ts'
import { useShutOut } from '../../../data/accessors/remote.ts'
// oxlint-disable-next-line no-restricted-imports -- the connection of all screens begins here
import { CoreClient } from '../../../data/connection/client.ts'
import { markEnlarged } from '../../kit/fingers.ts'
import { OrvenixApp } from '../start/orvenix-app.tsx'
import { browserTarget, type BrowserTarget } from './browser-target.ts'
import { ComputersDialog, ComputersScreen } from './computers.tsx'
import { PairRoute } from './pair-route.tsx'
import type { SavedHost } from './saved-hosts.ts'
import { activeSavedHost, useSavedHosts, watchSavedHosts } from './use-saved-hosts.ts'

const currentTarget = () => browserTarget(location, activeSavedHost())

/** The page in a plain browser: the application on one of the computers that let this browser in. */
export function BrowserRoot() {
  const [target, setTarget] = useState(currentTarget)
  const [shutOutBy, setShutOutBy] = useState<string>()
  const client = useMemo(() => clientOf(target), [target])
  useEffect(watchSavedHosts, [])
  useEffect(markEnlarged, [])

  const isSaved = useSavedHosts(
    ({ saved }) => target.kind !== 'saved' || saved.hosts.some(({ host }) => host === target.host.host),
  )
  if (!isSaved) setTarget(currentTarget()) // forgotten, here or in another tab

  const connectTo = (host: SavedHost) => {
    history.replaceState(null, '', '/')
    setShutOutBy(undefined)
    setTarget({ kind: 'saved', host })
  }
  if (target.kind === 'pair') return <PairRoute onPaired={connectTo} />
  if (!client) return <ComputersScreen onSwitch={connectTo} shutOutBy={shutOutBy} />
  return (
    <OrvenixApp client={client} host={browserHost}>
      <ComputersDialog />
      {target.kind === 'saved' && (
        <ShutOut
          onShutOut={() => {
            setShutOutBy(target.host.coreName)
            setTarget({ kind: 'none' })
          }}
        />
      )}
    </OrvenixApp>
  )
}

function clientOf(target: BrowserTarget): CoreClient | null {
  if (target.kind === 'query') return new CoreClient({ baseUrl: target.url, token: target.token })
  if (target.kind === 'saved') return new CoreClient({ baseUrl: target.host.host, token: target.host.deviceToken })
  return null
}

/** Takes everything off the screen once the computer has revoked this browser. */
function ShutOut({ onShutOut }: { onShutOut: () => void }) {
  useShutOut(onShutOut)
  return null
}

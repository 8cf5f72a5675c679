import { useState } from 'react'
import { browserHost } from '../../../bridge/adapters.ts'
// oxlint-disable-next-line no-restricted-imports -- the connection of all screens begins here
import { CoreClient } from '../../../data/connection/client.ts'
import { OrvenixApp } from './orvenix-app.tsx'
import { StartCard } from './start-card.tsx'
import { ThemeSync } from './theme-sync.tsx'

/** The page in a plain browser: it works with the core service that its address names. */
export function BrowserApp() {
  const [client] = useState(clientFromLocation)
  return (
    <>
      <ThemeSync />
      {client ? (
        <OrvenixApp client={client} host={browserHost} />
      ) : (
        <StartCard>
          <p>
            This is the browser client. It attaches to a computer running Tallvine over your tailnet; nothing runs here.
          </p>
        </StartCard>
      )}
    </>
  )
}

function clientFromLocation(): CoreClient | null {
  const query = new URLSearchParams(location.search)
  const [baseUrl, token] = [query.get('core'), query.get('token')]
  return baseUrl && token ? new CoreClient({ baseUrl, token }) : null
}

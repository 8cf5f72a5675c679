import { QueryClient } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import type { AppHost } from '../apps/desktop/bridge/contract/app-host.ts'
import { CoreClient } from '../apps/desktop/data/connection/client.ts'
import { CoreProvider } from '../apps/desktop/data/connection/provider.tsx'

/**
 * For components that show files of the project "p": wraps them in a connection to a core service that has these files.
 * A number is the status with which a file is refused. The project lies in /home/ada/lamp.
 */
export function projectWith(files: Record<string, string | number>, host?: AppHost) {
  const client = new CoreClient({
    baseUrl: 'http://localhost:1',
    token: 't',
    async fetch(url) {
      const [, path] = (url as string).split('/files/')
      if (path === undefined) return Response.json({ id: 'p', path: '/home/ada/lamp', files: [] })
      const file = files[decodeURIComponent(path)] ?? 404
      if (typeof file === 'number') return new Response('{}', { status: file })
      return new Response(file, { headers: { 'content-type': path.endsWith('.html') ? 'text/html' : 'image/svg+xml' } })
    },
  })
  const queryClient = new QueryClient({ defaultOptions: { queries: { retry: false } } })
  const wrapper = ({ children }: { children: ReactNode }) => (
    <CoreProvider client={client} host={host} queryClient={queryClient} subscribe={() => ({ close() {} })}>
      {children}
    </CoreProvider>
  )
  return { wrapper, filesChanged: () => queryClient.invalidateQueries({ queryKey: ['file'] }) }
}

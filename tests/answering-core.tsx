import { notifyManager, type QueryClient, useQueryClient } from '@tanstack/react-query'
import { type ReactNode, useLayoutEffect } from 'react'
import { vi } from 'vitest'
import type { AppHost } from '../apps/desktop/bridge/contract/app-host.ts'
import { CoreClient } from '../apps/desktop/data/connection/client.ts'
import { CoreProvider } from '../apps/desktop/data/connection/provider.tsx'

const silence = () => ({ close() {} })

/** Screens on a core service that answers as told; `requests` are those that it got, as "VERB /path". */
export function coreThat(answer: (request: string, body: unknown) => unknown, host?: AppHost) {
  const requests: string[] = []
  const client = new CoreClient({
    baseUrl: 'http://localhost:1',
    token: 't',
    async fetch(url, init) {
      const request = `${init?.method ?? 'GET'} ${(url as string).slice('http://localhost:1'.length)}`
      if (request === 'GET /later') return Response.json({})
      requests.push(request)
      const body = await answer(request, typeof init?.body === 'string' ? JSON.parse(init.body) : undefined)
      return body instanceof Response ? body.clone() : Response.json(body) // it may be the answer to several
    },
  })

  let cache: QueryClient
  function Screens({ children }: { children: ReactNode }) {
    const current = useQueryClient()
    useLayoutEffect(() => {
      cache = current
    }, [current])
    return children
  }
  const wrapper = ({ children }: { children: ReactNode }) => (
    <CoreProvider client={client} host={host} subscribe={silence}>
      <Screens>{children}</Screens>
    </CoreProvider>
  )

  return {
    client,
    requests,
    options: { wrapper },
    /** Waits until every answer given so far has reached the screens. */
    answersArrive: async () => {
      // Each asks for another answer, which takes the same way. The first may overtake those that are given at this moment.
      for (const queryKey of [['later'], ['even later']]) {
        await cache.fetchQuery({ queryKey, queryFn: () => client.request('/later'), staleTime: 0 })
      }
      await new Promise<void>((resolve) => notifyManager.schedule(resolve))
    },
    /** As when files of a project have changed. */
    filesChanged: () =>
      cache.invalidateQueries({
        predicate: ({ queryKey: [data] }) => ['file', 'project', 'project-order'].includes(data as string),
      }),
    /** As when somebody has changed what lies in the cloud. */
    cloudChanged: () => cache.invalidateQueries({ queryKey: ['cloud'] }),
  }
}

/**
 * For tests that prepare the answer to what they do next: screens that ask every few seconds would have it before. They still
 * ask when they open, when the user comes back, and after a change.
 */
export function askOnlyOnOccasion(): void {
  const setInterval = window.setInterval.bind(window)
  const often = (work: TimerHandler, ms = 0) => (ms < 1000 ? setInterval(work, ms) : 0)
  vi.spyOn(window, 'setInterval').mockImplementation(often as typeof setInterval)
}

/**
 * The same with the project "p", in /home/ada/lamp, that has these files. A number is the status with which a file is
 * refused.
 */
export const projectWith = (files: Record<string, string | number>, host?: AppHost) => {
  const { options, filesChanged } = coreThat((request) => {
    const [, path] = request.replace(/\?.*/, '').split('/files/')
    if (path === undefined) return { id: 'p', path: '/home/ada/lamp', files: [] }
    const file = files[decodeURIComponent(path)] ?? 404
    if (typeof file === 'number') return new Response('{}', { status: file })
    return new Response(file, { headers: { 'content-type': path.endsWith('.html') ? 'text/html' : 'image/svg+xml' } })
  }, host)
  return { ...options, filesChanged }
}

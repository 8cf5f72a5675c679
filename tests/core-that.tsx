/*
 * Lets screens run without a core service: the client's `fetch` notes each request and hands it to
 * the test's `answer`, and `wrapper` puts that client around the screens.
 */
import type { ReactNode } from 'react'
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
      // Noted before the answer is awaited, so a request that is still pending or fails is listed
      // too.
      requests.push(request)
      const body = await answer(request, typeof init?.body === 'string' ? JSON.parse(init.body) : undefined)
      // A Response passes through with its own status. Its body can be read only once, so `answer`
      // has to make a new one for each request.
      return body instanceof Response ? body : Response.json(body)
    },
  })
  const wrapper = ({ children }: { children: ReactNode }) => (
    <CoreProvider client={client} host={host} subscribe={silence}>
      {children}
    </CoreProvider>
  )
  return { client, requests, options: { wrapper } }
}

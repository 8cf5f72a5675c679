import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { findProgram } from '@orvenix/common/node/programs'
import { messageOf } from '@orvenix/common/message-of'
import type { TailscaleState } from '@orvenix/model/devices'
import * as z from 'zod'
import { Refusal } from '../refusal.ts'

const run = promisify(execFile)
const PATIENCE_MS = 10_000

const Status = z.object({
  Self: z.object({ TailscaleIPs: z.array(z.string()).nullish(), DNSName: z.string().nullish() }).nullish(),
  CertDomains: z.array(z.string()).nullish(),
})

const ServeStatus = z.object({
  Web: z
    .record(z.string(), z.object({ Handlers: z.record(z.string(), z.object({ Proxy: z.string().optional() })) }))
    .nullish(),
})

/** How this computer stands in its private network; null without the program. `port` is that of the remote listener. */
export async function inspectTailscale(port: number | undefined): Promise<TailscaleState | null> {
  const program = findProgram(['tailscale'])
  if (!program) return null
  const ask = async <T>(schema: z.ZodType<T>, ...args: string[]): Promise<T | undefined> => {
    try {
      return schema.parse(JSON.parse((await run(program, args, { timeout: PATIENCE_MS })).stdout))
    } catch {
      return undefined // it isn't running, or has nobody signed in
    }
  }
  const [status, serving] = await Promise.all([
    ask(Status, 'status', '--json'),
    ask(ServeStatus, 'serve', 'status', '--json'),
  ])
  const served = Object.entries(serving?.Web ?? {}).find(([, { Handlers }]) =>
    Object.values(Handlers).some(({ Proxy: to }) => port !== undefined && to?.endsWith(`:${port}`)),
  )
  return {
    ip: status?.Self?.TailscaleIPs?.[0] ?? null,
    dnsName: status?.Self?.DNSName?.replace(/\.$/, '') || null,
    httpsEnabled: (status?.CertDomains ?? []).length > 0,
    serve: served ? { port: Number(served[0].split(':').at(-1)) } : null,
  }
}

/** Has HTTPS of the private network lead to the remote listener, or ends that. */
export async function serveThroughTailscale(
  { host, port }: { host: string; port: number },
  enabled: boolean,
): Promise<void> {
  const program = findProgram(['tailscale'])
  if (!program) throw new Refusal(409, 'no_tailscale', 'Tailscale is not installed on this machine.')
  const address = `http://${host === '0.0.0.0' || host === '::' ? '127.0.0.1' : host}:${port}`
  const args = enabled ? ['serve', '--bg', '--https=443', address] : ['serve', '--https=443', 'off']
  try {
    await run(program, args, { timeout: PATIENCE_MS })
  } catch (error) {
    const { stderr } = error as { stderr?: string }
    throw new Refusal(502, 'tailscale_failed', stderr?.trim() || messageOf(error))
  }
}

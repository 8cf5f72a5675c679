import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { findProgram } from '@orvenix/common/node/programs'
import { messageOf } from '@orvenix/common/message-of'
import type { TailscaleState } from '@orvenix/model/devices'
import * as z from 'zod'
import { Refusal } from '../base/refusal.ts'

const run = promisify(execFile)
const PATIENCE_MS = 10_000
const HTTPS_PORT = 443

const Status = z.object({
  /** Only while it is "Running" anybody reaches this computer. */
  BackendState: z.string().default('Running'),
  Self: z.object({ TailscaleIPs: z.array(z.string()).nullish(), DNSName: z.string().nullish() }).nullish(),
  CertDomains: z.array(z.string()).nullish(),
})

const ServeStatus = z.object({
  Web: z
    .record(z.string(), z.object({ Handlers: z.record(z.string(), z.object({ Proxy: z.string().optional() })) }))
    .nullish(),
})

/** The application for Macs puts nothing on the search path. */
const findTailscale = () => findProgram(['tailscale', '/Applications/Tailscale.app/Contents/MacOS/Tailscale'])

async function ask<T>(program: string, schema: z.ZodType<T>, ...args: string[]): Promise<T | undefined> {
  try {
    return schema.parse(JSON.parse((await run(program, args, { timeout: PATIENCE_MS })).stdout))
  } catch {
    return undefined // it isn't running, or has nobody signed in
  }
}

/** The ports on which the private network offers HTTPS here, and where they lead. */
async function httpsPorts(program: string): Promise<{ port: number; targets: string[] }[]> {
  const { Web } = (await ask(program, ServeStatus, 'serve', 'status', '--json')) ?? {}
  return Object.entries(Web ?? {}).map(([address, { Handlers }]) => ({
    port: Number(address.split(':').at(-1)),
    targets: Object.values(Handlers).flatMap(({ Proxy: target }) => target ?? []),
  }))
}

const leadsTo = (port: number | undefined) => (https: { targets: string[] }) =>
  port !== undefined && https.targets.some((target) => target.endsWith(`:${port}`))

/** How this computer stands in its private network; null without the program. `port` is that of the remote listener. */
export async function inspectTailscale(port: number | undefined): Promise<TailscaleState | null> {
  const program = findTailscale()
  if (!program) return null
  const [found, offered] = await Promise.all([ask(program, Status, 'status', '--json'), httpsPorts(program)])
  const status = found?.BackendState === 'Running' ? found : undefined
  const ours = offered.find(leadsTo(port))
  return {
    ip: status?.Self?.TailscaleIPs?.[0] ?? null,
    dnsName: status?.Self?.DNSName?.replace(/\.$/, '') || null,
    httpsEnabled: (status?.CertDomains ?? []).length > 0,
    serve: ours ? { port: ours.port } : null,
  }
}

/** Has HTTPS of the private network lead to the remote listener, or ends that. What else it leads to stays. */
export async function serveThroughTailscale(
  { host, port }: { host: string; port: number },
  enabled: boolean,
): Promise<void> {
  const program = findTailscale()
  if (!program) throw new Refusal(409, 'no_tailscale', 'Tailscale is not installed on this machine.')
  const offered = await httpsPorts(program)
  const ours = offered.find(leadsTo(port))
  if (!ours && !enabled) return
  const other = offered.find((https) => https.port === HTTPS_PORT)
  if (!ours && other) {
    const target = other.targets[0] ?? 'something else'
    const way = `tailscale serve --https=${HTTPS_PORT} off`
    throw new Refusal(409, 'https_taken', `HTTPS leads to ${target} already. End that first: ${way}`)
  }
  const https = `--https=${ours?.port ?? HTTPS_PORT}`
  const address = `http://${host === '0.0.0.0' || host === '::' ? '127.0.0.1' : host}:${port}`
  const args = enabled ? ['serve', '--bg', https, address] : ['serve', https, 'off']
  try {
    await run(program, args, { timeout: PATIENCE_MS })
  } catch (error) {
    const { stderr } = error as { stderr?: string }
    throw new Refusal(502, 'tailscale_failed', stderr?.trim() || messageOf(error))
  }
}

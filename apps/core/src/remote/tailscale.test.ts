import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { inspectTailscale, serveThroughTailscale } from './tailscale.ts'

/** Stands where Tailscale's program does, and keeps in a file where HTTPS leads. */
const PROGRAM = String.raw`#!/bin/sh
case "$*" in
  status*) echo '{"Self":{"TailscaleIPs":["100.64.0.7"],"DNSName":"desk.example."}}' ;;
  'serve status'*)
    read -r to < "$0.served"
    test "$to" || { echo '{}'; exit; }
    echo "{\"Web\":{\"desk.example:443\":{\"Handlers\":{\"/\":{\"Proxy\":\"$to\"}}}}}" ;;
  *off) echo > "$0.served" ;;
  *) for to; do :; done; echo "$to" > "$0.served" ;;
esac
`

test('HTTPS leads to the listener, but is taken from nothing else', async ({ onTestFinished }) => {
  const folder = await mkdtemp(join(tmpdir(), 'orvenix-tailscale-'))
  onTestFinished(() => {
    vi.unstubAllEnvs()
    return rm(folder, { recursive: true })
  })
  await writeFile(join(folder, 'tailscale'), PROGRAM, { mode: 0o755 })
  const served = join(folder, 'tailscale.served')
  await writeFile(served, 'http://127.0.0.1:3000')
  vi.stubEnv('PATH', folder)

  const listener = { host: '0.0.0.0', port: 47_820 }
  expect(await inspectTailscale(listener.port)).toMatchObject({ dnsName: 'desk.example', serve: null })
  await expect(serveThroughTailscale(listener, true)).rejects.toThrow('HTTPS leads to http://127.0.0.1:3000 already')
  await serveThroughTailscale(listener, false)
  expect(await inspectTailscale(3000)).toMatchObject({ serve: { port: 443 } })

  await writeFile(served, '')
  await serveThroughTailscale(listener, true)
  expect(await inspectTailscale(listener.port)).toMatchObject({ serve: { port: 443 } })
  await serveThroughTailscale(listener, false)
  expect(await inspectTailscale(listener.port)).toMatchObject({ serve: null })
})

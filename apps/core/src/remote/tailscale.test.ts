/*
 * Runs the real Tailscale functions against a shell script that takes the program's place on the
 * search path. The script keeps the target of HTTPS in one file and counts as stopped while
 * another exists, so the tests arrange a state by writing files and read the outcome from them.
 * The first test calls the functions directly, the second goes through RemoteAccess.
 */
import { once } from 'node:events'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { RemoteSettings, Settings } from '@orvenix/model/settings'
import { Hono } from 'hono'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { advance } from '../base/clock.ts'
import { RemoteAccess } from './remote-access.ts'
import { inspectTailscale, serveThroughTailscale } from './tailscale.ts'

beforeEach(({ skip }) => skip(process.platform === 'win32', 'the stand-in is a script of a shell that Windows lacks'))

/** Stands where Tailscale's program does, and keeps in a file where HTTPS leads. */
const PROGRAM = String.raw`#!/bin/sh
case "$*" in
  status*)
    state=Running
    test -e "$0.stopped" && state=Stopped
    echo '{"BackendState":"'$state'","Self":{"TailscaleIPs":["100.64.0.7"],"DNSName":"desk.example."}}' ;;
  'serve status'*)
    read -r to < "$0.served"
    test "$to" || { echo '{}'; exit; }
    echo "{\"Web\":{\"desk.example:443\":{\"Handlers\":{\"/\":{\"Proxy\":\"$to\"}}}}}" ;;
  *off) echo > "$0.served" ;;
  *) for to; do :; done; echo "$to" > "$0.served" ;;
esac
`

/** Gives the file that tells where HTTPS leads. */
async function installTailscale(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'orvenix-tailscale-'))
  onTestFinished(() => {
    vi.unstubAllEnvs()
    return rm(folder, { recursive: true })
  })
  await writeFile(join(folder, 'tailscale'), PROGRAM, { mode: 0o755 })
  // Nothing else is on the path now. The script manages because its commands are built into the
  // shell.
  vi.stubEnv('PATH', folder)
  return join(folder, 'tailscale.served')
}

test('HTTPS leads to the listener, but is taken from nothing else', async () => {
  const served = await installTailscale()
  await writeFile(served, 'http://127.0.0.1:3000')
  const listener = { host: '0.0.0.0', port: 47_820 }
  expect(await inspectTailscale(listener.port)).toMatchObject({ dnsName: 'desk.example', serve: null })
  await expect(serveThroughTailscale(listener, true)).rejects.toThrow('HTTPS leads to http://127.0.0.1:3000 already')
  // Nothing leads to port 47820, so this returns without running the "off" command, which would
  // have emptied the file.
  await serveThroughTailscale(listener, false)
  expect(await inspectTailscale(3000)).toMatchObject({ serve: { port: 443 } })

  // An empty file makes the script answer "{}", so port 443 counts as free.
  await writeFile(served, '')
  await serveThroughTailscale(listener, true)
  expect(await inspectTailscale(listener.port)).toMatchObject({ serve: { port: 443 } })
  await serveThroughTailscale(listener, false)
  expect(await inspectTailscale(listener.port)).toMatchObject({ serve: null })
})

test('HTTPS follows the listener to another address of the same port', async () => {
  const served = await installTailscale()
  // Borrows a port from the system and releases it, so that the listener can open on a known
  // number.
  const free = createServer().listen(0, '127.0.0.1')
  await once(free, 'listening')
  const { port } = free.address() as AddressInfo
  await once(free.close(), 'close')

  const remote = RemoteSettings.parse({ enabled: true, host: '127.0.0.1', port })
  const access = new RemoteAccess({ settings: { get: () => Settings.parse({ remote }), set: () => {} } })
  onTestFinished(() => access.close())
  await access.serve(new Hono() as never)
  await access.serveThroughTailscale(true)
  expect(access.address()).toBe('https://desk.example')
  const stopped = served.replace('served', 'stopped')
  await writeFile(stopped, '')
  // More than the minute for which an answer about the private network holds, so the next
  // address() starts a new look.
  advance(120_000)
  // That look runs in the background and the first call still gives the old address, hence the
  // polling.
  await expect.poll(() => access.address()).toBe(`http://127.0.0.1:${port}`)
  await rm(stopped)
  // HTTPS is matched by port alone, so the unchanged port still counts as ours: it is switched
  // off, then on again with the new host.
  await access.follow({ ...remote, host: 'localhost' })
  // The line break comes from the script's echo.
  expect(await readFile(served, 'utf8')).toBe(`http://localhost:${port}\n`)
})

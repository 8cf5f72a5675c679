/*
 * Starts small real programs as PCB and CAD bridges and checks how their supervisors find, start,
 * refuse and stop them. A test writes a bundle into its own temporary folder, resolves it into a
 * command, and hands that to a supervisor. `serve` plays the other program that already holds an
 * address and records what it was asked. Most commands are moved to a free port first, so that
 * bridges already running on the machine don't disturb the tests.
 */
import { createServer, type IncomingMessage, type Server } from 'node:http'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { test as base, expect, vi } from 'vitest'
import { writeProgram } from '../../../tests/program.ts'
import { CadSupervisor, resolveCadBackend, resolveInstalledCad } from './cad-bridge.ts'
import { moveToFreePort, type SidecarCommand } from './child-service.ts'
import { PcbSupervisor, resolvePcbBackend } from './pcb-bridge.ts'

interface Fixtures {
  folder: string
  /** Answers every request with this text. Gives its address and what it was asked. */
  serve: (text: string) => Promise<{ url: string; asked: IncomingMessage[] }>
}

const test = base.extend<Fixtures>({
  // oxlint-disable-next-line no-empty-pattern -- Vitest reads the pattern to find the fixtures used
  async folder({}, provide) {
    vi.spyOn(console, 'warn').mockReturnValue()
    vi.spyOn(AbortSignal, 'timeout').mockReturnValue(new AbortController().signal) // a busy machine may answer late
    const folder = await mkdtemp(join(tmpdir(), 'orvenix-bridge-'))
    await provide(folder)
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  },
  // oxlint-disable-next-line no-empty-pattern -- Vitest reads the pattern to find the fixtures used
  async serve({}, provide) {
    const servers: Server[] = []
    await provide(async (text) => {
      // Each server has its own list, which goes on filling while the test runs.
      const asked: IncomingMessage[] = []
      const server = createServer((request, response) => {
        asked.push(request)
        response.end(text)
      })
      servers.push(server)
      await once(server.listen(0, '127.0.0.1'), 'listening')
      return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, asked }
    })
    for (const server of servers) server.close()
  },
})

/** A bridge that says to whom it belongs, as the real ones do, and refuses foreign tokens. */
const BRIDGE = `
  const { ORVENIX_RUNTIME_ID, ORVENIX_DESKTOP_PID, KICAD_CLI, WORKSPACE_ROOT, QEL_CAD_BRIDGE_TOKEN, PORT, HOST } = process.env
  const name = QEL_CAD_BRIDGE_TOKEN ? '@qel-cad/bridge' : '@qk-pcb/bridge'
  const health = { name, runtimeId: ORVENIX_RUNTIME_ID, ownerPid: Number(ORVENIX_DESKTOP_PID), kicadCli: KICAD_CLI, workspaceRoot: WORKSPACE_ROOT }
  require('node:http').createServer((request, response) => {
    const known = !QEL_CAD_BRIDGE_TOKEN || request.headers.authorization === 'Bearer ' + QEL_CAD_BRIDGE_TOKEN
    response.statusCode = request.url === '/sessions' && !known ? 401 : 200
    response.end(JSON.stringify(health))
  }).listen(Number(PORT), HOST)`

/** Another copy of the application may hold the usual port: a free one takes its place. */
async function withOwnPort<Command extends SidecarCommand>(command: Command | null): Promise<Command> {
  if (!command) throw new Error('There is no bridge.')
  // An address that the test sets as the user's choice must stay as it is, since its handling is
  // what such a test is about.
  if (!command.fixedUrl) await moveToFreePort(command, 'bridge')
  return command
}

/**
 * Writes a PCB bundle and resolves it. One program serves as both bridge and `kicadCli`, and one
 * folder as all three libraries, which is enough for the checks that files exist. `manifest` is
 * spread last, so a test can replace a single field to break the bundle.
 */
async function pcbCommand(folder: string, source: string, env: NodeJS.ProcessEnv = {}, manifest = {}) {
  const root = join(folder, 'pcb')
  await mkdir(join(root, 'libraries'), { recursive: true })
  const bridge = basename(await writeProgram(root, 'bridge', source))
  const paths = { kicadCli: bridge, stockData: 'libraries', footprints: 'libraries', symbols: 'libraries' }
  await writeFile(join(root, 'bundle.json'), JSON.stringify({ format: 1, bridge, ...paths, ...manifest }))
  const own = { ORVENIX_RUNTIME_ID: 'this-run', ORVENIX_PROJECTS_DIR: folder }
  return withOwnPort(resolvePcbBackend(folder, { ...own, ...env }))
}

/**
 * Writes a CAD bundle and resolves it. Calling it again in the same folder writes the same files
 * anew but makes a new command, with a new token unless `env` brings both address and token. The
 * default engine "mock" is accepted only while `packaged` is false.
 */
async function cadCommand(folder: string, env: NodeJS.ProcessEnv = {}, manifest = {}, packaged = false) {
  const root = join(folder, 'cad')
  await mkdir(root, { recursive: true })
  const bridge = basename(await writeProgram(root, 'bridge', BRIDGE))
  const text = JSON.stringify({ format: 1, engine: 'mock', bridge, freecadApiServer: bridge, ...manifest })
  await writeFile(join(root, 'bundle.json'), text)
  return withOwnPort(resolveCadBackend({ packaged, resourcesDir: folder }, { ORVENIX_PROJECTS_DIR: folder, ...env }))
}

test('the PCB bridge leaves a port that another program holds, and ends with the host', async ({ folder, serve }) => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const taken = await serve('not a bridge')
  // The manifest asks for another `KICAD_CLI`, which must lose against the path that the bundle
  // itself names. Below, that path equals `command.command`, since one program plays both parts.
  const command = await pcbCommand(folder, BRIDGE, {}, { environment: { KICAD_CLI: 'another' } })
  // Points the command at the port that is taken, as if it were the usual one. The address isn't
  // marked as the user's choice, so the supervisor may move away from it.
  const supervisor = new PcbSupervisor({ ...command, url: taken.url })
  const coreEnv = await supervisor.start()
  const url = coreEnv['ORVENIX_QK_PCB_BRIDGE_URL']
  expect(url).not.toBe(taken.url)
  expect(log).toHaveBeenCalledWith(expect.stringContaining(`starting bundled bridge at ${url}`))
  expect(coreEnv).toMatchObject({
    KICAD_CLI: command.command,
    KICAD10_SYMBOL_DIR: join(folder, 'pcb/libraries'),
    ORVENIX_PROJECTS_DIR: folder,
  })
  await supervisor.stop()
  // Nobody listens at the address any more, which shows that the child has really ended.
  await expect(fetch(`${url}/health`)).rejects.toThrow('fetch failed')
})

test("another run's PCB bridge at an address that the user chose is an error", async ({ folder, serve }) => {
  // The name is right but the run isn't. At a chosen address the supervisor may not move on to
  // another port, so it has to fail and name both runs.
  const { url } = await serve(JSON.stringify({ name: '@qk-pcb/bridge', runtimeId: 'another' }))
  const command = await pcbCommand(folder, BRIDGE, { ORVENIX_QK_PCB_BRIDGE_URL: url })
  await expect(new PcbSupervisor(command).start()).rejects.toThrow(
    `Tallvine PCB bridge identity mismatch at explicit URL ${url}: runtime another, expected this-run`,
  )
})

test('a PCB bridge that ends at once says with which code', async ({ folder }) => {
  vi.spyOn(console, 'error').mockReturnValue()
  // The start must fail because the child has ended, and not first wait for a health answer that
  // can't come.
  const supervisor = new PcbSupervisor(await pcbCommand(folder, 'process.exit(7)'))
  await expect(supervisor.start()).rejects.toThrow('Tallvine PCB bridge exited with code 7')
})

test('a quit while the PCB bridge starts leaves no bridge behind', async ({ folder }) => {
  vi.spyOn(console, 'error').mockReturnValue()
  // This program stays alive but never listens, so the start is still pending when the stop
  // arrives and must be rejected by it.
  const command = await pcbCommand(folder, 'setInterval(() => {}, 1000)')
  const supervisor = new PcbSupervisor(command)
  const starting = supervisor.start()
  await supervisor.stop()
  await expect(starting).rejects.toThrow('Tallvine PCB bridge was stopped')
})

test('a PCB bundle names what it lacks', async ({ folder }) => {
  await expect(pcbCommand(folder, BRIDGE, {}, { format: 2 })).rejects.toThrow('unsupported Tallvine PCB bundle format')
  await expect(pcbCommand(folder, BRIDGE, {}, { symbols: 'gone' })).rejects.toThrow(
    `Tallvine PCB bundle symbols is missing: ${join(folder, 'pcb/gone')}`,
  )
  // No bundle at all is no error, unlike a bundle that lacks something.
  expect(resolvePcbBackend(join(folder, 'elsewhere'), {})).toBeNull()
})

test("the CAD bridge's token is never one that a program at its usual port has seen", async ({ folder, serve }) => {
  // Answers with valid JSON that carries no name, so it is recognized as a foreign server and the
  // bridge moves elsewhere.
  const { url, asked } = await serve('{}')
  const supervisor = new CadSupervisor({ ...(await cadCommand(folder)), url })
  const coreEnv = await supervisor.start()
  const token = coreEnv['ORVENIX_QEL_CAD_BRIDGE_TOKEN']
  const sessions = (bearer?: string) =>
    fetch(`${coreEnv['ORVENIX_QEL_CAD_BRIDGE_URL']}/sessions`, { headers: { authorization: `Bearer ${bearer}` } })
  expect((await sessions(token)).status).toBe(200)
  expect((await sessions('another')).status).toBe(401)
  // Makes the next check mean something: the foreign server was asked, so it did see a token, only
  // not the one in use now.
  expect(asked).not.toEqual([])
  expect(asked.map(({ headers }) => headers.authorization)).not.toContain(`Bearer ${token}`)
  await supervisor.stop()
})

test('a CAD bridge that the user runs needs its token', async ({ folder }) => {
  const running = new CadSupervisor(await cadCommand(folder))
  const { ORVENIX_QEL_CAD_BRIDGE_URL, ORVENIX_QEL_CAD_BRIDGE_TOKEN } = await running.start()

  // Has the address but no token, so it makes up one of its own. The bridge answers its health
  // request, yet refuses `/sessions` with 401, and that leads to the hint about the token.
  const stranger = new CadSupervisor(await cadCommand(folder, { ORVENIX_QEL_CAD_BRIDGE_URL }))
  await expect(stranger.start()).rejects.toThrow(
    `Tallvine CAD bridge URL ${ORVENIX_QEL_CAD_BRIDGE_URL} is taken by another server (it requires a different bridge token); set ORVENIX_QEL_CAD_BRIDGE_TOKEN to its token`,
  )
  const friend = { ORVENIX_QEL_CAD_BRIDGE_URL, ORVENIX_QEL_CAD_BRIDGE_TOKEN }
  // With both values the running bridge is accepted as it is. The variables come back unchanged
  // and no second bridge is started, so only `running` has to be stopped.
  expect(await new CadSupervisor(await cadCommand(folder, friend)).start()).toEqual(friend)
  await running.stop()
})

test('an installed CAD runtime runs itself, also beside a source checkout', async ({ folder }) => {
  // Only the files are wanted here; the command that it returns is left aside.
  await cadCommand(folder, {}, { engine: 'native' })
  // `resolveInstalledCad` takes its settings from `process.env`, so they have to be set there.
  vi.stubEnv('ORVENIX_PROJECTS_DIR', folder)
  // The checkout doesn't exist, so using it by mistake would throw.
  vi.stubEnv('ORVENIX_QEL_CAD_SOURCE', join(folder, 'checkout'))
  const installed = resolveInstalledCad('/elsewhere', join(folder, 'cad/bundle.json'), join(folder, 'preferences'))
  expect(installed).toMatchObject({ cwd: join(folder, 'cad'), env: { FREECAD_USER_HOME: join(folder, 'preferences') } })
})

test('a CAD bundle may neither leave its folder nor ship a mock engine', async ({ folder }) => {
  // The path leads from the bundle's folder to a neighbour of it, which is refused before anything
  // is started.
  const outside = { environmentPaths: { MODULES: '../secrets' } }
  await expect(cadCommand(folder, {}, outside)).rejects.toThrow('Invalid CAD runtime environment path: MODULES')
  await expect(cadCommand(folder, {}, {}, true)).rejects.toThrow('mock fallback is forbidden')
})

/*
 * Starts real core services as processes of their own and checks them from outside: over HTTP, by
 * the files they leave and by whether their process still exists. The tests cover who may read
 * answers, how one service takes over from another, what happens on a full disk or after a kill,
 * and when a service ends with its application. Most start their own service in a temporary folder
 * and register the cleaning up as they go, so that a failed expectation leaves nothing running.
 */
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { cp, mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { type IncomingMessage, request } from 'node:http'
import { type AddressInfo, createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DaemonHandshake } from '@orvenix/model/core-service'
import { expect, onTestFinished, vi } from 'vitest'
import { startCore, type TestCore } from '../../../tests/core-process.ts'
import { hasGit } from '../../../tests/program.ts'
import { test } from '../../../tests/running-core.ts'
import { CoreClient } from '../../desktop/data/connection/client.ts'

test('answers a page from its file address, and asks for the token on all routes but /health', async ({ core }) => {
  // Browsers send the origin "null" for a page opened from a file.
  const ask = (path: string, headers = {}) => fetch(core.url + path, { headers: { origin: 'null', ...headers } })
  // The fourth token lacks its first character. The fifth is right but stands in the address,
  // which /settings doesn't accept.
  const answers = await Promise.all([
    ask('/health'),
    ask('/settings'),
    ask('/settings', { authorization: `Bearer ${core.token}` }),
    ask('/settings', { authorization: `Bearer ${core.token.slice(1)}` }),
    ask(`/settings?token=${core.token}`),
    ask('/events?token=wrong'),
  ])
  expect(answers.map((answer) => answer.status)).toEqual([200, 401, 200, 401, 401, 401])
  // A frame of any website has the same origin: without the token it may read nothing.
  const readable = answers.map((answer) => answer.headers.get('access-control-allow-origin') === 'null')
  // Even /health, which answers without a token, isn't readable for such a page unless the token
  // comes with it.
  expect(readable).toEqual([false, false, true, false, false, false])

  const website = await fetch(`${core.url}/health`, { headers: { origin: 'https://example.com' } })
  expect(website.headers.has('access-control-allow-origin')).toBe(false)
  // Neither may a website whose name leads to this computer.
  const renamed = request(`${core.url}/health`, { headers: { host: 'example.com' } }).end()
  const [answer] = (await once(renamed, 'response')) as [IncomingMessage]
  // Reading the rest of the answer, though nobody needs it, lets go of the connection.
  expect(answer.resume().statusCode).toBe(421)
})

test('leaves its address in a file for its user alone, and moves to a free port when the wanted one is taken', async ({
  core,
}) => {
  const file = join(core.projects, '../daemon.json')
  // The service of the fixture holds this port already, so the second one has to choose another.
  const taken = new URL(core.url).port
  const args = ['--port', taken, '--handshake-file', file]
  const second = await startCore({ args, env: { ORVENIX_RUNTIME_ID: 'this very run of the host' } })
  const handshake = DaemonHandshake.parse(JSON.parse(await readFile(file, 'utf8')))
  expect(handshake).toMatchObject({ pid: second.pid, port: Number(new URL(second.url).port), authMode: 'tallvine' })
  // The mask leaves the permission bits: 600 lets the owner read and write, and nobody else.
  // Windows has no such bits.
  if (process.platform !== 'win32') expect(((await stat(file)).mode & 0o777).toString(8)).toBe('600')
  expect(await (await fetch(`${second.url}/health`)).json()).toMatchObject({
    runtimeId: 'this very run of the host',
    parentPid: process.pid,
  })

  const headers = { authorization: `Bearer ${second.token}` }
  // The events have to be open before the shutdown is asked for, or its announcement would be
  // missed.
  const events = await fetch(`${second.url}/events`, { headers })
  expect((await fetch(`${second.url}/shutdown`, { method: 'POST', headers })).status).toBe(204)
  let heard = ''
  // The text is gathered before it is searched, as an event may be split between two chunks.
  for await (const chunk of events.body ?? []) {
    heard += Buffer.from(chunk).toString()
    if (heard.includes('"core.shutdown"')) break
  }
  expect(heard).toContain('"reason":"requested"')
  // Signal 0 reaches nobody. It only asks whether the process exists, and ESRCH says that it
  // doesn't.
  await vi.waitFor(() => expect(() => process.kill(second.pid, 0)).toThrow('ESRCH'))
  await second.stop()
})

/**
 * A folder that several services use one after the other, removed when the test is over. Removing
 * is tried again if a file is still in use.
 */
async function ownFolder(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'orvenix-same-home-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))
  return folder
}

test('one that starts beside another lets it finish and takes over, unless its application is open', async () => {
  const folder = await ownFolder()
  const first = await startCore({ folder })
  const clientOf = ({ url, token }: TestCore) => new CoreClient({ baseUrl: url, token })
  const { id: projectId } = await clientOf(first).createProject('Timer')
  const { id } = await clientOf(first).createThread({ agentId: 'claude', projectId })
  // The wait before "Done." is there so that the answer is still being made when the second
  // service starts.
  await clientOf(first).sendMessage(id, { content: 'rehearse [{"wait": 500}, {"say": "Done."}]', attachments: [] })

  const second = await startCore({ folder })
  onTestFinished(() => second.stop())
  // By the time the second service is ready, the first must have ended.
  expect(() => process.kill(first.pid, 0)).toThrow('ESRCH')
  const { run } = await clientOf(second).getThread(id)
  // The first message is the one that was sent. Exactly one answer may follow: the run was neither
  // cut off nor done again.
  const [, answer, ...more] = await clientOf(second).listMessages(id)
  expect([run, answer, more]).toMatchObject([
    { status: 'completed' },
    { contentMd: expect.stringMatching(/Done\.$/) },
    [],
  ])

  // A process that does nothing for ten minutes plays the application. The third service is
  // started as its child by number only.
  const application = spawn(process.execPath, ['-e', 'setTimeout(() => {}, 600_000)'])
  onTestFinished(() => void application.kill())
  const third = startCore({ folder, args: ['--parent-pid', String(application.pid)], stderr: 'ignore' })
  await expect(third).rejects.toThrow('ended with code 1')
  // The one that was there goes on unharmed.
  expect((await fetch(`${second.url}/health`)).ok).toBe(true)
})

test.skipIf(process.platform !== 'linux')('starts on a full disk, so that one can still read', async () => {
  const folder = await ownFolder()
  const first = await startCore({ folder, samples: true })
  await first.stop()
  // The limit is set on the test's own process, since a child inherits it. The colon at the end
  // changes the soft limit alone, which may be raised again later; a lowered hard limit could not
  // be.
  const allowFilesOf = (size: string) => execFileSync('prlimit', ['--pid', `${process.pid}`, `--fsize=${size}:`])
  allowFilesOf('0')
  // The limit is lifted here even if the start fails, or later tests couldn't write either. The
  // service that has started keeps its limit of 0.
  const second = await startCore({ folder, stderr: 'ignore' }).finally(() => allowFilesOf('unlimited'))
  onTestFinished(() => second.stop())
  const projects = await new CoreClient({ baseUrl: second.url, token: second.token }).listProjects()
  expect(projects).not.toEqual([])
})

test.skipIf(process.platform === 'win32')('programs at work end with a core service that is killed', async () => {
  const folder = await ownFolder()
  // Port 0 lets the system choose a free one.
  const listener = createServer().listen(0, '127.0.0.1')
  onTestFinished(() => void listener.close())
  await once(listener, 'listening')
  const { port } = listener.address() as AddressInfo
  const kicad = join(folder, 'kicad-cli')
  // Programs give what they start a group of its own, or not.
  const command = `require('net').connect(${port}, '127.0.0.1')`
  // This stands in for KiCad's program. It answers the question for its version; for any other
  // command it starts two children, one of them in a process group of its own, and never ends.
  // Each child holds a connection to the listener, so an open connection means a living child.
  const script = `if (process.argv[2] === 'version') return console.log('9.0.2')
    for (const detached of [false, true])
      require('child_process').spawn(process.execPath, ['-e', ${JSON.stringify(command)}], { stdio: 'ignore', detached })
    setInterval(() => {}, 1000)`
  await writeFile(kicad, `#!${process.execPath}\n${script}\n`, { mode: 0o755 })
  await cp('apps/core/samples/projects/USB timer', join(folder, 'projects/Timer'), { recursive: true })
  const core = await startCore({ folder, env: { KICAD_CLI: kicad } })
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const [project] = await client.listProjects()
  // Nobody waits for this answer, because the command never ends. The kill breaks the request off,
  // which is no failure here.
  fetch(`${core.url}/tools/verify_erc`, {
    method: 'POST',
    headers: { authorization: `Bearer ${core.token}` },
    body: JSON.stringify({ project: project?.id, args: {} }),
  }).catch(() => {})
  const atWork: Socket[] = []
  // Nothing is awaited between the request and this line, so no connection can come too early to
  // be counted.
  listener.on('connection', (socket) => atWork.push(socket.resume().on('error', () => {})))
  await vi.waitFor(() => expect(atWork).toHaveLength(2))
  // The waiting has to begin before the kill, or a connection that closes at once would go
  // unnoticed.
  const ended = Promise.all(atWork.map((socket) => once(socket, 'close')))
  // SIGKILL can't be caught, so the service has no chance to end its programs itself.
  process.kill(core.pid, 'SIGKILL')
  await ended

  const next = await startCore({ folder })
  onTestFinished(() => next.stop())
  // The work folder that the killed service may have left is gone once the next one has started.
  expect(existsSync(join(folder, 'home/kicad/work'))).toBe(false)
})

// The listener takes the connection but never answers, which keeps Git waiting until it is ended
// from outside. The closing of its connection shows that it has.
test.runIf(hasGit && process.platform !== 'win32')('so does Git, while it waits for the cloud of a team', async () => {
  const listener = createServer().listen(0, '127.0.0.1')
  onTestFinished(() => void listener.close())
  await once(listener, 'listening')
  const { port } = listener.address() as AddressInfo
  const core = await startCore({ args: [], env: { ORVENIX_CLOUD: `http://127.0.0.1:${port}/team.git` } })
  onTestFinished(() => core.stop())
  const asked = once(listener, 'connection')
  fetch(`${core.url}/sign-in`).catch(() => {}) // the page lists the team's members
  const [socket] = (await asked) as [Socket]
  const ended = once(socket.resume(), 'close')
  process.kill(core.pid, 'SIGKILL')
  await ended
})

test('projects that are put into the folder by hand are on the list: from the first question on, and while it runs', async ({
  onTestFinished,
}) => {
  const folder = await mkdtemp(join(tmpdir(), 'orvenix-by-hand-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))
  const sample = 'apps/core/samples/projects/USB timer'
  await mkdir(join(folder, 'projects'))
  await cp(sample, join(folder, 'projects/First'), { recursive: true })
  const core = await startCore({ folder })
  onTestFinished(() => core.stop())
  const paths = async () => {
    const answer = await fetch(`${core.url}/projects`, { headers: { authorization: `Bearer ${core.token}` } })
    // Cuts off the projects folder and the separator after it, which leaves "First" of the whole
    // path.
    return ((await answer.json()) as { path: string }[]).map(({ path }) => path.slice(core.projects.length + 1))
  }
  // Asked once, without trying again: the first answer must be complete already.
  expect(await paths()).toEqual(['First'])
  await cp(sample, join(core.projects, 'Second'), { recursive: true })
  // A folder that comes later may take a moment to be noticed, and its place in the list isn't
  // what is tested.
  await vi.waitFor(async () => expect((await paths()).toSorted()).toEqual(['First', 'Second']))
})

test.for([
  [false, 'ends with its application'],
  [true, 'outlives its application when the settings ask for it'],
] as const)('%s: %s', async ([keepCoreRunning]) => {
  const application = spawn(process.execPath, ['-e', 'setTimeout(() => {}, 600_000)'])
  onTestFinished(() => void application.kill())
  const start = async () => {
    const core = await startCore({ args: ['--local-auth', '--parent-pid', String(application.pid)] })
    onTestFinished(() => core.stop())
    return core
  }
  // Any answer counts, whatever its status. Only a failed connection means that the service is
  // gone.
  const answers = ({ url }: TestCore) =>
    fetch(`${url}/health`).then(
      () => true,
      () => false,
    )
  const core = await start()
  const headers = { authorization: `Bearer ${core.token}` }
  // The setting has to be stored before the application ends, since it decides what happens then.
  await fetch(`${core.url}/settings`, { method: 'PATCH', headers, body: JSON.stringify({ keepCoreRunning }) })
  application.kill()
  await once(application, 'exit')
  // One that starts later misses the application later, too.
  const ending = keepCoreRunning ? await start() : core
  await expect.poll(() => answers(ending)).toBe(false)
  expect(await answers(core)).toBe(keepCoreRunning)
})

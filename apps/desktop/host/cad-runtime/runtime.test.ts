/*
 * Runs the real manager, consent and installation code against a temporary folder, with network,
 * signature check, unpacking and activation replaced. The `cad` fixture holds these replacements:
 * a test changes what the release answers or overrides single dependencies, starts a manager, and
 * compares its state with what remains in the cache and what was activated. Starting a second
 * manager over the same folder plays a restart of the application.
 */
import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { CAD_RUNTIME_REPOSITORY } from '@orvenix/common/addresses'
import { test as base, expect, vi } from 'vitest'
import type { CadRuntimeManifest } from '../../bridge/contract/channels.ts'
import { CadRuntimeConsent, confirmDownload } from './consent.ts'
import { CAD_BRIDGE_COMMIT, CAD_FREECAD_COMMIT, CAD_RELEASE, validateCadManifest } from './release.ts'
import { type CadRuntimeDeps, CadRuntimeManager } from './runtime-manager.ts'

/**
 * Not filled with zeros, so that a zeroed buffer of the same length fails by its checksum alone.
 */
const ARCHIVE = Buffer.alloc(200_000, 'runtime ')
const BASE = `${CAD_RUNTIME_REPOSITORY}/releases/download/${CAD_RELEASE}/`
/**
 * Passes the real validation: the digest and the size are those of `ARCHIVE`, and 1,000,000
 * installed bytes are not less than 200,000 downloaded ones.
 */
const OFFER: CadRuntimeManifest = {
  format: 1,
  version: CAD_RELEASE,
  target: 'darwin-arm64',
  minimumOS: '15.0',
  freecadCommit: CAD_FREECAD_COMMIT,
  qelCadCommit: CAD_BRIDGE_COMMIT,
  url: `${BASE}cad-runtime-darwin-arm64.zip`,
  sha256: createHash('sha256').update(ARCHIVE).digest('hex'),
  sourcesUrl: `${BASE}cad-runtime-sources.tar.gz`,
  sourcesSha256: 'a'.repeat(64),
  licensesUrl: `${BASE}NOTICE.txt`,
  licensesSha256: 'b'.repeat(64),
  sourceUrl: `${CAD_RUNTIME_REPOSITORY}/releases/tag/${CAD_RELEASE}`,
  downloadBytes: ARCHIVE.length,
  installedBytes: 1_000_000,
}

interface Fixtures {
  cad: {
    /** A Mac that can run the runtime. */
    deps: CadRuntimeDeps
    /** As after a start of the application. */
    start: (changes?: Partial<CadRuntimeDeps>) => CadRuntimeManager
    /** What the release answers, by the end of the address; tests change it. */
    release: { json: () => Response; zip: (signal: AbortSignal) => Response }
    /** Applications that were put to use. */
    activated: string[]
    /**
     * Sorted names in the cache folder, hidden ones included, so that leftovers of an install show
     * up.
     */
    remains: () => Promise<string[]>
  }
}

const test = base.extend<Fixtures>({
  // oxlint-disable-next-line no-empty-pattern -- Vitest reads the pattern to find the fixtures used
  async cad({}, provide) {
    const folder = await mkdtemp(join(tmpdir(), 'orvenix-cad-'))
    const release: Fixtures['cad']['release'] = {
      json: () => Response.json(OFFER),
      zip: () => new Response(ARCHIVE),
    }
    vi.stubGlobal('fetch', async (url: string, { signal }: { signal: AbortSignal }) =>
      url.endsWith('.json') ? release.json() : release.zip(signal),
    )
    const activated: string[] = []
    const cache = join(folder, 'cad-runtimes')
    const deps: CadRuntimeDeps = {
      cache,
      target: 'darwin-arm64',
      supportedOS: true,
      installedApps: [join(folder, 'Applications/CADRuntime.app')],
      // An entry named `good` inside the app plays the valid signature; tests leave it out to get
      // a runtime that fails.
      async verify(app) {
        if (!existsSync(join(app, 'good'))) throw new Error('not signed')
        return app
      },
      async unpack(_archive, target) {
        await mkdir(join(target, 'CADRuntime.app/good'), { recursive: true })
      },
      activate: async (app) => void activated.push(app),
      // Plenty for this offer; the test for lack of space lowers it to 130,000,000.
      freeBytes: async () => 1e9,
    }
    await provide({
      deps,
      // Each call makes a manager without memory of earlier ones, but over the same cache, so only
      // what lies on disk carries over.
      start: (changes) => new CadRuntimeManager({ ...deps, ...changes }),
      release,
      activated,
      remains: async () => (await readdir(cache)).sort(),
    })
    await rm(folder, { recursive: true })
  },
})

const retry = 'PCB remains available. Retry when online.'

test('other computers are told so, without asking anybody', async ({ cad }) => {
  // Replaces the fixture's `fetch`. The manager would catch what this throws, but its state would
  // then be `error` and the comparison below would fail.
  vi.stubGlobal('fetch', () => expect.unreachable())
  const message = expect.stringContaining('Apple Silicon Macs (ARM64) on macOS 15 or later')
  const onLinux = cad.start({ target: 'linux-x64' })
  expect(await onLinux.prepare()).toEqual({ status: 'unsupported', message })
  // Must leave the state as it is: a change to `deferred` would let the next `prepare` go on to
  // fetch an offer.
  await onLinux.defer()
  expect(await onLinux.prepare()).toMatchObject({ status: 'unsupported' })
  expect(await cad.start({ supportedOS: false }).prepare()).toMatchObject({ status: 'unsupported' })
})

test('after a yes the runtime is downloaded, proven and used, now and after the next start', async ({ cad }) => {
  const progress: unknown[] = []
  const { unpack } = cad.deps
  const manager = cad.start({
    async unpack(...step) {
      // Taken in the middle of the install, since the state has moved on to `ready` once the
      // download resolves.
      progress.push(manager.state())
      await unpack(...step)
    },
  })
  expect(await manager.prepare()).toEqual({ status: 'consent', offer: OFFER })
  const consent = new CadRuntimeConsent(manager, async () => true)
  // Two requests at once share one run: `toBe` below demands the very same state object, and
  // `progress` holds a single entry.
  const [first, second] = await Promise.all([consent.request(), consent.request()])
  expect(first).toEqual({ status: 'ready', offer: OFFER })
  expect(second).toBe(first)
  expect(progress).toEqual([{ status: 'verifying', offer: OFFER }])
  expect(await cad.remains()).toEqual([CAD_RELEASE])

  // No offer this time, because the installed app is found before any manifest is fetched.
  expect(await cad.start().prepare()).toEqual({ status: 'ready' })
  const app = join(cad.deps.cache, CAD_RELEASE, 'CADRuntime.app')
  expect(cad.activated).toEqual([app, app])
})

test('a runtime that the user installed needs no download', async ({ cad }) => {
  const [app] = cad.deps.installedApps as [string]
  await mkdir(join(app, 'good'), { recursive: true })
  expect(await cad.start().initialize()).toEqual({ status: 'ready' })
  expect(cad.activated).toEqual([app])
})

// Each row gives a title, the message's beginning and the change to the release. The page of
// 16,385 spaces is one byte over the limit, so it is refused for its size before anything is
// parsed.
test.for<[string, string, (release: Fixtures['cad']['release']) => void]>([
  [
    'nothing published',
    'The signed CAD runtime has not been published yet.',
    (release) => (release.json = () => new Response('', { status: 404 })),
  ],
  [
    'a server in trouble',
    'CAD metadata download failed (500).',
    (release) => (release.json = () => new Response('', { status: 500 })),
  ],
  [
    'a page in place of the metadata',
    'CAD metadata too large',
    (release) => (release.json = () => new Response(' '.repeat(16_385))),
  ],
  [
    'another release',
    'Invalid or incompatible CAD runtime manifest',
    (release) => (release.json = () => Response.json({ ...OFFER, version: '2' })),
  ],
  [
    'no network',
    'fetch failed',
    (release) =>
      (release.json = () => {
        throw new TypeError('fetch failed')
      }),
  ],
])('with %s there is no offer, until it is asked for again', async ([, message, change], { cad }) => {
  const { json } = cad.release
  change(cad.release)
  const manager = cad.start()
  expect(await manager.prepare()).toEqual({ status: 'error', message: `${message} ${retry}` })
  cad.release.json = json
  // The same manager recovers: an error without an offer makes `prepare` fetch again, with no
  // restart or `reconnect`.
  expect(await manager.prepare()).toMatchObject({ status: 'consent' })
})

// The message is also the test's title. The doubled archive has 400,000 bytes where 200,000 were
// advertised, the zeroed one has the right size but another digest, and `subarray(1)` is one byte
// short.
test.for<[string, (cad: Fixtures['cad']) => Partial<CadRuntimeDeps> | void]>([
  ['CAD download failed (403)', ({ release }) => void (release.zip = () => new Response('', { status: 403 }))],
  [
    'CAD download exceeds advertised size',
    ({ release }) => void (release.zip = () => new Response(Buffer.concat([ARCHIVE, ARCHIVE]))),
  ],
  [
    'CAD runtime checksum or size mismatch',
    ({ release }) => void (release.zip = () => new Response(Buffer.alloc(ARCHIVE.length))),
  ],
  [
    'CAD runtime checksum or size mismatch',
    ({ release }) => void (release.zip = () => new Response(ARCHIVE.subarray(1))),
  ],
  [
    'Not enough free space for the CAD runtime download and atomic installation',
    () => ({ freeBytes: async () => 130_000_000 }),
  ],
  ['not signed', () => ({ unpack: async (_archive, folder) => mkdir(join(folder, 'CADRuntime.app')) })],
])('"%s" leaves nothing behind', async ([message, change], { cad }) => {
  // A row either changes the release and returns nothing, or returns dependencies to override.
  const manager = cad.start(change(cad) ?? {})
  await manager.prepare()
  expect(await manager.download()).toEqual({ status: 'error', message, offer: OFFER })
  expect([await cad.remains(), cad.activated]).toEqual([[], []])
})

test('a full disk leaves nothing in the way of the next attempt', async ({ cad }) => {
  const remains: string[][] = []
  const manager = cad.start({
    async freeBytes() {
      remains.push(await cad.remains()) // what is written now stays empty
      return 0
    },
  })
  await manager.prepare()
  expect(await manager.download()).toMatchObject({ status: 'error' })
  // One entry, itself empty: space was asked for once, and at that moment nothing lay in the cache
  // yet.
  expect(remains).toEqual([[]])
})

test('a download can be cancelled and is offered again after the next start', async ({ cad }) => {
  cad.release.zip = (signal) => {
    const body = new ReadableStream({
      start(stream) {
        // 199,000 of the 200,000 bytes arrive and the stream stays open, so the download can end
        // only through the abort.
        stream.enqueue(ARCHIVE.subarray(1000)) // and then nothing more
        signal.addEventListener('abort', () => stream.error(signal.reason))
      },
    })
    return new Response(body)
  }
  const manager = cad.start()
  await manager.prepare()
  // Not awaited here, since it settles only after `defer` below has aborted it.
  const ended = manager.download()
  // Makes sure that the abort hits a body that is being read, not a request that has yet to begin.
  await vi.waitUntil(() => (manager.state().received ?? 0) > 0)
  await manager.defer()
  expect(await ended).toEqual({ status: 'deferred', offer: OFFER })
  expect(await cad.remains()).toEqual(['deferred'])
  // The marker file alone carries the postponement over. There is no offer, because `initialize`
  // doesn't fetch one; `reconnect` below does, and stays `deferred` because of the same marker.
  expect(await cad.start().initialize()).toEqual({ status: 'deferred' })
  expect(await manager.reconnect()).toEqual({ status: 'deferred', offer: OFFER })
})

test('a no, or a yes to a question that was cancelled, downloads nothing', async ({ cad }) => {
  // A download that began anyway would end as `error`, not as the `deferred` expected below.
  cad.release.zip = () => expect.unreachable()
  const manager = cad.start()
  await manager.prepare()
  const refusing = new CadRuntimeConsent(manager, async () => false)
  expect(await refusing.request()).toEqual({ status: 'deferred', offer: OFFER })

  const cancelled = new CadRuntimeConsent(manager, async () => {
    // Cancels while the question is open and then still answers yes, so the cancellation has to
    // win over the answer.
    cancelled.cancel()
    return true
  })
  expect(await cancelled.request()).toEqual({ status: 'deferred', offer: OFFER })
})

test('the question says what is downloaded, and only its second button is a yes', async () => {
  const asked: unknown[] = []
  // Records the question and answers with the index of the pressed button.
  const shell = (button: number) => ({ ask: async (question: unknown) => (asked.push(question), button) })
  expect([await confirmDownload(shell(0), OFFER), await confirmDownload(shell(1), OFFER)]).toEqual([false, true])
  // In MiB of 1,048,576 bytes, 200,000 bytes are 0.19 and 1,000,000 are 0.95, which round to 0.2
  // and 1.0.
  expect(asked[0]).toMatchObject({
    detail: expect.stringContaining('Download 0.2 MiB (200000 bytes)\nInstalled 1.0 MiB (1000000 bytes)\n'),
    cancelId: 0,
  })
})

test('what an interrupted install left is removed, but not under one that goes on', async ({ cad }) => {
  const { cache } = cad.deps
  await mkdir(join(cache, '.install-1/extracted'), { recursive: true })
  // This test's own process is alive, so the lock counts as held.
  await writeFile(join(cache, 'install.lock'), String(process.pid))
  const manager = cad.start()
  const message = 'Error: CAD installation is active in another window'
  expect(await manager.initialize()).toEqual({ status: 'error', message })
  // Above the process numbers that Linux and macOS give out, so the lock's owner counts as gone.
  // The same manager can try again because a failed clearing leaves it uninitialized.
  await writeFile(join(cache, 'install.lock'), '99999999')
  expect(await manager.initialize()).toEqual({ status: 'missing' })
  expect(await cad.remains()).toEqual([])
})

test('an installed runtime that fails is tried again, and not replaced', async ({ cad }) => {
  const app = join(cad.deps.cache, CAD_RELEASE, 'CADRuntime.app')
  await mkdir(app, { recursive: true })
  const manager = cad.start()
  const message = 'Installed CAD engine is incompatible or could not start: Error: not signed'
  expect(await manager.prepare()).toEqual({ status: 'error', message })
  // The repetition matters: a failed runtime makes each `prepare` look at the installed app anew,
  // where a plain error would lead to fetching an offer.
  expect(await manager.prepare()).toEqual({ status: 'error', message })
  await mkdir(join(app, 'good'))
  expect(await manager.prepare()).toEqual({ status: 'ready' })
})

test('a broken runtime that appeared meanwhile is moved aside', async ({ cad }) => {
  const manager = cad.start()
  await manager.prepare()
  // Created after `prepare` found nothing, so the offer stands and the install meets a folder
  // already at its destination.
  await mkdir(join(cad.deps.cache, CAD_RELEASE, 'CADRuntime.app'), { recursive: true })
  expect(await manager.download()).toMatchObject({ status: 'ready' })
  expect(await cad.remains()).toEqual([expect.stringMatching(/^\.rejected-\d+$/), CAD_RELEASE])
})

test.each<[string, object]>([
  ['another address', { url: 'https://evil.example/cad.zip' }],
  ['a digest in capitals', { sha256: 'A'.repeat(64) }],
  ['more than fits', { downloadBytes: 2_000_000_001, installedBytes: 2_000_000_001 }],
  ['less installed than downloaded', { installedBytes: 10 }],
])('a manifest with %s is refused', (_case, changes) => {
  // Each case breaks one rule only: both sizes rise to 2,000,000,001 together, so the installed
  // size is still not below the download size and just the upper limit fails.
  expect(() => validateCadManifest({ ...OFFER, ...changes })).toThrow('Invalid or incompatible CAD runtime manifest')
})

/*
 * Exercises the update check and the download against a local HTTP server that serves both the
 * release manifest and the installer. The server reads the mutable `feed` object at each request,
 * so what a test changes there counts from the next request on. The fixtures build on one another:
 * `updates` takes the feed's address and a temporary folder, and records the download states sent
 * to a fake window. Version comparison and the choice of an asset are tested directly, without the
 * server.
 */
import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer, type ServerResponse } from 'node:http'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { ReleaseAsset, UpdateDownloadState } from '@orvenix/model/releases'
import { test as base, expect } from 'vitest'
import type { Shell } from './shell/shell.ts'
import { checkForUpdate, compareVersions, pickAsset, UpdateChecker } from './update-check.ts'
import { UpdateDownloader } from './update-download.ts'

const KIND = process.platform === 'win32' ? 'exe' : 'AppImage'
const INSTALLER_NAME = `tallvine.${KIND}`
const INSTALLER = Buffer.alloc(300_000, 'installer ')

interface Feed {
  url: string
  /** What the feed says of its one installer; tests change it. */
  asset: ReleaseAsset
  version: string | null
  sendInstaller: (response: ServerResponse) => void
}

interface Fixtures {
  feed: Feed
  folder: string
  /** The application, with the states that it tells its windows. */
  updates: { checker: UpdateChecker; downloader: UpdateDownloader; told: UpdateDownloadState[] }
}

const test = base.extend<Fixtures>({
  // oxlint-disable-next-line no-empty-pattern -- Vitest reads the pattern to find the fixtures used
  async feed({}, provide) {
    const server = createServer((request, response) => {
      // `feed` is declared further down, which works because no request comes before the address
      // has been handed out.
      if (request.url === '/installer') return feed.sendInstaller(response)
      const { version, asset } = feed
      const manifest = { tag: 'v', channel: 'public', commit: 'c', publishedAt: 'today', releaseUrl: feed.url }
      // A null version sends the short manifest of a feed that has no release yet.
      response.end(
        JSON.stringify(version ? { schema: 1, version, ...manifest, assets: [asset] } : { schema: 1, version }),
      )
    }).listen(0, '127.0.0.1')
    await once(server, 'listening')
    // Listening on port 0 lets the system pick a free port, so the real one is known only now.
    const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
    const sha256 = createHash('sha256').update(INSTALLER).digest('hex')
    // The casts matter to the type checker alone. The values are those of the machine running the
    // tests, which `checkForUpdate` uses by default too.
    const machine = { platform: process.platform as 'linux', arch: process.arch as 'x64', kind: KIND } as const
    const feed: Feed = {
      url,
      version: '1.2.4',
      asset: { ...machine, filename: INSTALLER_NAME, url: `${url}/installer`, sha256, size: INSTALLER.length },
      sendInstaller: (response) => response.end(INSTALLER),
    }
    await provide(feed)
    // `close` alone would let a connection with an unfinished response live on.
    server.closeAllConnections()
    server.close()
  },
  // oxlint-disable-next-line no-empty-pattern -- Vitest reads the pattern to find the fixtures used
  async folder({}, provide) {
    const folder = await mkdtemp(join(tmpdir(), 'orvenix-updates-'))
    await provide(folder)
    await rm(folder, { recursive: true, maxRetries: 5 })
  },
  async updates({ feed, folder }, provide) {
    const told: UpdateDownloadState[] = []
    // The checker notifies the same windows under 'orvenix:update-status'; comparing the name
    // keeps those notices out of `told`.
    const send = (notice: string, state: UpdateDownloadState) =>
      notice === 'orvenix:update-download' && told.push(state)
    // '1.2.3-dev' counts as 1.2.3, so the feed's 1.2.4 is newer.
    const shell = { version: '1.2.3-dev', windows: () => [{ send }] } as unknown as Shell
    const checker = new UpdateChecker(shell, feed.url)
    // Passing a folder avoids the default, which would call `downloadsDir`, a method this shell
    // lacks. The folder doesn't exist yet, so the downloader has to make it.
    await provide({ checker, downloader: new UpdateDownloader(shell, checker, join(folder, 'Downloads')), told })
  },
})

test('an update is downloaded, proven, and found again', async ({ updates: { downloader, told }, folder }) => {
  const path = join(folder, 'Downloads', INSTALLER_NAME)
  expect(await downloader.download()).toMatchObject({ state: 'done', version: '1.2.4', path })
  expect(INSTALLER.equals(await readFile(path))).toBe(true)
  // The number of progress reports depends on timing, so neighbours with the same state are folded
  // into one.
  expect(told.map(({ state }) => state).filter((state, index, all) => state !== all[index - 1])).toEqual([
    'downloading',
    'verifying',
    'done',
  ])
  // Emptied in place, because `send` keeps pushing to this very array.
  told.length = 0
  await downloader.download()
  expect(told).toMatchObject([{ state: 'done' }])

  // Zeros of the same length pass the size comparison, so only the digest can tell that the file
  // must be fetched again.
  await writeFile(path, Buffer.alloc(INSTALLER.length))
  expect(await downloader.download()).toMatchObject({ state: 'done' })
  expect(INSTALLER.equals(await readFile(path))).toBe(true)
})

test('a download that can be cancelled leaves nothing', async ({ feed, updates: { downloader }, folder }) => {
  feed.sendInstaller = (response) => void response.write(INSTALLER.subarray(0, 1000)) // and then nothing more
  const first = downloader.download()
  // The first report says 0 bytes and comes before the request, so waiting for 'downloading' alone
  // would be too early.
  while (downloader.state.state !== 'downloading' || downloader.state.received === 0) {
    await new Promise((later) => setTimeout(later, 10))
  }
  // The first transfer never ends by itself; if this call waited for it, the test would hang.
  expect(await downloader.download()).toMatchObject({ state: 'downloading', received: 1000, total: INSTALLER.length })
  downloader.cancel()
  expect(await first).toEqual({ state: 'idle' })
  expect(await readdir(join(folder, 'Downloads'))).toEqual([])
})

test.for<[string, (feed: Feed) => void, string]>([
  [
    'another file than published',
    (feed) => (feed.asset.sha256 = 'f'.repeat(64)),
    'Checksum mismatch: expected ffffffffffff…, got ',
  ],
  [
    'a missing file',
    (feed) => (feed.sendInstaller = (response) => response.writeHead(404).end()),
    'Download failed: HTTP 404',
  ],
  ['a name that leads elsewhere', (feed) => (feed.asset.filename = '../.bashrc'), 'outside the download folder'],
  ['the release that runs already', (feed) => (feed.version = '1.2.3'), 'No update available for this platform.'],
])('%s is refused', async ([, change, message], { feed, updates: { downloader }, folder }) => {
  change(feed)
  expect(await downloader.download()).toMatchObject({ state: 'error', message: expect.stringContaining(message) })
  const downloads = join(folder, 'Downloads')
  // The bad name and the release that runs already end before the folder is made. In the other two
  // cases it exists and must be empty, with no `.part` file left.
  expect(existsSync(downloads) ? await readdir(downloads) : []).toEqual([])
  expect(await downloader.open()).toBe('Nothing downloaded yet.')
})

test('a check tells what it found or why it failed', async ({ feed }) => {
  expect(await checkForUpdate('1.2.3', feed.url)).toMatchObject({ updateAvailable: true, latest: { version: '1.2.4' } })
  feed.version = null
  const nothing = { latest: null, updateAvailable: false, asset: null }
  const none = await checkForUpdate('1.2.3', feed.url)
  expect(none).toMatchObject(nothing)
  // Having no release is a normal answer, not a failure, and `toMatchObject` would let an extra
  // `error` pass.
  expect(none).not.toHaveProperty('error')
  feed.version = 'soon'
  const error = 'latest.json failed validation'
  expect(await checkForUpdate('1.2.3', feed.url)).toMatchObject({ ...nothing, error })
  expect(await checkForUpdate('1.2.3', 'http://127.0.0.1:1')).toMatchObject({ ...nothing, error: 'fetch failed' })
})

test('an update stays known while the feed can’t be asked, and another try follows the feed', async ({
  feed,
  updates,
}) => {
  const { checker, downloader } = updates
  await checker.check()
  const { version, sendInstaller } = feed
  feed.version = 'soon'
  feed.sendInstaller = (response) => response.writeHead(404).end()
  const known = { updateAvailable: true, latest: { version }, error: 'latest.json failed validation' }
  // Version 1.2.4 is kept from the first check, and only the error is new.
  expect(await checker.check()).toMatchObject(known)
  // The kept result names the asset, so the broken manifest isn't asked for; the installer's 404
  // is what fails.
  expect(await downloader.download()).toMatchObject({ state: 'error', version })
  Object.assign(feed, { version: '1.2.5', sendInstaller })
  // After that error `download` no longer relies on the kept 1.2.4 but checks again, and so finds
  // 1.2.5.
  expect(await downloader.download()).toMatchObject({ state: 'done', version: '1.2.5' })
})

test('versions count by their numbers', () => {
  const newer = (a: string, b: string) => compareVersions(a, b) > 0
  // As text '1.10.0' would sort before '1.9.9'. A suffix is ignored, which makes the second pair
  // equal, and 'unknown' compares as 0.
  expect([newer('1.10.0', '1.9.9'), newer('v1.2.3', '1.2.3-beta'), newer('2.0.0', 'unknown')]).toEqual([
    true,
    false,
    false,
  ])
})

test('an Arm Mac takes its own installer, and any for x64 before none', () => {
  const assets = [
    ['linux', 'arm64', 'deb'],
    ['darwin', 'x64', 'zip'],
    ['darwin', 'x64', 'dmg'],
    ['darwin', 'arm64', 'zip'],
  ].map(([platform, arch, kind]) => ({ platform, arch, kind }) as ReleaseAsset)
  const picked = (platform: string, arch: string, from = assets) => pickAsset(from, platform, arch)
  // The processor counts before the kind: the arm64 zip wins although dmg is preferred to zip.
  expect(picked('darwin', 'arm64')).toBe(assets[3])
  // Without it the x64 files remain, and the dmg wins although the zip is listed first.
  expect(picked('darwin', 'arm64', assets.slice(0, 3))).toBe(assets[2])
  // The only Linux asset is for arm64, which an x64 machine can't run; for freebsd no kinds are
  // listed.
  expect([picked('linux', 'x64'), picked('freebsd', 'x64')]).toEqual([null, null])
})

/*
 * Runs verifyCadMacApp and unpackCadMacApp on a folder laid out like the application, with a
 * recorder in place of the system's tools. A test gets its own folder from the `app` fixture,
 * whose describe function rewrites the manifest. The recorded calls show which tools ran and in
 * what order, and that none ran where an earlier check had refused.
 */
import { access, mkdir, mkdtemp, realpath, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buildZip } from '@orvenix/common/zip'
import { beforeEach, expect, test as base } from 'vitest'
import { writeProgram } from '../../../../tests/program.ts'
import { unpackCadMacApp, verifyCadMacApp } from './mac-app.ts'
import { CAD_BRIDGE_COMMIT, CAD_FREECAD_COMMIT } from './release.ts'

const BUNDLE = {
  format: 1,
  engine: 'native',
  target: 'darwin-arm64',
  freecadCommit: CAD_FREECAD_COMMIT,
  qelCadCommit: CAD_BRIDGE_COMMIT,
  bridge: 'bridge.cjs',
  freecadApiServer: 'bridge.cjs',
  web: '.',
  pythonHome: '.',
  libraryPaths: ['.'],
  environmentPaths: { HOME: '.' },
}

interface Fixtures {
  app: {
    path: string
    /** The folder of the "bundle.json". */
    resources: string
    /**
     * Writes "bundle.json" anew from BUNDLE and the changes. A field changed to undefined is
     * dropped, as JSON has no such value.
     */
    describe: (changes: object) => Promise<void>
  }
}

const test = base.extend<Fixtures>({
  // oxlint-disable-next-line no-empty-pattern -- Vitest reads the pattern to find the fixtures used
  async app({}, provide) {
    // On a Mac the temporary folder lies behind a link. verifyCadMacApp gives a resolved path, so
    // the expected one must be resolved, too.
    const folder = await realpath(await mkdtemp(join(tmpdir(), 'orvenix-mac-')))
    const path = join(folder, 'CADRuntime.app')
    const resources = join(path, 'Contents/Resources/cad')
    await mkdir(resources, { recursive: true })
    await writeProgram(resources, 'bridge', '')
    const describe = (changes: object) =>
      writeFile(join(resources, 'bundle.json'), JSON.stringify({ ...BUNDLE, ...changes }))
    await describe({})
    await provide({ path, resources, describe })
    // Runs once the test is over, since provide waits for it.
    await rm(folder, { recursive: true, maxRetries: 5 })
  },
})
beforeEach(({ skip }) =>
  skip(process.platform === 'win32', 'Windows lacks the links and programs of such an application'),
)

/** A system whose tools agree with everything. */
function tools() {
  const calls: string[] = []
  const run = async (tool: string, args: string[]) => void calls.push([tool, ...args].join(' '))
  return { calls, run }
}

test('an application counts once signature, notarisation and the system agree', async ({ app }) => {
  await symlink('bridge.cjs', join(app.resources, 'current'))
  const { calls, run } = tools()
  expect(await verifyCadMacApp(app.path, run)).toBe(join(app.resources, 'bundle.json'))
  expect(calls.map((call) => call.split(' ')[0])).toEqual(['/usr/bin/codesign', '/usr/bin/xcrun', '/usr/sbin/spctl'])
  expect(calls[0]).toContain('-R =anchor apple generic and certificate leaf[subject.OU] = "')

  // Agrees to the first two tools, so the refusal comes from the last one and has to reach the
  // caller.
  const refuse = async (tool: string) => {
    if (tool.endsWith('spctl')) throw new Error('rejected')
  }
  await expect(verifyCadMacApp(app.path, refuse)).rejects.toThrow('rejected')
})

test('links may not lead out of the signed application', async ({ app }) => {
  const { calls, run } = tools()
  await symlink(app.path, `${app.path}.alias`)
  await expect(verifyCadMacApp(`${app.path}.alias`, run)).rejects.toThrow('CAD runtime app must not be an alias')
  await symlink('/etc', join(app.resources, 'libraries'))
  await expect(verifyCadMacApp(app.path, run)).rejects.toThrow('CAD runtime link escapes signed app')
  // Both refusals come before any tool is started.
  expect(calls).toEqual([])
})

// The tools agree here, so the manifest alone decides. 'a/../../b' is refused for its text, while
// 'python' reads as a proper path and fails with ENOENT, because nothing of that name exists.
// Unlike test.each, test.for hands over a row as one argument, which leaves the second for the
// fixtures.
test.for<[string, object]>([
  ['Installed FreeCAD API engine is incompatible', { engine: 'mock' }],
  ['Installed FreeCAD API engine is incompatible', { freecadCommit: 'f'.repeat(40) }],
  ['Unsafe installed runtime path', { web: undefined }],
  ['Unsafe installed runtime path', { bridge: '/bin/sh' }],
  ['Unsafe installed runtime path', { libraryPaths: ['.', 'a/../../b'] }],
  ['Unsafe installed runtime path', { environmentPaths: { HOME: '..' } }],
  ['ENOENT', { pythonHome: 'python' }],
])('"%s": %j', async ([refusal, changes], { app }) => {
  await app.describe(changes)
  await expect(verifyCadMacApp(app.path, tools().run)).rejects.toThrow(refusal)
})

test('a download is unpacked only when it is harmless', async ({ app }) => {
  const folder = join(app.path, '..')
  const archive = join(folder, 'runtime.zip')
  const { calls, run } = tools()
  await writeFile(archive, buildZip([{ name: '../evil', data: new Uint8Array() }]))
  await expect(unpackCadMacApp(archive, folder, 100, run)).rejects.toThrow('Unsafe archive path')
  expect(calls).toEqual([])
  await writeFile(archive, buildZip([{ name: 'CADRuntime.app/a', data: new Uint8Array() }]))
  await unpackCadMacApp(archive, folder, 100, run)
  // Eight hex digits hold the seconds since 1970 until the year 2106. The path is left open after
  // its first slash, so one matcher serves both the archive and the application.
  const mark = expect.stringMatching(/^\/usr\/bin\/xattr -w com\.apple\.quarantine 0081;[0-9a-f]{8};Tallvine; \//)
  expect(calls).toEqual([mark, `/usr/bin/ditto -x -k ${archive} ${folder}`, mark])
  // Fails if unpacking had removed the archive, which is left to the caller.
  await access(archive)
})

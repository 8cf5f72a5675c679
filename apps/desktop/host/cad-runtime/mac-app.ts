/*
 * Unpacks a downloaded runtime, and proves that an application is the pinned one. Unpacking
 * validates the archive before the system's tools mark and extract it. Verifying looks at files
 * and links first, then has the tools judge signature, notarisation and system policy, and reads
 * the manifest last. A step that fails throws, so the later ones can build on those before.
 */
import { execFile } from 'node:child_process'
import { lstat, readdir, readFile, realpath } from 'node:fs/promises'
import { isAbsolute, join, relative, sep } from 'node:path'
import { promisify } from 'node:util'
import { record } from '@orvenix/common/record'
import { validateCadArchive } from './archive-check.ts'
import { CAD_BRIDGE_COMMIT, CAD_FREECAD_COMMIT, CAD_TARGET, CAD_TEAM } from './release.ts'

/** Signed with a Developer ID of the expected team, whose certificate comes from Apple. */
const CAD_MAC_REQUIREMENT = `=anchor apple generic and certificate leaf[subject.OU] = "${CAD_TEAM}" and certificate leaf[field.1.2.840.113635.100.6.1.13] exists`

type Command = (tool: string, args: string[]) => Promise<unknown>

/** Runs a tool of the system, which has to end well. */
const command: Command = (tool, args) => promisify(execFile)(tool, args, { timeout: 120_000, maxBuffer: 1024 * 1024 })

/** Extracts a download that is proven to be harmless. Its files count as downloaded, so the system checks them, too. */
export async function unpackCadMacApp(archive: string, folder: string, maxBytes: number, run = command): Promise<void> {
  // Has to come before any tool touches the archive: a refusal here leaves nothing extracted.
  await validateCadArchive(archive, maxBytes)
  const time = Math.floor(Date.now() / 1000).toString(16)
  const markDownloaded = (path: string) =>
    run('/usr/bin/xattr', ['-w', 'com.apple.quarantine', `0081;${time};Tallvine;`, path])
  await markDownloaded(archive)
  await run('/usr/bin/ditto', ['-x', '-k', archive, folder])
  // The folder exists only after the extraction, so its mark comes last.
  await markDownloaded(join(folder, 'CADRuntime.app'))
}

/** Proves that an application is the pinned runtime, signed and accepted. Gives the path of its "bundle.json". */
export async function verifyCadMacApp(app: string, run = command): Promise<string> {
  // The realpath below would follow an alias silently; lstat sees the link itself.
  if ((await lstat(app)).isSymbolicLink()) throw new Error('CAD runtime app must not be an alias')
  const root = await realpath(app)
  await checkFiles(root, root)
  await run('/usr/bin/codesign', ['--verify', '--deep', '--strict', '-R', CAD_MAC_REQUIREMENT, root])
  await run('/usr/bin/xcrun', ['stapler', 'validate', root])
  await run('/usr/sbin/spctl', ['--assess', '--type', 'execute', root])

  const folder = join(root, 'Contents', 'Resources', 'cad')
  const bundle = join(folder, 'bundle.json')
  // Without a usable record, the empty object fails the comparison with `expected`.
  const manifest = record(JSON.parse(await readFile(bundle, 'utf8'))) ?? {}
  const expected = {
    format: 1,
    engine: 'native',
    target: CAD_TARGET,
    freecadCommit: CAD_FREECAD_COMMIT,
    qelCadCommit: CAD_BRIDGE_COMMIT,
  }
  if (Object.entries(expected).some(([name, value]) => manifest[name] !== value)) {
    throw new Error('Installed FreeCAD API engine is incompatible')
  }
  const { bridge, freecadApiServer, web, pythonHome, libraryPaths, environmentPaths } = manifest
  // Object.values reads a plain list and named paths alike, and a missing one adds nothing.
  const lists = [libraryPaths, environmentPaths].flatMap((paths): unknown[] => Object.values(paths ?? {}))
  for (const path of [bridge, freecadApiServer, web, pythonHome, ...lists]) {
    // Refuses '..' as a segment by its text, even where the path would stay inside.
    if (typeof path !== 'string' || isAbsolute(path) || path.includes('\\') || path.split('/').includes('..')) {
      throw new Error('Unsafe installed runtime path')
    }
    // A path without '..' can still lead out through a link. It starts at the manifest's folder,
    // but may end anywhere in the application; one that does not exist fails in realpath.
    if (!isInside(root, await realpath(join(folder, path)))) {
      throw new Error('Installed runtime path escapes signed app')
    }
  }
  return bundle
}

/** The signature covers only what lies inside. */
async function checkFiles(root: string, folder: string): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name)
    if (entry.isSymbolicLink()) {
      // A link is judged by where it ends and is not descended into. One that leads nowhere fails
      // in realpath.
      if (!isInside(root, await realpath(path))) throw new Error('CAD runtime link escapes signed app')
    } else if (entry.isDirectory()) {
      await checkFiles(root, path)
    } else if (!entry.isFile()) {
      throw new Error('Unsupported runtime file')
    }
  }
}

function isInside(root: string, path: string): boolean {
  // For the root '/x/App', the root itself gives '' and counts as inside, while '/x/b' gives
  // '../b' and does not. The separator matters, since a file inside may be called '..b'.
  const way = relative(root, path)
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

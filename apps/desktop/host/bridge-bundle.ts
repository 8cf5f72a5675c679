import { existsSync, readFileSync } from 'node:fs'
import { dirname, isAbsolute, join, resolve, win32 } from 'node:path'
import { resolveProjectsDirectory } from '@orvenix/common/node/folders'
import { record } from '@orvenix/common/record'

/** A folder that ships a bridge with all it needs, described by its "bundle.json". */
export class BridgeBundle {
  readonly root: string
  readonly manifest: Record<string, unknown>
  readonly #name: string

  /** `name` is the bundle's in sentences for the user. */
  constructor(manifestPath: string, name: string) {
    this.root = dirname(resolve(manifestPath))
    this.manifest = record(JSON.parse(readFileSync(manifestPath, 'utf8'))) ?? {}
    this.#name = name
    if (this.manifest['format'] !== 1) throw new Error(`unsupported ${name} format in ${manifestPath}`)
  }

  /** The path that a field names; `label` is how a missing one is called. */
  path(field: string, label: string, fallback?: string): string {
    const value = this.manifest[field] ?? fallback
    if (typeof value !== 'string') throw new Error(`${this.#name} names no ${label}`)
    return this.require(label, resolve(this.root, value))
  }

  require(label: string, path: string): string {
    if (!existsSync(path)) throw new Error(`${this.#name} ${label} is missing: ${path}`)
    return path
  }

  /** The variable that leads a program to the libraries of the bundle before any others. */
  libraryPath(env: NodeJS.ProcessEnv): Record<string, string> {
    const paths = this.manifest['libraryPaths']
    if (!Array.isArray(paths) || paths.length === 0) return {}
    const folders = paths.map((path) => this.require('library path', resolve(this.root, String(path))))
    return { LD_LIBRARY_PATH: [...folders, ...(env['LD_LIBRARY_PATH'] ? [env['LD_LIBRARY_PATH']] : [])].join(':') }
  }

  environment(): Record<string, string> {
    return Object.fromEntries(
      Object.entries(record(this.manifest['environment']) ?? {}).map(([name, value]) => [name, String(value)]),
    )
  }
}

/** The projects folder as bridges get it, who compare it letter by letter. */
export function workspaceRoot(env: NodeJS.ProcessEnv): string {
  const folder = resolveProjectsDirectory(env)
  return isAbsolute(folder) || win32.isAbsolute(folder) ? folder : resolve(folder)
}

/** The entry script of a bridge's source tree. */
export function bridgeSource(checkout: string, name: string): string {
  const entry = join(checkout, 'packages', 'bridge', 'src', 'main.ts')
  if (existsSync(entry)) return entry
  throw new Error(`${name} source checkout is missing packages/bridge/src/main: ${checkout}`)
}

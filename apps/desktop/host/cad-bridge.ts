/*
 * Works out how to start the CAD bridge and supervises it for the core service.
 * `resolveCadBackend` turns settings into a command, from a source checkout or else from a bundle.
 * `CadSupervisor.start` then uses a fitting bridge that already runs at the command's address, or
 * starts one. The command is shared and changeable: when a foreign server holds the usual port,
 * address and token are replaced in it. For that reason the core service's variables are read from
 * it only at the end.
 */
import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { isAbsolute, join, relative, resolve } from 'node:path'
import { record } from '@orvenix/common/record'
import { BridgeBundle, bridgeSource, workspaceRoot } from './bridge-bundle.ts'
import {
  bearer,
  moveToFreePort,
  portTaken,
  readJson,
  scriptRunner,
  shown,
  Sidecar,
  type SidecarCommand,
} from './child-service.ts'

const NAME = 'Tallvine CAD bridge'
/**
 * Limits the token check at `/sessions`, in milliseconds.
 */
const PROBE_MS = 750

interface CadCommand extends SidecarCommand {
  /** The bridge refuses everybody who doesn't send it. */
  token: string
}

/** How to start the bridge to the CAD engine; null when there is none. */
export function resolveCadBackend(
  { packaged, resourcesDir }: { packaged: boolean; resourcesDir: string },
  env: NodeJS.ProcessEnv = process.env,
): CadCommand | null {
  const fixedUrl = Boolean(env['ORVENIX_QEL_CAD_BRIDGE_URL'])
  const url = (env['ORVENIX_QEL_CAD_BRIDGE_URL'] || 'http://127.0.0.1:4030').replace(/\/+$/, '')
  // A token from the settings counts only together with an address from the settings. In all other
  // cases a random one is made, so each resolved command has its own.
  const token = (fixedUrl && env['ORVENIX_QEL_CAD_BRIDGE_TOKEN']?.trim()) || mintCadBridgeToken()
  const common = () => ({
    QEL_CAD_BRIDGE_TOKEN: token,
    ...(env['FREECAD_USER_HOME'] && { FREECAD_USER_HOME: env['FREECAD_USER_HOME'] }),
    PORT: new URL(url).port || '4030',
    HOST: '127.0.0.1',
    WORKSPACE_ROOT: workspaceRoot(env),
  })

  // A packaged application ignores the source setting. Otherwise a checkout goes before a bundle.
  const source = packaged ? '' : env['ORVENIX_QEL_CAD_SOURCE']?.trim()
  if (source) return { ...fromSource(resolve(source), common(), env), url, fixedUrl, token }
  const manifestPath = env['ORVENIX_QEL_CAD_BUNDLE'] || join(resourcesDir, 'cad', 'bundle.json')
  // Only a missing manifest means that there is no bridge. A manifest that is there but faulty
  // throws further on.
  if (!existsSync(manifestPath)) return null
  return { ...fromBundle(manifestPath, packaged, common(), env), url, fixedUrl, token }
}

/** The bridge of a verified runtime, which no source checkout and no stand-in for the engine may replace. */
export const resolveInstalledCad = (resourcesDir: string, bundle: string, preferences: string): CadCommand | null =>
  resolveCadBackend(
    { packaged: true, resourcesDir },
    { ...process.env, ORVENIX_QEL_CAD_BUNDLE: bundle, FREECAD_USER_HOME: preferences },
  )

const mintCadBridgeToken = () => randomBytes(32).toString('base64url')

function fromSource(checkout: string, common: Record<string, string>, env: NodeJS.ProcessEnv) {
  const runner = scriptRunner(env)
  const mockServer = join(checkout, 'packages', 'mock-server', 'src', 'main.ts')
  const web = join(checkout, 'apps', 'web', 'dist')
  // The web pages are optional: without a build of them the variable is left out.
  const served: Record<string, string> = existsSync(web) ? { STATIC_DIR: web } : {}
  return {
    command: runner,
    args: [bridgeSource(checkout, 'Tallvine CAD')],
    cwd: checkout,
    env: {
      ...common,
      FREECAD_API_SERVER: env['FREECAD_API_SERVER']?.trim() || `"${runner}" "${mockServer}"`,
      ...served,
    },
  }
}

function fromBundle(manifestPath: string, packaged: boolean, common: Record<string, string>, env: NodeJS.ProcessEnv) {
  const bundle = new BridgeBundle(manifestPath, 'Tallvine CAD bundle')
  // Checked before any path is resolved, so a packaged bundle with another engine, or with none
  // named, fails for this reason first.
  if (packaged && bundle.manifest['engine'] !== 'native') {
    throw new Error('Packaged CAD requires a native engine manifest; mock fallback is forbidden')
  }
  // These paths must exist and stay inside the bundle. With the root "/b", "../secrets" becomes
  // "/secrets", whose relative path starts with ".." and is refused. On Windows a path on another
  // drive has no relative form and stays absolute, so that is tested too.
  const environmentPaths = Object.entries(record(bundle.manifest['environmentPaths']) ?? {}).map(([name, value]) => {
    const path = resolve(bundle.root, String(value))
    const inside = relative(bundle.root, path)
    if (inside.startsWith('..') || isAbsolute(inside) || !existsSync(path)) {
      throw new Error(`Invalid CAD runtime environment path: ${name}`)
    }
    return [name, path] as const
  })
  const python = pythonEnvironment(bundle)
  const bridge = bundle.path('bridge', 'bridge')
  const apiServer = bundle.path('freecadApiServer', 'FreeCADApiServer')
  const served: Record<string, string> = bundle.manifest['web'] ? { STATIC_DIR: bundle.path('web', 'web UI') } : {}
  // Later entries of `env` win over earlier ones. What the manifest sets freely comes first, so it
  // can't override the token, the port or the projects folder from `common`.
  return {
    command: bridge,
    args: [],
    cwd: bundle.root,
    env: {
      ...bundle.environment(),
      ...Object.fromEntries(environmentPaths),
      ...python,
      ...bundle.libraryPath(env),
      ...common,
      FREECAD_API_SERVER: `"${apiServer}"`, // a command line
      ...served,
    },
  }
}

/** Keeps the interpreter of the engine away from the user's own packages, and from writing into the bundle. */
function pythonEnvironment({ root, manifest }: BridgeBundle): Record<string, string> {
  const { pythonHome } = manifest
  // A bundle without this field sets no Python variables, but one that names a missing folder is
  // an error.
  if (typeof pythonHome !== 'string') return {}
  const home = resolve(root, pythonHome)
  if (!existsSync(home)) throw new Error(`CAD Python runtime missing: ${home}`)
  return { PYTHONHOME: home, PYTHONNOUSERSITE: '1', PYTHONDONTWRITEBYTECODE: '1', VIRTUAL_ENV: '' }
}

/** Finds or starts the bridge that does the core service's work in the CAD engine. */
export class CadSupervisor {
  readonly #command: CadCommand | null
  readonly #bridge = new Sidecar(NAME, 30_000)

  constructor(command: CadCommand | null) {
    this.#command = command
  }

  /** Gives the variables with which the core service finds the bridge. */
  async start(): Promise<Record<string, string>> {
    const command = this.#command
    if (!command) return {}
    if (!(await findsOwnBridge(command))) {
      // A child counts as ready only when its answer has the right name and projects folder, so
      // some other server at the address isn't mistaken for it.
      await this.#bridge.start(command, async () => {
        const health = await bridgeHealth(command)
        return health !== null && cadIdentityMismatch(health, command) === null
      })
    }
    // Read after the steps above, since they may have changed both values.
    return { ORVENIX_QEL_CAD_BRIDGE_URL: command.url, ORVENIX_QEL_CAD_BRIDGE_TOKEN: command.token }
  }

  /**
   * A bridge that was found running was never handed to `#bridge`, so this is about our own child.
   */
  stop(): Promise<void> {
    return this.#bridge.stop()
  }
}

/** Whether a bridge for us runs already. Where another program answers, ours moves to a free port. */
async function findsOwnBridge(command: CadCommand): Promise<boolean> {
  const health = await bridgeHealth(command)
  // Only a server that calls itself our bridge is asked about the token; for others the name
  // already settles it.
  const refused = health?.['name'] === '@qel-cad/bridge' && !(await acceptsToken(command))
  const difference = refused ? 'it requires a different bridge token' : health && cadIdentityMismatch(health, command)
  if (health && !difference) return true
  // No readable health and a free port mean that nobody is there, so the bridge can start at this
  // address. If the port is held all the same, a foreign server has it.
  if (!health && !(await portTaken(command.url))) return false
  // The user chose this address, so moving away silently would ignore the choice. The error gives
  // the difference, and the hint about the token only if that was the cause.
  if (command.fixedUrl) {
    const reason = difference ? ` (${difference})` : ''
    const hint = difference?.includes('token') ? '; set ORVENIX_QEL_CAD_BRIDGE_TOKEN to its token' : ''
    throw new Error(`${NAME} URL ${command.url} is taken by another server${reason}${hint}`)
  }
  await moveToFreePort(command, NAME)
  command.token = mintCadBridgeToken() // whoever answers at the old address has seen the first one
  // The child reads its token from here while our requests use `command.token`. If the two
  // differed, it would refuse us.
  command.env['QEL_CAD_BRIDGE_TOKEN'] = command.token
  return false
}

const bridgeHealth = async ({ url, token }: CadCommand) => record(await readJson(`${url}/health`, token))

async function acceptsToken({ url, token }: CadCommand): Promise<boolean> {
  try {
    const signal = AbortSignal.timeout(PROBE_MS)
    const { status } = await fetch(`${url}/sessions`, { headers: bearer(token), signal })
    // Only 401 and 403 speak against the token; other statuses, even an error, say nothing about
    // it. No answer in time counts as not accepted.
    return status !== 401 && status !== 403
  } catch {
    return false
  }
}

function cadIdentityMismatch({ name, workspaceRoot }: Record<string, unknown>, { env }: CadCommand): string | null {
  if (name !== '@qel-cad/bridge') return `a ${typeof name === 'string' ? name : 'different'} server`
  // Compared as text, so the same folder written differently counts as another workspace.
  if (workspaceRoot === env['WORKSPACE_ROOT']) return null
  return `workspace ${shown(workspaceRoot)}, expected ${env['WORKSPACE_ROOT']}`
}

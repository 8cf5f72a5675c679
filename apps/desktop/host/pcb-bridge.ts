/*
 * Finds the bundle with the PCB bridge and KiCad, makes sure that a bridge of this very run
 * answers, and gives the core service the variables to reach both. `resolvePcbBackend` turns the
 * manifest and environment into a command, which `PcbSupervisor` then starts. Whether a bridge
 * belongs to this run is read from its `/health` answer, compared with the command's environment.
 * The command's address may change on the way, so the core service's variables are derived from it
 * last.
 */
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { record } from '@orvenix/common/record'
import { BridgeBundle, bridgeSource, workspaceRoot } from './bridge-bundle.ts'
import {
  moveToFreePort,
  portTaken,
  readJson,
  scriptRunner,
  shown,
  Sidecar,
  type SidecarCommand,
} from './child-service.ts'

const NAME = 'Tallvine PCB bridge'

/** How to start the bridge to KiCad; null when none ships with this application. */
export function resolvePcbBackend(resourcesDir: string, env: NodeJS.ProcessEnv = process.env): SidecarCommand | null {
  const override = env['ORVENIX_QK_PCB_BRIDGE_BIN']?.trim()
  const source = env['ORVENIX_QK_PCB_SOURCE']?.trim()
  // An override also moves the search for the manifest: /opt/pcb/bridge looks for
  // /opt/pcb/bundle.json, unless ORVENIX_QK_PCB_BUNDLE names the manifest itself.
  const folder = override ? dirname(override) : join(resourcesDir, 'pcb')
  const manifestPath = env['ORVENIX_QK_PCB_BUNDLE'] || join(folder, 'bundle.json')
  // No manifest is no error: the supervisor then starts nothing and gives the core service no
  // variables.
  if (!existsSync(manifestPath)) return null

  const bundle = new BridgeBundle(manifestPath, 'Tallvine PCB bundle')
  const freerouting = resolveFreerouting(bundle)
  const bridge = override ? bundle.require('bridge', resolve(override)) : bundle.path('bridge', 'bridge')
  const kicadCli = bundle.path('kicadCli', 'kicad-cli')
  const stockData = bundle.path('stockData', 'stock data', 'kicad/share/kicad')
  const footprints = bundle.path('footprints', 'footprints')
  const symbols = bundle.path('symbols', 'symbols')
  const libraries = bundle.libraryPath(env)
  const router: Record<string, string> = bundle.manifest['qelRouter']
    ? { QEL_ROUTER_MODULE: bundle.path('qelRouter', 'qel_router') }
    : {}

  // Slashes at the end go, because `/health` is appended to this address later.
  const url = (env['ORVENIX_QK_PCB_BRIDGE_URL'] || 'http://127.0.0.1:4020').replace(/\/+$/, '')
  // A source checkout replaces only the program, its arguments and its folder; KiCad and the
  // libraries still come from the bundle. In `env` later entries win over earlier ones of the same
  // name.
  return {
    ...(source ? startScript(resolve(source), env) : { command: bridge, args: [], cwd: bundle.root }),
    url,
    fixedUrl: Boolean(env['ORVENIX_QK_PCB_BRIDGE_URL']),
    env: {
      ...bundle.environment(),
      ...libraries,
      PORT: new URL(url).port || '4020',
      HOST: '127.0.0.1',
      KICAD_CLI: kicadCli,
      KICAD_STOCK_DATA_HOME: stockData,
      KICAD_FOOTPRINT_DIR: footprints,
      KICAD_SYMBOL_DIR: symbols,
      // KiCad's own library tables use these names; without them it would find the libraries of another installation.
      KICAD10_FOOTPRINT_DIR: footprints,
      KICAD10_SYMBOL_DIR: symbols,
      ORVENIX_RUNTIME_ID: env['ORVENIX_RUNTIME_ID']?.trim() || randomUUID(),
      ORVENIX_DESKTOP_PID: env['ORVENIX_DESKTOP_PID']?.trim() || String(process.pid),
      ...router,
      ...freerouting,
      WORKSPACE_ROOT: workspaceRoot(env),
    },
  }
}

/** The router may be missing. The bridge then gets paths that lead nowhere, so that it doesn't look for others. */
function resolveFreerouting(bundle: BridgeBundle): Record<string, string> {
  // The manifest may lack the entry or hold something other than text; either way the fallback
  // names below apply.
  const { jar, java } = record(bundle.manifest['freerouting']) ?? {}
  const jarPath = resolve(bundle.root, typeof jar === 'string' ? jar : '.freerouting-unavailable.jar')
  const javaPath = resolve(bundle.root, typeof java === 'string' ? java : '.freerouting-unavailable-java')
  // Only a warning: the paths are handed on even if one of the two files is missing.
  if (!existsSync(jarPath) || !existsSync(javaPath)) {
    console.warn('[pcb] bundled Freerouting unavailable; automatic routing will use qel_router')
  }
  return { FREEROUTING_JAR: jarPath, QK_PCB_JAVA: javaPath }
}

function startScript(checkout: string, env: NodeJS.ProcessEnv) {
  bridgeSource(checkout, 'Tallvine PCB')
  const run = ['run', 'start', '--workspace', '@qk-pcb/bridge']
  // npm sets this variable for the scripts that it runs. Its own script file then becomes the
  // first argument of the runner; otherwise `npm` must be on the search path.
  const npm = env['npm_execpath']
  return { command: npm ? scriptRunner(env) : 'npm', args: npm ? [npm, ...run] : run, cwd: checkout }
}

/** Finds or starts the bridge that does the core service's work in KiCad. */
export class PcbSupervisor {
  readonly #command: SidecarCommand | null
  readonly #bridge = new Sidecar(NAME, 60_000)

  constructor(command: SidecarCommand | null) {
    this.#command = command
  }

  /** Gives the variables with which the core service finds the bridge and KiCad. */
  async start(): Promise<Record<string, string>> {
    const command = this.#command
    if (!command) return {}
    // The port is settled first, since the health check and the start both use the command's
    // address. A bridge of this run that already answers is used as it is. The same check tells
    // the sidecar when a new one is up.
    await leaveForeignPort(command)
    if (!(await isHealthy(command))) await this.#bridge.start(command, () => isHealthy(command))
    return corePcbEnvironment(command)
  }

  stop(): Promise<void> {
    return this.#bridge.stop()
  }
}

/** Moves to a free port when the usual one is held by another run's bridge or by some other program. */
async function leaveForeignPort(command: SidecarCommand): Promise<void> {
  const health = await bridgeHealth(command.url)
  // Empty both when no bridge answers and when the one that answers is ours; `health` tells the
  // two apart below.
  const difference = health && identityMismatch(health, command)
  // An address that was set explicitly is kept. A bridge of another run there is an error, while a
  // silent address is left for the start.
  if (command.fixedUrl) {
    if (difference) throw new Error(`${NAME} identity mismatch at explicit URL ${command.url}: ${difference}`)
    return
  }
  // Stays if our own bridge answers or if nothing holds the port. It moves if the bridge is
  // another run's, or if no bridge answers but the port is taken.
  if (!difference && (health || !(await portTaken(command.url)))) return
  // Kept for the message, because the move changes the command's address.
  const oldUrl = command.url
  await moveToFreePort(command, NAME)
  console.error(
    difference
      ? `[pcb] bridge at ${oldUrl} belongs to another runtime (${difference}); starting bundled bridge at ${command.url}`
      : `[pcb] another program holds the port of ${oldUrl}; starting bundled bridge at ${command.url}`,
  )
}

async function isHealthy(command: SidecarCommand): Promise<boolean> {
  // The address is read from the command at each call, so after a move the new port is asked.
  const health = await bridgeHealth(command.url)
  return health !== null && identityMismatch(health, command) === null
}

async function bridgeHealth(url: string): Promise<Record<string, unknown> | null> {
  const health = record(await readJson(`${url}/health`))
  // Some other program may answer on this port, so only the right name counts as a bridge.
  return health?.['name'] === '@qk-pcb/bridge' ? health : null
}

/** In what a bridge differs from the one that this run would start. */
function identityMismatch(health: Record<string, unknown>, { env }: SidecarCommand): string | null {
  const router = env['JS_AUTOROUTER_MODULE']
  // The comparison is strict and converts nothing. The bridge reports its owner as a number while
  // the environment holds text, hence `Number`: 4711 would differ from '4711'.
  const tests: [what: string, found: unknown, expected: unknown][] = [
    ['runtime', health['runtimeId'], env['ORVENIX_RUNTIME_ID']],
    ['desktop owner', health['ownerPid'], Number(env['ORVENIX_DESKTOP_PID'])],
    ['kicad-cli', health['kicadCli'], env['KICAD_CLI']],
    ['workspace', health['workspaceRoot'], env['WORKSPACE_ROOT']],
  ]
  if (router) tests.push(['router', record(health['jsAutorouter'])?.['module'], router])
  // Only the first difference is named; one is enough to treat the bridge as foreign.
  const different = tests.find(([, found, expected]) => found !== expected)
  if (!different) return null
  const [what, found, expected] = different
  return `${what} ${shown(found)}, expected ${shown(expected)}`
}

function corePcbEnvironment({ url, env }: SidecarCommand): Record<string, string> {
  // Names must match as a whole. KICAD_CLI and KICAD10_SYMBOL_DIR pass, while PORT, HOST and
  // FREEROUTING_JAR stay with the bridge.
  const shared =
    /^(ORVENIX_KICAD_MODELS|KICAD\d+_3DMODEL_DIR|KICAD_CLI|KICAD_STOCK_DATA_HOME|KICAD(10)?_(FOOTPRINT|SYMBOL)_DIR|ORVENIX_RUNTIME_ID|ORVENIX_DESKTOP_PID|LD_LIBRARY_PATH)$/
  // The bridge's workspace reaches the core service as its projects folder, so that both work on
  // the same files.
  return {
    ...Object.fromEntries(Object.entries(env).filter(([name]) => shared.test(name))),
    ORVENIX_QK_PCB_BRIDGE_URL: url,
    ORVENIX_PROJECTS_DIR: env['WORKSPACE_ROOT'] ?? '',
  }
}

import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { findProgram } from '@orvenix/common/node/programs'
import type { CoreStatusReport } from '@orvenix/model/core-service'
import { type Core, VERSION } from './core.ts'
import { routerCatalog } from './routers.ts'

const ANSWER_MS = 3000

/** What is really there on this computer, as it is found now. */
export async function inspectComputer(
  core: Pick<Core, 'settings' | 'tools' | 'agents'>,
): Promise<CoreStatusReport & { node: string }> {
  const { kicadCliPath, ngspicePath } = core.settings.get()
  const kicad = findProgram([kicadCliPath ?? process.env['KICAD_CLI'] ?? 'kicad-cli'])
  const ngspice = findProgram([ngspicePath ?? 'ngspice'])
  const warnings = [
    kicadCliPath && !kicad ? `The KiCad program ${kicadCliPath} of the settings is missing.` : '',
    ngspicePath && !ngspice ? `The ngspice program ${ngspicePath} of the settings is missing.` : '',
  ]
  return {
    version: VERSION,
    channel: 'public',
    platform: `${process.platform} ${process.arch}`,
    kicad: kicad ? { found: true, path: kicad, version: await versionOf(kicad) } : { found: false },
    ngspice: ngspice ? { found: true, path: ngspice } : { found: false },
    routers: routerCatalog(core).routers.map(({ id, state, ready, description }) => ({
      id,
      present: ['bundled', 'installed'].includes(state),
      ready,
      detail: description,
    })),
    agents: core.agents.map(({ info }) => info),
    warnings: warnings.filter(Boolean),
    node: process.version,
  }
}

async function versionOf(program: string): Promise<string | undefined> {
  try {
    const { stdout } = await promisify(execFile)(program, ['--version'], { timeout: ANSWER_MS })
    return stdout.trim().split('\n')[0]
  } catch {
    return undefined
  }
}

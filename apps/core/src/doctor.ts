import { findProgram, nothingAt } from '@orvenix/common/node/programs'
import type { CoreStatusReport } from '@orvenix/model/core-service'
import { sleep } from './base/clock.ts'
import type { Core } from './core.ts'
import { findKicad, kicadFailure } from './kicad/installed.ts'
import { VERSION } from './base/version.ts'

/** An agent that takes longer to tell what it offers is known the next time. */
const LOOK_MS = 4000

/** What is really there on this computer, as it is found now. */
export async function inspectComputer(
  core: Pick<Core, 'settings' | 'routers' | 'agents'>,
): Promise<CoreStatusReport & { node: string }> {
  const { kicadCliPath, ngspicePath } = core.settings.get()
  const kicad = await findKicad(kicadCliPath)
  const ngspice = findProgram([ngspicePath ?? 'ngspice'])
  await Promise.race([Promise.all(core.agents.map(async (agent) => agent.look?.())), sleep(LOOK_MS)])
  const warnings = [
    kicadCliPath && !kicad
      ? (kicadFailure(kicadCliPath) ??
        (findProgram([kicadCliPath])
          ? `${kicadCliPath} of the settings is no kicad-cli of KiCad 8 or later.`
          : nothingAt(kicadCliPath)))
      : '',
    ngspicePath && !ngspice ? nothingAt(ngspicePath) : '',
  ]
  return {
    version: VERSION,
    channel: 'public',
    platform: `${process.platform} ${process.arch}`,
    kicad: kicad ? { found: true, path: kicad.path, version: kicad.version } : { found: false },
    ngspice: ngspice ? { found: true, path: ngspice } : { found: false },
    routers: core.routers.catalog().routers.map(({ id, state, ready, description }) => ({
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

import { join } from 'node:path'
import {
  DEFAULT_LASER_STENCIL_PRESET,
  LASER_STENCIL_PRESET_IDS,
  LASER_STENCIL_PRESETS,
} from '@orvenix/model/laser-stencils'
import { StencilFiles } from '@orvenix/model/outputs'
import * as z from 'zod'
import type { MadeStencil } from '../../board/fabrication/stencil-print.ts'
import type { Source } from '../../projects/boards.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import { saveExports } from './exports.ts'
import { expectedPcb, expectedSourceSha256 } from '../../design/saved-pcb.ts'
import { defineTool, type ToolContext } from '../tool.ts'

export const exportStencil = defineTool({
  name: 'export_stencil',
  toolset: 'export',
  title: 'Export a stencil to print',
  description:
    'Makes a plate for each side of the saved PCB that takes solder paste, for a 3D printer: exports/stencil-top.stl.',
  args: z.object({
    thicknessMm: z.number().default(0.15).describe('Of the whole plate.'),
    expectedSourceSha256,
  }),
  answer: StencilFiles,
  readOnly: true,
  savesFiles: true,
  job: true,
  async run({ thicknessMm, expectedSourceSha256: expected }, at) {
    if (!(thicknessMm >= 0.05 && thicknessMm <= 2)) {
      throw new Error('A stencil is between 0.05 and 2 mm thick.')
    }
    const pcb = await expectedPcb(at.board, expected)
    return saveStencil(at, pcb, await inWorker('printStencils', { ...pcb, thicknessMm }, at.signal))
  },
})

const setting = z.number().optional()

export const exportLaserStencil = defineTool({
  name: 'export_laser_stencil',
  toolset: 'export',
  title: 'Export a stencil to cut',
  description:
    'Makes a foil for each side of the saved PCB that takes solder paste, for a laser: as a LightBurn job, SVG and DXF in exports/.',
  args: z.object({
    preset: z.enum(LASER_STENCIL_PRESET_IDS).default(DEFAULT_LASER_STENCIL_PRESET).describe('The material.'),
    includeFiducials: z.boolean().optional().describe('Whether to cut holes that hold the foil in place.'),
    apertureOffsetMm: setting,
    kerfMm: setting,
    powerPct: setting,
    speedMmPerS: setting,
    frequencyKhz: setting,
    pulseNs: setting,
    passes: setting,
    alignmentHoleMm: setting,
    expectedSourceSha256,
  }),
  answer: StencilFiles,
  readOnly: true,
  savesFiles: true,
  job: true,
  async run({ preset, expectedSourceSha256: expected, ...given }, at) {
    const chosen = Object.fromEntries(Object.entries(given).filter(([, value]) => value !== undefined))
    const settings = { ...LASER_STENCIL_PRESETS[preset], ...chosen }
    for (const [name, least, most, field] of LIMITS) {
      const value = settings[field]
      if (!(value >= least && value <= most)) {
        const range = most === Infinity ? `at least ${least}` : `between ${least} and ${most}`
        throw new Error(`${name} has to be ${range}, not ${value}.`)
      }
    }
    const pcb = await expectedPcb(at.board, expected)
    return saveStencil(at, pcb, await inWorker('cutStencils', { ...pcb, settings }, at.signal))
  },
})

/** No laser works beyond them. */
const LIMITS = [
  ['The paste-release shrink', -1, 2, 'apertureOffsetMm'],
  ['The kerf compensation', 0, 1, 'kerfMm'],
  ['The power', 0.1, 100, 'powerPct'],
  ['The speed', 0.1, Infinity, 'speedMmPerS'],
  ['The frequency', 0.1, Infinity, 'frequencyKhz'],
  ['The pulse', 0.1, Infinity, 'pulseNs'],
  ['The number of passes', 1, 1000, 'passes'],
  ['The hole diameter', 0.5, 10, 'alignmentHoleMm'],
] as const

async function saveStencil(
  at: ToolContext,
  pcb: Source,
  { files: made, ...about }: MadeStencil,
): Promise<StencilFiles> {
  if (about.apertureCount === 0) throw new Error('This board has no openings for solder paste.')
  const [first = ''] = made.map(({ name }) => name)
  const kind = first.slice(0, first.lastIndexOf('-') + 1)
  const { files, warnings } = await saveExports(at, pcb, 'exports/', { result: made, engine: 'built-in' }, (name) =>
    name.startsWith(kind),
  )
  const path = join(at.project.folder, files[0] ?? '')
  return { path, files, ...about, warnings: [...warnings, ...about.warnings] }
}

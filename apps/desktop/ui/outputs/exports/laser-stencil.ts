import {
  DEFAULT_LASER_STENCIL_PRESET,
  LASER_STENCIL_PRESETS,
  type LaserStencilPreset,
  type LaserStencilPresetId,
} from '@orvenix/model/laser-stencils'

const NUMBERS = [
  'apertureOffsetMm',
  'kerfMm',
  'powerPct',
  'speedMmPerS',
  'frequencyKhz',
  'pulseNs',
  'passes',
  'alignmentHoleMm',
] as const
export type LaserNumber = (typeof NUMBERS)[number]

/** The settings as they are typed. */
export type LaserStencilForm = Record<LaserNumber, string> & {
  preset: LaserStencilPresetId
  includeFiducials: boolean
}

/** What the tool is given; it judges the values itself. */
export type LaserStencilArgs = Partial<Record<LaserNumber, number>> &
  Pick<LaserStencilForm, 'preset' | 'includeFiducials'>

export const laserStencilFormDefaults = (
  preset: LaserStencilPresetId = DEFAULT_LASER_STENCIL_PRESET,
): LaserStencilPreset => LASER_STENCIL_PRESETS[preset]

export function laserStencilFormFromPreset(preset: LaserStencilPresetId): LaserStencilForm {
  const values = laserStencilFormDefaults(preset)
  const numbers = Object.fromEntries(NUMBERS.map((name) => [name, String(values[name])])) as Record<LaserNumber, string>
  return { preset, includeFiducials: values.includeFiducials, ...numbers }
}

export const DEFAULT_LASER_STENCIL_FORM = laserStencilFormFromPreset(DEFAULT_LASER_STENCIL_PRESET)

/** Nothing for what is no decimal number; an emptied field counts as 0. */
export function parseLaserNumber(text: string): number | undefined {
  const written = text.trim()
  const value = Number(written)
  return Number.isFinite(value) && !/^0[box]/i.test(written) ? value : undefined
}

export function laserStencilToolArgs(form: LaserStencilForm): LaserStencilArgs {
  const args: LaserStencilArgs = { preset: form.preset, includeFiducials: form.includeFiducials }
  for (const name of NUMBERS) {
    const value = parseLaserNumber(form[name])
    if (value !== undefined) args[name] = name === 'passes' ? Math.round(value) : value
  }
  return args
}

/** How much narrower openings become on each side; nothing while one of the two fields holds no number. */
export function combinedOffset({ apertureOffsetMm, kerfMm }: LaserStencilForm): string | undefined {
  const [shrink, kerf] = [parseLaserNumber(apertureOffsetMm), parseLaserNumber(kerfMm)]
  return shrink === undefined || kerf === undefined ? undefined : (shrink + kerf).toFixed(3)
}

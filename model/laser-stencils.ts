/** Starting points for cutting stencils with a laser: a guess for each material, to be mended with a test cut. */
export interface LaserStencilPreset {
  id: LaserStencilPresetId
  label: string
  material: string
  thicknessMm: number
  /** On each side, so that paste leaves the opening. */
  apertureOffsetMm: number
  /** What the beam takes away on each side. */
  kerfMm: number
  alignmentHoleMm: number
  includeFiducials: boolean
  powerPct: number
  speedMmPerS: number
  frequencyKhz: number
  pulseNs: number
  passes: number
}

export const LASER_STENCIL_PRESET_IDS = ['mylar-uv', 'kapton', 'stainless-0.1'] as const
export type LaserStencilPresetId = (typeof LASER_STENCIL_PRESET_IDS)[number]
export const DEFAULT_LASER_STENCIL_PRESET: LaserStencilPresetId = 'mylar-uv'

const REGISTRATION = { alignmentHoleMm: 3.2, includeFiducials: true }

export const LASER_STENCIL_PRESETS: Record<LaserStencilPresetId, LaserStencilPreset> = {
  'mylar-uv': {
    ...REGISTRATION,
    id: 'mylar-uv',
    label: '0.1 mm Mylar (PET) · default',
    material: 'Mylar / polyester (PET) film · ComMarker Omni X 355 nm UV',
    thicknessMm: 0.1,
    apertureOffsetMm: 0.05,
    kerfMm: 0.015,
    powerPct: 100,
    speedMmPerS: 1200,
    frequencyKhz: 30,
    pulseNs: 1,
    passes: 2,
  },
  kapton: {
    ...REGISTRATION,
    id: 'kapton',
    label: '0.075 mm Kapton (PI)',
    material: 'Kapton / polyimide (PI) film · Omni X 355 nm UV',
    thicknessMm: 0.075,
    apertureOffsetMm: 0.04,
    kerfMm: 0.015,
    powerPct: 100,
    speedMmPerS: 1600,
    frequencyKhz: 30,
    pulseNs: 1,
    passes: 2,
  },
  'stainless-0.1': {
    ...REGISTRATION,
    id: 'stainless-0.1',
    label: '0.1 mm stainless foil',
    material: 'Stainless-steel stencil foil · UV or fiber galvo',
    thicknessMm: 0.1,
    apertureOffsetMm: 0.05,
    kerfMm: 0.02,
    powerPct: 100,
    speedMmPerS: 20,
    frequencyKhz: 40,
    pulseNs: 1,
    passes: 8,
  },
}

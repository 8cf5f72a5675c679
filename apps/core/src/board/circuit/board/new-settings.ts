import { record } from '@orvenix/common/record'
import { KICAD_PROJECT_PATH } from '@orvenix/model/project-files'
import type { BoardPad } from '../../pcb/pads.ts'
import { designRules } from '../../pcb/rules.ts'
import type { BoardPart, BoardScene } from '../../pcb/scene.ts'
import { roomAt } from '../../route/fitting-widths.ts'
import { isGround, soundsLikeSupply } from '../circuit.ts'
import { settingsOf, withNetWidths } from './net-widths.ts'

/** In millimetres: of supplies of which nobody has said what they carry. */
const SUPPLY = 0.5
/** In millimetres: what sums of places are off by. */
const HAIR = 0.001
/** What tracks and vias measure, in millimetres, and what they do beside the pins of small chips. */
const USUAL = { clearance: 0.2, track_width: 0.25, via_diameter: 0.6, via_drill: 0.3 }
const FINE = { clearance: 0.15, track_width: 0.15, via_diameter: 0.5, via_drill: 0.3 }

/** A new board's KiCad project: design rules that common manufacturers keep, with wide tracks for supplies. */
export function newSettings({ nets, root }: BoardScene): string {
  const settings = {
    board: {
      design_settings: {
        rules: {
          min_clearance: 0.15,
          min_copper_edge_clearance: 0.3,
          min_hole_clearance: 0.15,
          min_through_hole_diameter: 0.2,
          min_resolved_spokes: 1,
        },
      },
    },
    meta: { filename: KICAD_PROJECT_PATH, version: 3 },
    net_settings: {
      // Without this KiCad 9 takes the classes for its own newest kind, and deletes all but the first.
      meta: { version: 3 },
      classes: [{ name: 'Default', ...USUAL }],
      netclass_patterns: [],
    },
  }
  const supplies = nets.filter((net) => {
    const name = net.replace(/^\//, '')
    return soundsLikeSupply(name) && !isGround(name)
  })
  const widths = supplies.map((net) => ({ net, width: SUPPLY }))
  return withNetWidths(JSON.stringify(settings), widths, designRules(root, settings))
}

/** Settings whose tracks fit between the pins of all parts, as long as the designer has chosen no others than ours. */
export function withFittingTracks(project: string, { parts }: BoardScene): string {
  const whole = record(JSON.parse(project)) ?? {}
  const settings = record(whole['net_settings']) ?? {}
  const { classes } = settingsOf(settings)
  const isOurs = Object.entries(USUAL).every(([name, value]) => classes[0]?.[name] === value)
  // Pads that are wider than tracks can also be too near to each other.
  const widest = ({ width, height }: BoardPad) => Math.max(USUAL.track_width, Math.min(width, height))
  const isSmall = ({ pads }: BoardPart) =>
    pads.some((pad) => pad.net !== '' && roomAt(pad, pads, USUAL.clearance) < widest(pad) - HAIR)
  if (!isOurs || !parts.some(isSmall)) return project
  const finer = classes.map((one, index) => {
    if (index === 0) return { ...one, ...FINE }
    // Others may keep high voltages apart.
    return one['clearance'] === USUAL.clearance ? { ...one, clearance: FINE.clearance } : one
  })
  return `${JSON.stringify({ ...whole, net_settings: { ...settings, classes: finer } }, null, 2)}\n`
}

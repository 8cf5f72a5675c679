import { KICAD_PROJECT_PATH } from '@orvenix/model/project-files'
import { designRules } from '../../pcb/rules.ts'
import type { BoardScene } from '../../pcb/scene.ts'
import { isGround, soundsLikeSupply } from '../circuit.ts'
import { withNetWidths } from './net-widths.ts'

/** In millimetres: of supplies of which nobody has said what they carry. */
const SUPPLY = 0.5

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
      classes: [{ name: 'Default', clearance: 0.2, track_width: 0.25, via_diameter: 0.6, via_drill: 0.3 }],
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

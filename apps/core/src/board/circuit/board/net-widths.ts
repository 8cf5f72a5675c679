import { record } from '@orvenix/common/record'
import type { DesignRules } from '../../pcb/rules.ts'

/** How wide the tracks of a net are to be, in millimetres. */
export interface NetWidth {
  /** As the board calls it. */
  net: string
  width: number
}

/** In millimetres: what carries little is no wider than this needs, and more than the last is better filled than drawn. */
const [LEAST, WIDEST] = [0.5, 5]
const OUNCE = 0.035
const PLATING = 0.025

/** The width by which a track on an outer layer gets 10 °C warmer than its board (IPC-2221), and that which it gets. */
export function widthFor(amps: number): { asked: number; width: number } {
  const area = (amps / (0.048 * 10 ** 0.44)) ** (1 / 0.725) * 0.0254 ** 2
  const asked = Math.ceil((area / OUNCE) * 10) / 10
  return { asked, width: Math.min(WIDEST, Math.max(LEAST, asked)) }
}

/** A via that carries about as much as its tracks. */
function viaFor(width: number) {
  const drill = Math.max(0.4, Math.round(((width * OUNCE) / PLATING / Math.PI) * 10) / 10)
  return { via_diameter: Math.round((drill + 0.4) * 10) / 10, via_drill: drill }
}

const OURS = /^Power [\d.]+ mm/

interface Settings {
  classes: Record<string, unknown>[]
  netclass_patterns: { netclass: string; pattern: string }[]
}

/**
 * A KiCad project in whose net classes the widths stand, so that KiCad and whoever routes next keep to them. Clearances stay
 * what they are.
 */
export function withNetWidths(project: string, widths: NetWidth[], rules: DesignRules): string {
  const whole = JSON.parse(project) as Record<string, unknown>
  const known = record(whole['net_settings']) ?? {}
  const settings = { ...known, ...settingsOf(known) }
  for (const { net, width } of widths) {
    const { clearance } = rules.of(net)
    const apart = clearance === rules.of('').clearance ? '' : `, ${clearance} mm apart`
    const name = `Power ${width} mm${apart}`
    // The first class counts: by its priority, and before KiCad 9 by its place behind the default one.
    if (!settings.classes.some((one) => one['name'] === name)) {
      const [usual, ...others] = settings.classes
      const first = usual && 'priority' in usual ? { priority: 0 } : {}
      const own = { ...usual, name, ...first, clearance, track_width: width, ...viaFor(width) }
      const later = others.map((one) => ({
        ...one,
        ...(typeof one['priority'] === 'number' && { priority: one['priority'] + 1 }),
      }))
      settings.classes = [...(usual ? [usual] : []), own, ...later]
    }
    settings.netclass_patterns = [
      ...settings.netclass_patterns.filter(({ netclass, pattern }) => pattern !== net || !OURS.test(netclass)),
      { netclass: name, pattern: net },
    ]
  }
  const used = new Set(settings.netclass_patterns.map(({ netclass }) => netclass))
  settings.classes = settings.classes.filter(({ name }) => !OURS.test(String(name)) || used.has(String(name)))
  return `${JSON.stringify({ ...whole, net_settings: settings }, null, 2)}\n`
}

/** Nets that have another name now keep their classes. */
export function withRenamedNets(project: string, renamed: ReadonlyMap<string, string>): string {
  const whole = JSON.parse(project) as Record<string, unknown>
  const known = record(whole['net_settings']) ?? {}
  const { netclass_patterns: patterns } = settingsOf(known)
  const added = patterns.flatMap(({ netclass, pattern }) => {
    const now = renamed.get(pattern)
    return now === undefined || patterns.some((other) => other.pattern === now) ? [] : [{ netclass, pattern: now }]
  })
  if (added.length === 0) return project
  const settings = { ...known, netclass_patterns: [...patterns, ...added] }
  return `${JSON.stringify({ ...whole, net_settings: settings }, null, 2)}\n`
}

export const settingsOf = ({ classes, netclass_patterns: patterns }: Record<string, unknown>): Settings => ({
  classes: Array.isArray(classes) ? classes : [],
  netclass_patterns: Array.isArray(patterns) ? patterns : [],
})

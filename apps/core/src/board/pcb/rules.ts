import { children, num, type KicadList } from '@orvenix/common/kicad/tree'
import * as z from 'zod'
import { plainText } from '../read.ts'

/** What tracks and vias of a net have to be like, in millimetres. */
export interface NetClass {
  clearance: number
  trackWidth: number
  viaSize: number
  viaDrill: number
  /** Between the two nets of a differential pair, when they may run closer than others. */
  pairGap: number
}

export interface DesignRules {
  /** The rules for a net; copper without one has those of the default class. */
  of: (net: string) => NetClass
  /** The clearance between two nets. */
  between: (a: string, b: string) => number
  /** What the board's maker needs between copper, also where a pad asks for less. */
  leastClearance: number
  /** What the designer's own rules allow somewhere on the board. Where that is isn't known. */
  allowedClearance: number
  /** The largest clearance that any net asks for. */
  largestClearance: number
  /** Between copper and the board's edge. */
  edgeClearance: number
  /** Between a drilled hole and copper of other nets. */
  holeClearance: number
  /** Between the edges of two drilled holes. */
  holeDistance: number
  /** The narrowest track that can be made. */
  leastTrack: number
  /** The least copper around a plated hole. */
  leastRing: number
}

const DEFAULT_CLASS: NetClass = { clearance: 0.2, trackWidth: 0.25, viaSize: 0.6, viaDrill: 0.3, pairGap: Infinity }
const DEFAULT_EDGE_CLEARANCE = 0.5
const DEFAULT_HOLE_DISTANCE = 0.25

const length = z.number().nonnegative()
/** The part of a project file (.kicad_pro) that holds rules. Each that is missing or odd falls back to its usual value. */
const ProjectFile = z.object({
  board: z
    .object({
      design_settings: z.object({
        rules: z.object({
          min_clearance: length.catch(0),
          min_copper_edge_clearance: length.catch(DEFAULT_EDGE_CLEARANCE),
          min_hole_clearance: length.catch(DEFAULT_HOLE_DISTANCE),
          min_hole_to_hole: length.catch(DEFAULT_HOLE_DISTANCE),
          min_track_width: length.catch(0),
          min_via_diameter: length.catch(0),
          min_via_annular_width: length.catch(0),
          min_through_hole_diameter: length.catch(0),
        }),
      }),
    })
    .optional()
    .catch(undefined),
  net_settings: z
    .object({
      classes: z.array(
        z.object({
          name: z.string(),
          clearance: length.catch(DEFAULT_CLASS.clearance),
          track_width: length.catch(DEFAULT_CLASS.trackWidth),
          via_diameter: length.catch(DEFAULT_CLASS.viaSize),
          via_drill: length.catch(DEFAULT_CLASS.viaDrill),
          diff_pair_gap: length.optional().catch(undefined),
          nets: z.array(z.string()).catch([]),
        }),
      ),
      netclass_assignments: z.record(z.string(), z.union([z.string(), z.array(z.string())])).catch({}),
      netclass_patterns: z.array(z.object({ netclass: z.string(), pattern: z.string() })).catch([]),
    })
    .optional()
    .catch(undefined),
})

/** All rules of a project file as a text, which differs when any of them does. */
export const rulesText = (projectFile: unknown): string =>
  JSON.stringify(ProjectFile.safeParse(projectFile).data ?? null)

/** The rules of a board: since KiCad 6 they stand in its project file, before that in the board itself. */
export function designRules(board: KicadList, projectFile?: unknown, ownRules = ''): DesignRules {
  const project = ProjectFile.safeParse(projectFile).data
  const rules = project?.board?.design_settings.rules
  const settings = project?.net_settings
  const classes = new Map(
    settings?.classes.map(({ name, clearance, track_width, via_diameter, via_drill, diff_pair_gap }) => [
      name,
      {
        clearance,
        trackWidth: track_width,
        viaSize: via_diameter,
        viaDrill: via_drill,
        pairGap: diff_pair_gap ?? Infinity,
      },
    ]) ?? boardClasses(board),
  )
  const usual = classes.get('Default') ?? { ...DEFAULT_CLASS }
  // What the board's maker can do at the least counts for every class.
  for (const netClass of new Set([usual, ...classes.values()])) {
    if (!rules) break
    netClass.clearance = Math.max(netClass.clearance, rules.min_clearance)
    netClass.pairGap = Math.max(netClass.pairGap, rules.min_clearance)
    netClass.trackWidth = Math.max(netClass.trackWidth, rules.min_track_width)
    netClass.viaDrill = Math.max(netClass.viaDrill, rules.min_through_hole_diameter)
    const ring = 2 * rules.min_via_annular_width
    netClass.viaSize = Math.max(netClass.viaSize, rules.min_via_diameter, netClass.viaDrill + ring)
  }

  const assigned = new Map<string, string>([
    ...children(board, 'net_class').flatMap((entry) =>
      children(entry, 'add_net').map(([, net]) => [plainText(net), plainText(entry[1])] as const),
    ),
    ...(settings?.classes ?? []).flatMap(({ name, nets }) => nets.map((net) => [net, name] as const)),
    ...Object.entries(settings?.netclass_assignments ?? {}).map(
      ([net, names]) => [net, [names].flat()[0] ?? ''] as const,
    ),
  ])
  const patterns = (settings?.netclass_patterns ?? []).map(({ netclass, pattern }) => ({
    netclass,
    matches: wildcard(pattern),
  }))
  const known = new Map<string, NetClass>()
  const of = (net: string): NetClass => {
    let found = known.get(net)
    if (!found) {
      const name = assigned.get(net) ?? patterns.find(({ matches }) => matches.test(net))?.netclass
      found = classes.get(name ?? '') ?? usual
      known.set(net, found)
    }
    return found
  }
  return {
    of,
    between(a, b) {
      const [one, other] = [of(a), of(b)]
      const clearance = Math.max(one.clearance, other.clearance)
      return one === other && one.pairGap < clearance && arePair(a, b) ? one.pairGap : clearance
    },
    leastClearance: rules?.min_clearance ?? 0,
    allowedClearance: Math.min(Infinity, ...ownClearances(ownRules)),
    largestClearance: Math.max(usual.clearance, ...[...classes.values()].map(({ clearance }) => clearance)),
    edgeClearance: rules?.min_copper_edge_clearance ?? DEFAULT_EDGE_CLEARANCE,
    holeClearance: rules?.min_hole_clearance ?? DEFAULT_HOLE_DISTANCE,
    holeDistance: rules?.min_hole_to_hole ?? DEFAULT_HOLE_DISTANCE,
    leastTrack: rules?.min_track_width ?? 0,
    leastRing: rules?.min_via_annular_width ?? 0,
  }
}

const MILLIMETRES = { mm: 1, mil: 0.0254, in: 25.4 }

/** All clearances that rules in KiCad's own language name. */
const ownClearances = (rules: string): number[] =>
  [...rules.matchAll(/^[^#\n]*\(\s*constraint\s+clearance\s+\(\s*min\s+([\d.]+)\s*(mm|mil|in)\b/gm)].map(
    ([, length, unit]) => Number(length) * MILLIMETRES[unit as keyof typeof MILLIMETRES],
  )

/** Whether two nets are the halves of a differential pair, such as "USB+" and "USB-" or "CLK_P" and "CLK_N". */
function arePair(a: string, b: string): boolean {
  const partner = (net: string) => net.replace(/[+P]$/, (sign) => (sign === '+' ? '-' : 'N'))
  return a !== b && (partner(a) === b || partner(b) === a)
}

function boardClasses(board: KicadList): [string, NetClass][] {
  return children(board, 'net_class').map((entry) => [
    plainText(entry[1]),
    {
      clearance: num(entry, 'clearance', 1, DEFAULT_CLASS.clearance),
      trackWidth: num(entry, 'trace_width', 1, DEFAULT_CLASS.trackWidth),
      viaSize: num(entry, 'via_dia', 1, DEFAULT_CLASS.viaSize),
      viaDrill: num(entry, 'via_drill', 1, DEFAULT_CLASS.viaDrill),
      pairGap: num(entry, 'diff_pair_gap', 1, Infinity),
    },
  ])
}

/** "*" stands for any text and "?" for one character. */
function wildcard(pattern: string): RegExp {
  const escaped = pattern.replace(/[.+^${}()|[\]\\]/g, '\\$&')
  return new RegExp(`^${escaped.replaceAll('*', '.*').replaceAll('?', '.')}$`)
}

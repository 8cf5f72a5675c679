import { children, num, type KicadList } from '@orvenix/common/kicad/tree'
import * as z from 'zod'
import { plainText } from '../read.ts'

/** What tracks and vias of a net have to be like, in millimetres. */
export interface NetClass {
  clearance: number
  trackWidth: number
  viaSize: number
  viaDrill: number
}

export interface DesignRules {
  /** The rules for a net; copper without one has those of the default class. */
  of: (net: string) => NetClass
  /** The largest clearance that any net asks for. */
  largestClearance: number
  /** Between copper and the board's edge. */
  edgeClearance: number
}

const DEFAULT_CLASS: NetClass = { clearance: 0.2, trackWidth: 0.25, viaSize: 0.6, viaDrill: 0.3 }
const DEFAULT_EDGE_CLEARANCE = 0.3

const length = z.number().nonnegative()
/** The part of a project file (.kicad_pro) that holds rules. Each that is missing or odd falls back to its usual value. */
const ProjectFile = z.object({
  board: z
    .object({
      design_settings: z.object({
        rules: z.object({
          min_clearance: length.catch(0),
          min_copper_edge_clearance: length.catch(DEFAULT_EDGE_CLEARANCE),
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
          nets: z.array(z.string()).catch([]),
        }),
      ),
      netclass_assignments: z.record(z.string(), z.union([z.string(), z.array(z.string())])).catch({}),
      netclass_patterns: z.array(z.object({ netclass: z.string(), pattern: z.string() })).catch([]),
    })
    .optional()
    .catch(undefined),
})

/** The rules of a board: since KiCad 6 they stand in its project file, before that in the board itself. */
export function designRules(board: KicadList, projectFile?: unknown): DesignRules {
  const project = ProjectFile.safeParse(projectFile).data
  const rules = project?.board?.design_settings.rules
  const least = rules?.min_clearance ?? 0
  const settings = project?.net_settings
  const classes = new Map(
    settings?.classes.map(({ name, clearance, track_width, via_diameter, via_drill }) => [
      name,
      { clearance, trackWidth: track_width, viaSize: via_diameter, viaDrill: via_drill },
    ]) ?? boardClasses(board),
  )
  for (const netClass of classes.values()) netClass.clearance = Math.max(netClass.clearance, least)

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
  const usual = classes.get('Default') ?? DEFAULT_CLASS
  const known = new Map<string, NetClass>()
  return {
    of(net) {
      let found = known.get(net)
      if (!found) {
        const name = assigned.get(net) ?? patterns.find(({ matches }) => matches.test(net))?.netclass
        found = classes.get(name ?? '') ?? usual
        known.set(net, found)
      }
      return found
    },
    largestClearance: Math.max(usual.clearance, ...[...classes.values()].map(({ clearance }) => clearance)),
    edgeClearance: rules?.min_copper_edge_clearance ?? DEFAULT_EDGE_CLEARANCE,
  }
}

function boardClasses(board: KicadList): [string, NetClass][] {
  return children(board, 'net_class').map((entry) => [
    plainText(entry[1]),
    {
      clearance: num(entry, 'clearance', 1, DEFAULT_CLASS.clearance),
      trackWidth: num(entry, 'trace_width', 1, DEFAULT_CLASS.trackWidth),
      viaSize: num(entry, 'via_dia', 1, DEFAULT_CLASS.viaSize),
      viaDrill: num(entry, 'via_drill', 1, DEFAULT_CLASS.viaDrill),
    },
  ])
}

/** "*" stands for any text and "?" for one character. */
function wildcard(pattern: string): RegExp {
  const escaped = pattern.replace(/[.+^${}()|[\]\\]/g, '\\$&')
  return new RegExp(`^${escaped.replaceAll('*', '.*').replaceAll('?', '.')}$`)
}

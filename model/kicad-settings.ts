import { record } from '@orvenix/common/record'

// KiCad writes everything that it takes for granted into a project file as soon as it saves one. That is no change of the
// rules, so settings are compared by what differs from it.

/** How bad KiCad finds what is no error. */
const SEVERITIES = {
  warning: `connection_width copper_sliver duplicate_footprints endpoint_off_grid extra_footprint
    field_name_whitespace footprint_link_issues footprint_symbol_field_mismatch footprint_symbol_mismatch
    global_label_dangling ground_pin_not_ground hole_to_hole holes_co_located isolated_copper isolated_pin_label
    label_multiple_wires lib_footprint_issues lib_footprint_mismatch lib_symbol_issues lib_symbol_mismatch
    mirrored_text_on_front_layer missing_bidi_pin missing_footprint missing_input_pin missing_tuning_profile
    missing_unit multiple_net_names net_conflict net_not_bus_member no_connect_connected no_connect_dangling
    nonmirrored_text_on_back_layer padstack pin_to_pin same_local_global_label silk_edge_clearance silk_over_copper
    silk_overlap similar_label_and_power similar_labels similar_power stacked_pin_name text_height text_thickness
    track_dangling unconnected_wire_endpoint via_dangling`.split(/\s+/),
  ignore: `footprint_filter footprint_filters_mismatch footprint_type_mismatch four_way_junction missing_courtyard
    npth_inside_courtyard pth_inside_courtyard simulation_model_issue single_global_label track_not_centered_on_via
    tuning_profile_track_geometries`.split(/\s+/),
}

/** What a board's maker can do at the least, in millimetres. */
export const USUAL_RULES = {
  max_error: 0.005,
  min_clearance: 0,
  min_connection: 0,
  min_copper_edge_clearance: 0.5,
  min_groove_width: 0,
  min_hole_clearance: 0.25,
  min_hole_to_hole: 0.25,
  min_microvia_diameter: 0.2,
  min_microvia_drill: 0.1,
  min_resolved_spokes: 2,
  min_silk_clearance: 0,
  min_text_height: 0.8,
  min_text_thickness: 0.08,
  min_through_hole_diameter: 0.3,
  min_track_width: 0,
  min_via_annular_width: 0.1,
  min_via_diameter: 0.5,
  solder_mask_to_copper_clearance: 0,
}

/** Of nets without a class of their own, in millimetres. */
const USUAL_CLASS = {
  clearance: 0.2,
  diff_pair_gap: 0.25,
  diff_pair_via_gap: 0.25,
  diff_pair_width: 0.2,
  microvia_diameter: 0.3,
  microvia_drill: 0.1,
  track_width: 0.2,
  via_diameter: 0.6,
  via_drill: 0.3,
}
const DEFAULT_CLASS = 'Default'

/** Whether two kinds of pins may meet, a row for each kind: 0 is right, 1 doubtful, 2 wrong. */
export const USUAL_PIN_MAP = [
  '000000100002',
  '020100102222',
  '000000101012',
  '010000112112',
  '000000100002',
  '000000000002',
  '111110111112',
  '000100100002',
  '021200102222',
  '020100102002',
  '021100102002',
  '222222222222',
]

type Settings = Record<string, unknown>

/** Who goes by a project file: a check by its severities and by what the designer accepts, too. */
export type SettingsUse = 'drc' | 'erc' | 'routing'

/** Everything in a project file that counts for a use and that somebody has chosen. The same settings give the same text. */
export function chosenSettings(projectFile: unknown, use: SettingsUse): string {
  const project = record(projectFile)
  const ofBoard = record(record(project?.board)?.design_settings)
  const rules = [unusual(ofBoard?.rules, { ...USUAL_RULES, use_height_for_length_calcs: true }), chosenClasses(project)]
  if (use === 'routing') return JSON.stringify(rules)
  const own = use === 'drc' ? ofBoard : record(project?.erc)
  const chosen = record(own?.rule_severities)
  // KiCad 9 takes over what earlier versions have saved, with an error for what these didn't know.
  const before = chosen && use === 'drc' ? { hole_to_hole: 'error' } : {}
  const severities = Object.entries({ ...before, ...chosen }).filter(
    ([rule, severity]) => severity !== usualSeverity(rule),
  )
  // Since KiCad 8 a comment can stand beside each.
  const accepted = entriesOf(own?.[`${use}_exclusions`]).map((entry) => [entry].flat()[0])
  return JSON.stringify([severities.toSorted(byName), accepted, use === 'drc' ? rules : chosenPins(own?.pin_map)])
}

const usualSeverity = (rule: string) =>
  SEVERITIES.warning.includes(rule) ? 'warning' : SEVERITIES.ignore.includes(rule) ? 'ignore' : 'error'

function chosenPins(map: unknown): string[] {
  const rows = entriesOf(map).map((row) => entriesOf(row).join(''))
  return rows.join() === USUAL_PIN_MAP.join() ? [] : rows
}

function chosenClasses(project: Settings | null) {
  const settings = record(project?.net_settings)
  const [usual, others] = [[], []] as [Settings[], Settings[]]
  for (const one of entriesOf(settings?.classes).map((entry) => record(entry) ?? {})) {
    ;(one['name'] === DEFAULT_CLASS ? usual : others).push(one)
  }
  // Before KiCad 9 classes had no priority: the first in the file counts.
  const rank = (one: Settings) => Number(one['priority'] ?? others.indexOf(one))
  const nets = [...usual, ...others].flatMap(({ name, nets: own }) =>
    entriesOf(own).map((pattern) => ({ netclass: name, pattern })),
  )
  return [
    ...usual.map((one) => unusual(one, USUAL_CLASS)),
    ...others.toSorted((a, b) => rank(a) - rank(b)).map((one) => unusual(one)),
    [...nets, ...entriesOf(settings?.netclass_patterns)].map((entry) => unusual(entry)),
    unusual(settings?.netclass_assignments),
  ]
}

/** How a class looks in drawings, and what stands elsewhere in another form. */
const NO_RULE = /_color$|^(?:line_style|wire_width|bus_width|priority|nets)$/

/** The entries that differ from the usual ones. KiCad writes 0.1 as 0.09999999999999999 now and then. */
const unusual = (settings: unknown, usual: Settings = {}) =>
  Object.entries(record(settings) ?? {})
    .map(([name, value]): [string, unknown] => [name, typeof value === 'number' ? Number(value.toFixed(6)) : value])
    .filter(([name, value]) => value !== usual[name] && !NO_RULE.test(name))
    .toSorted(byName)

const byName = ([a]: [string, unknown], [b]: [string, unknown]) => (a < b ? -1 : 1)

const entriesOf = (list: unknown): unknown[] => (Array.isArray(list) ? list : [])

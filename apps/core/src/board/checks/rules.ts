/**
 * The rules by which boards and schematics are checked, mostly as KiCad names them. Reports list them, so that readers know what
 * was looked for; a finding of any other rule doesn't compile.
 */
export const PCB_RULES = [
  'clearance',
  'shorting_items',
  'zones_intersect',
  'hole_clearance',
  'hole_to_hole',
  'annular_width',
  'drill_out_of_range',
  'track_width',
  'items_not_allowed',
  'copper_edge_clearance',
  'courtyards_overlap',
  'malformed_courtyard',
  'invalid_outline',
  'footprint_off_board',
  'footprint_type_mismatch',
  'unconnected_items',
  'track_dangling',
  'via_dangling',
] as const
export type PcbRule = (typeof PCB_RULES)[number]

export const PARITY_RULES = [
  'missing_footprint',
  'extra_footprint',
  'duplicate_footprints',
  'footprint_symbol_mismatch',
  'net_conflict',
] as const
export type ParityRule = (typeof PARITY_RULES)[number]

export const SCHEMATIC_RULES = [
  'pin_not_connected',
  'power_pin_not_driven',
  'pin_not_driven',
  'pin_to_pin',
  'label_dangling',
  'hier_label_mismatch',
  'unannotated',
  'duplicate_reference',
  'missing_sheet',
  'missing_symbol',
] as const
export type SchematicRule = (typeof SCHEMATIC_RULES)[number]

/*
 * Checks which tool name a kind of work resolves to, given the names on offer.
 */
import { expect, test } from 'vitest'
import { resolveToolName, type ToolKind } from './tool-runs.ts'

// Pattern order decides, not list order: `kicad_drc` wins over the earlier `run_drc`. `render_glb`
// fails `/render(?!_glb)/`, so `render` falls back to `render_board`.
test.each<[ToolKind, string[] | undefined, string]>([
  ['drc', undefined, 'verify_drc'],
  ['render', [], 'render_board'],
  ['drc', ['run_drc', 'kicad_drc'], 'kicad_drc'],
  ['drc', ['run_drc', 'kicad_drc', 'verify_drc'], 'verify_drc'],
  ['render', ['render_glb', 'render_pcb_svg'], 'render_pcb_svg'],
  ['render', ['render_glb'], 'render_board'],
  ['glb', ['export_3d_model'], 'export_3d_model'],
  ['route', ['autoroute', 'route_start'], 'route_start'],
  ['erc', ['circuit_build'], 'verify_erc'],
])('"%s" with the tools %j is done by %s', (kind, names, tool) => {
  expect(
    resolveToolName(
      names?.map((name) => ({ name })),
      kind,
    ),
  ).toBe(tool)
})

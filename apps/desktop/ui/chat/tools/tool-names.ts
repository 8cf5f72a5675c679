import { record } from '@orvenix/common/record'

/** What an agent is doing while it calls one of the core service's tools. */
export const labels: ReadonlyMap<string, string> = new Map([
  ['circuit_build', 'Building the native design'],
  ['circuit_search_parts', 'Resolving components'],
  ['circuit_describe_part', 'Resolving components'],
  ['circuit_library', 'Resolving project libraries'],
  ['circuit_source', 'Checking the design source'],
  ['schematic_edit', 'Editing the schematic'],
  ['pcb_edit', 'Editing the board'],
  ['pcb_place', 'Placing components'],
  ['pcb_footprint', 'Updating a footprint'],
  ['route_run', 'Routing the board'],
  ['route_apply', 'Saving routed copper'],
  ['verify_drc', 'Checking the saved board'],
  ['verify_erc', 'Checking the schematic'],
  ['verify_gate', 'Checking handoff readiness'],
  ['design_inspect', 'Inspecting the saved design'],
  ['render_publish', 'Publishing current views and checks'],
  ['render_view', 'Rendering the board'],
  ['render_pcb_svg', 'Rendering the board'],
  ['render_schematic_svg', 'Rendering the schematic'],
  ['render_glb', 'Preparing the 3D view'],
  ['export_zip', 'Packaging the handoff'],
  ['export_bom', 'Preparing the parts list'],
  ['export_gerbers', 'Exporting production layers'],
  ['export_drill', 'Exporting drill files'],
  ['board_check', 'Checking workflow requirements'],
  ['board_route', 'Routing the board'],
  ['board_edit', 'Editing the board'],
  ['board_review', 'Reviewing the board'],
  ['board_release', 'Preparing release evidence'],
  ['board_silk', 'Reviewing silkscreen'],
])

const COMMAND_TOOLS = [
  'command_execution',
  'bash',
  'shell',
  'shell_command',
  'exec_command',
  'run_shell_command',
  'powershell',
]
const IMAGE_TOOLS = ['view_image', 'image_view', 'open_image']

/** The name without the server that an agent may put before it. */
export const withoutServer = (name: string): string => name.replace(/^mcp__.+?__/, '')

const withoutPrefixes = (name: string) => withoutServer(name).replace(/^functions\./, '')

export const isCommandTool = (name: string): boolean => COMMAND_TOOLS.includes(withoutPrefixes(name).toLowerCase())
export const isImageTool = (name: string): boolean => IMAGE_TOOLS.includes(withoutPrefixes(name).toLowerCase())

/** The tool that a call is about. Some agents reach the core service's tools only through "capability_call". */
export function calledTool({ name, input }: { name: string; input?: unknown }): string {
  const own = withoutPrefixes(name)
  const called = own === 'capability_call' ? record(input)?.['name'] : undefined
  return typeof called === 'string' ? called : own
}

/** What goes into a tool, or comes out of it, as people can read it. */
export function stringifyInput(value: unknown, replace?: (key: string, value: unknown) => unknown): string {
  if (typeof value === 'string') return value
  try {
    return JSON.stringify(value, replace, 2) ?? String(value)
  } catch {
    return String(value)
  }
}

export interface SlashCommand {
  name: string
  usage: string
  hint: string
  /** A tool without which it would lead nowhere. */
  needs?: string
  /** Writes the prompt that the command stands for; a command without one does something else. */
  prompt?: (request: string) => string
}

// The names of tools and toolsets are those of the core service.

export const partsPrompt = (request: string): string =>
  [
    'Use the orvenix MCP tools of the toolset "project" to manage this project\'s off-board parts: motors, displays, standoffs, screws and similar hardware that is not placed on the PCB.',
    'Load these tools first by calling load_toolset with {"toolset":"project"}.',
    "Tools: parts_search (the library), parts_add (a catalog id from a search, or a name and a kind), parts_list (the project's BOM, electrical and off-board), parts_remove.",
    'Do not put off-board hardware into the electrical netlist. End your answer with the updated BOM.',
    `Request: ${request || 'Search the off-board library for the hardware that this project needs and add it, so that the BOM lists it next to the board parts.'}`,
  ].join('\n')

export const shoppingListPrompt = (request: string): string =>
  [
    'Use the orvenix MCP tools of the toolset "shopping" to manage this project\'s shopping list, which the tallvine web service keeps.',
    'Load these tools first by calling load_toolset with {"toolset":"shopping"}; if load_toolset is not offered, call capability_search for "shopping list" and then capability_call.',
    'Tools: shopping_list_get, shopping_list_sync_bom, shopping_list_add, shopping_list_update, shopping_list_remove, shopping_list_destinations, inventory_search, inventory_add.',
    "Look with inventory_search for parts that the user's team already has. End with a short summary grouped by destination, with the dashboard link.",
    `Request: ${request || 'Show the current shopping list, sync it from the BOM if it is missing or stale, and point out anything that needs a decision.'}`,
  ].join('\n')

export const SLASH_COMMANDS: readonly SlashCommand[] = [
  {
    name: 'parts',
    usage: '/parts [request]',
    hint: "Add off-board motors, displays, standoffs or screws to this project's BOM",
    needs: 'parts_search',
    prompt: partsPrompt,
  },
  {
    name: 'shopping-list',
    usage: '/shopping-list [request]',
    hint: "Manage this project's tallvine shopping list and inventory with the shopping tools",
    needs: 'shopping_list_get',
    prompt: shoppingListPrompt,
  },
  {
    name: 'finish-it',
    usage: '/finish-it',
    hint: 'Let the agent finish schematic, place, route and verify without step-by-step prompts',
  },
]

/** The commands that a draft may be about to name. */
export function slashSuggestions(draft: string): SlashCommand[] {
  const begun = /^\s*\/([a-z0-9-]*)$/.exec(draft)?.[1]
  return begun === undefined ? [] : SLASH_COMMANDS.filter(({ name }) => name.startsWith(begun))
}

/** Words may follow on the same line. A text that goes on below is a message about the command. */
export const isFinishItCommand = (text: string): boolean => /^\/finish-it(?:[^\S\n].*)?$/.test(text.trim())

/** What the agent is told for a text that begins with a command; null for any other text. */
export function expandSlashCommand(text: string): string | null {
  const [, name, request = ''] = /^\/([a-z][a-z0-9-]*)(?:\s+([^]*))?$/.exec(text.trim()) ?? []
  return SLASH_COMMANDS.find((command) => command.name === name)?.prompt?.(request) ?? null
}

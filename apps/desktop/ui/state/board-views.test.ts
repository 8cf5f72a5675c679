/*
 * Checks that areas and views are offered only where a screen is installed, for a single board and
 * for an assembly. The tables of screens are shared by the module, so each test fills them first
 * and they are emptied afterwards.
 */
import { afterEach, expect, test } from 'vitest'
import { AREA_SCREENS, BOARD_VIEWS, offeredAreas, offeredViews } from './board-views.ts'
import { useUiStore } from './ui-store.ts'
import { BOARD_TABS, type BoardTab, WORKSPACE_AREAS, type WorkspaceArea } from './view-facts.ts'

const Screen = () => null

/** Only these exist. */
function install(tabs: BoardTab[], areas: WorkspaceArea[] = []): void {
  // Writes every entry, null included, so nothing from an earlier call remains.
  for (const tab of BOARD_TABS) BOARD_VIEWS[tab] = tabs.includes(tab) ? Screen : null
  for (const { id } of WORKSPACE_AREAS) AREA_SCREENS[id] = areas.includes(id) ? Screen : null
}
afterEach(() => install([]))

/**
 * One string for each area, its id followed by its tabs, as in "boards pcb schematic".
 */
const offered = (assembly: boolean) =>
  offeredAreas(assembly).map(({ id }) => [id, ...offeredViews(id, assembly).map(({ tab }) => tab)].join(' '))

test.each<[string, BoardTab[], WorkspaceArea[], string[], string[]]>([
  ['drawings', ['pcb', 'schematic'], [], ['boards pcb schematic'], []],
  ['drawings and an overview', ['pcb'], ['overview'], ['overview', 'boards pcb'], ['overview', 'boards pcb']],
  ['routing, which chooses its board', ['pcb', 'cinema'], [], ['boards pcb cinema'], ['boards cinema']],
  ['files, in two areas', ['files'], [], ['outputs files', 'files files'], ['outputs files', 'files files']],
])('nothing leads to a place without a screen: %s', (_case, tabs, areas, ofBoard, ofAssembly) => {
  install(tabs, areas)
  expect([offered(false), offered(true)]).toEqual([ofBoard, ofAssembly])
})

test('an area opens with its first view that exists', () => {
  // Only drc has a screen, so the area has to open with it.
  install(['drc'])
  useUiStore.getState().setWorkspaceArea('review')
  expect(useUiStore.getState().boardTab).toBe('drc')
})

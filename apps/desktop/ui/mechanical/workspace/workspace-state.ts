import { counted } from '@orvenix/common/counted'
import type { ListedItem } from '../assembly/designer-boards.ts'
import type { SceneMode } from '../scene/scene-types.ts'

/** At the side: ways to add a model, the list of parts, or the enclosure designer, which covers the whole assembly. */
export type SidePanel = 'add' | 'assembly' | 'design'

/** Where the user is in the mechanical workspace. */
export interface WorkspaceState {
  tab: 'assembly' | 'connections'
  panel: SidePanel | null
  /** The id of a model. */
  selected: string | null
  mode: SceneMode
  /** At the right, in place of the selected model. */
  report: 'review' | 'export' | null
}

export const AT_ASSEMBLY: WorkspaceState = {
  tab: 'assembly',
  panel: 'add',
  selected: null,
  mode: 'orbit',
  report: null,
}

export const AT_PARTS = { tab: 'assembly', panel: 'assembly', selected: null } satisfies Partial<WorkspaceState>

/** Where an assembly with a case begins. */
export const AT_CASE = { ...AT_ASSEMBLY, ...AT_PARTS } satisfies WorkspaceState

export const AT_DESIGN = { ...AT_ASSEMBLY, panel: 'design' } satisfies WorkspaceState

/** What stands over the stage. */
export function shownPanels({ panel, selected, report }: WorkspaceState, current: ListedItem | undefined) {
  const isImport = current?.kind === 'import'
  return {
    /** Its tools lie over the top of the stage, and nothing stands beside it. */
    isImport,
    addEntry: panel === 'add' && selected === null && report === null,
    left: panel === 'assembly' && !isImport,
    right: (current !== undefined && !isImport) || report !== null,
  }
}

export type ShownPanels = ReturnType<typeof shownPanels>

/** Up to this width there is room for one panel only: the one at the right. */
const ONE_PANEL = 1100

/** How much of the stage the panels cover, in pixels: what is shown is fitted between them. */
export function stageInsets(shown: ShownPanels, canvas: boolean, width: number) {
  const showsLeft = shown.left && !(shown.right && width <= ONE_PANEL)
  return {
    left: showsLeft ? 320 : 24,
    right: shown.addEntry ? 356 : shown.right ? 320 : 24,
    top: shown.isImport ? 170 : canvas ? 24 : 64,
    bottom: 76,
  }
}

export function matchingParts(items: readonly ListedItem[], search: string): ListedItem[] {
  const wanted = search.trim().toLowerCase()
  return items.filter(({ name, path, kind }) => `${name} ${path} ${kind}`.toLowerCase().includes(wanted))
}

export function partCount(items: readonly ListedItem[], search: string): string {
  if (search.trim()) return `${matchingParts(items, search).length} / ${items.length}`
  return counted(items.length, 'part')
}

interface Corner {
  x: number
  y: number
  z: number
}

/** The sizes of a box along X, Y and Z. */
export const sizeText = ({ min, max }: { min: Corner; max: Corner }): string =>
  `${[max.x - min.x, max.y - min.y, max.z - min.z].map((extent) => extent.toFixed(1)).join(' × ')} mm`

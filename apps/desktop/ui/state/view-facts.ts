interface AreaFacts {
  label: string
  /** Its views are drawn over the whole canvas, also behind the controls. */
  drawn?: boolean
  /** Further words by which users look for an area that has no views. */
  words?: string
}

/** The areas of a project, in the order of their menu. */
const AREAS = {
  overview: { label: 'Overview', words: 'project overview all boards assembly' },
  status: { label: 'Status', words: 'status project overview all boards assembly' },
  boards: { label: 'Board', drawn: true },
  connections: { label: 'Connections', words: 'connections linked parts across boards cable relationships' },
  history: { label: 'History', words: 'board history revisions timeline compare parts changes' },
  mechanical: { label: 'Mechanical', drawn: true },
  parts: { label: 'Parts' },
  outputs: { label: 'Outputs' },
  review: { label: 'Review' },
  files: { label: 'Files' },
} satisfies Record<string, AreaFacts>

export type WorkspaceArea = keyof typeof AREAS

interface ViewFacts {
  /** Its name where all views stand side by side. */
  label: string
  /** The areas that offer it. In the first it opens when nothing names another. */
  areas: Partial<Record<WorkspaceArea, { at: number; label: string; words?: string }>>
  /** Something is done with a board there, not only looked at. In an assembly it lets the user choose the board. */
  isTask?: boolean
  /** The mark of the place among the canvas's controls in which the view puts its own tools. */
  toolbar?: `data-${string}-slot`
}

/**
 * All that is to be said of each view of a board, in the order of the classic tabs and of the numbered shortcuts. Within an
 * area views stand in the order of `at`; `words` are further ones by which users look for them. What shows a view is
 * entered in the shell's `install-board-views.ts`.
 */
const VIEWS = {
  schematic: {
    label: 'Schematic',
    areas: { boards: { at: 2, label: 'Schematic', words: 'schematic circuit sheets' } },
  },
  pcb: {
    label: '2D',
    areas: { boards: { at: 1, label: '2D', words: 'pcb layout placement position rotate resize board dimensions' } },
  },
  cinema: {
    label: 'Vudaz Azidoz',
    areas: { boards: { at: 5, label: 'Routing', words: 'route board router cinema playback' } },
    isTask: true,
  },
  '3d': {
    label: '3D',
    areas: {
      boards: { at: 3, label: '3D' },
      outputs: {
        at: 2,
        label: 'Models & video',
        words: '3d glb stl obj model export download product video render make movie animation mp4 webm gif',
      },
    },
  },
  cad: {
    label: 'CAD',
    areas: { mechanical: { at: 1, label: 'Enclosure & CAD' } },
    toolbar: 'data-mechanical-toolbar-slot',
  },
  drc: {
    label: 'DRC/ERC',
    areas: { review: { at: 4, label: 'Checks', words: 'run drc run erc electrical design rule checks findings' } },
  },
  renders: {
    label: 'Renders',
    areas: {
      outputs: { at: 1, label: 'Library', words: 'render board renders images pictures saved outputs gallery' },
    },
  },
  files: {
    label: 'Files',
    areas: {
      files: { at: 1, label: 'Files' },
      outputs: {
        at: 3,
        label: 'Export files',
        words:
          'export gerbers drill fabrication zip bom csv pick and place component placement dxf layers solder stencil laser cut lightburn download files',
      },
    },
  },
  bom: {
    label: 'Shopping list',
    areas: {
      parts: {
        at: 1,
        label: 'Parts & shopping',
        words: 'bill of materials bom parts shopping list off-board items quantities',
      },
    },
    toolbar: 'data-parts-toolbar-slot',
  },
  art: { label: 'Art', areas: { boards: { at: 6, label: 'Artwork' } } },
  notes: {
    label: 'Notes',
    areas: { files: { at: 2, label: 'Notes', words: 'project notes requirements decisions' } },
  },
  diff: {
    label: 'Diff',
    areas: { review: { at: 2, label: 'Changes', words: 'diff changes compare revisions visual comparison history' } },
    toolbar: 'data-review-scope-slot',
  },
  comments: {
    label: 'Comments',
    areas: { review: { at: 3, label: 'Comments', words: 'pin pins comments discussion questions answers' } },
    toolbar: 'data-review-scope-slot',
  },
  updates: {
    label: 'Updates',
    areas: { review: { at: 1, label: 'Updates', words: 'review updates sync freshness stale source changes' } },
    toolbar: 'data-review-scope-slot',
  },
  placement: {
    label: 'Placement',
    areas: {
      boards: {
        at: 7,
        label: 'Placement',
        words: 'edit placement arrange parts footprint replace resize dimensions reserved areas draft unrouted',
      },
    },
    isTask: true,
  },
  layers: { label: 'Layers', areas: { boards: { at: 4, label: 'Layers' } } },
} satisfies Record<string, ViewFacts>

export type BoardTab = keyof typeof VIEWS

const keysOf = <Key extends string>(facts: Partial<Record<Key, unknown>>) => Object.keys(facts) as Key[]

export const VIEW_FACTS: Record<BoardTab, ViewFacts> = VIEWS
export const BOARD_TABS = keysOf<BoardTab>(VIEWS)
export const isBoardTab = (value: unknown): value is BoardTab => BOARD_TABS.some((tab) => tab === value)

/** A board view as one area offers it; its label may differ from area to area. */
export interface WorkspaceView {
  tab: BoardTab
  label: string
  /** What the user's words are compared with when they look for it. */
  terms: string
}

export const WORKSPACE_AREAS: readonly (AreaFacts & { id: WorkspaceArea; views: readonly WorkspaceView[] })[] =
  keysOf<WorkspaceArea>(AREAS).map((id) => ({ id, ...AREAS[id], views: viewsIn(id) }))

function viewsIn(area: WorkspaceArea): WorkspaceView[] {
  return BOARD_TABS.flatMap((tab) => {
    const offer = VIEW_FACTS[tab].areas[area]
    return offer ? [{ tab, ...offer }] : []
  })
    .sort((a, b) => a.at - b.at)
    .map(({ tab, label, words = '' }) => ({ tab, label, terms: `${AREAS[area].label} ${label} ${words}` }))
}

export const workspaceViews = (area: WorkspaceArea): readonly WorkspaceView[] =>
  WORKSPACE_AREAS.find(({ id }) => id === area)?.views ?? []

/** The area in which a view opens when nothing else names one. */
export const workspaceAreaForView = (view: string): WorkspaceArea =>
  (isBoardTab(view) && keysOf(VIEW_FACTS[view].areas)[0]) || 'boards'

/** The view that an area opens with; null for an area without views. */
export function workspaceTabForArea(area: WorkspaceArea, remembered?: BoardTab | null): BoardTab | null {
  const tabs = workspaceViews(area).map((view) => view.tab)
  return tabs.find((tab) => tab === remembered) ?? tabs[0] ?? null
}

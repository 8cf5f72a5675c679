export const SETTINGS_SECTIONS = [
  'agents',
  'kicad',
  'router',
  'auth',
  'remote',
  'voice',
  'appearance',
  'privacy',
  'shortcuts',
] as const
export type SettingsSection = (typeof SETTINGS_SECTIONS)[number]

export const SIDEBAR_LIST_TABS = ['projects', 'open_source'] as const
export type SidebarListTab = (typeof SIDEBAR_LIST_TABS)[number]

export const SIDEBAR_LIST_TAB_LABELS: Record<SidebarListTab, string> = {
  projects: 'Projects',
  open_source: 'Open source',
}

export const normalizeSidebarListTab = (value: unknown): SidebarListTab =>
  value === 'open_source' ? 'open_source' : 'projects'

/** What the parts panel shows of its list, and how far it is scrolled, in pixels. */
export interface PartsView {
  query: string
  kinds: string[]
  /** As typed, which needn't be a number. */
  buildQuantity: string
  sourcesOpen: boolean
  filtersOpen: boolean
  scrollTop: number
  scrollLeft: number
}

export const DEFAULT_PARTS_VIEW: PartsView = {
  query: '',
  kinds: [],
  buildQuantity: '5',
  sourcesOpen: false,
  filtersOpen: false,
  scrollTop: 0,
  scrollLeft: 0,
}

/** The sheets that solder stencils are cut from. */
export const STENCIL_THICKNESSES_MM = [0.1, 0.15, 0.2, 0.25, 0.3, 0.4, 0.5] as const
export type StencilThickness = (typeof STENCIL_THICKNESSES_MM)[number]

export const DEFAULT_STENCIL_THICKNESS_MM: StencilThickness = 0.15

export const stencilThicknessMm = (value: unknown): StencilThickness =>
  STENCIL_THICKNESSES_MM.find((thickness) => thickness === value) ?? DEFAULT_STENCIL_THICKNESS_MM

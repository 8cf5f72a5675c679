import type { ComponentType } from 'react'

/** What opens beside or above the workspace. */
export type Screen =
  | 'conversation'
  | 'projectPicker'
  | 'sketchPad'
  | 'settings'
  | 'profile'
  | 'whatsNew'
  | 'inventory'
  | 'orderFlow'
  | 'openSource'

/** Each of these shows itself while the UI store says so. No menu, button or shortcut leads to one that is null. */
export const SCREENS: Record<Screen, ComponentType | null> = {
  conversation: null,
  projectPicker: null,
  sketchPad: null,
  settings: null,
  profile: null,
  whatsNew: null,
  inventory: null,
  orderFlow: null,
  openSource: null,
}

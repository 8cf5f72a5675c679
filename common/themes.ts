/** The colour themes, in the order in which the settings show them. */
export const THEME_IDS = ['tallvine-dark', 'tallvine-light', 'plain-dark', 'plain-light'] as const
export type ThemeId = (typeof THEME_IDS)[number]

export const THEME_LABELS: Record<ThemeId, string> = {
  'tallvine-dark': 'Dark (Tallvine)',
  'tallvine-light': 'Light (Tallvine)',
  'plain-dark': 'System Dark',
  'plain-light': 'System Light',
}

export const THEME_BACKGROUNDS: Record<ThemeId, string> = {
  'tallvine-dark': '#191d1a',
  'tallvine-light': '#f7f8f5',
  'plain-dark': '#171a20',
  'plain-light': '#f4f6f8',
}

export const THEME_PANELS: Record<ThemeId, string> = {
  'tallvine-dark': '#1e231f',
  'tallvine-light': '#ffffff',
  'plain-dark': '#20242c',
  'plain-light': '#ffffff',
}

export const THEME_FOREGROUNDS: Record<ThemeId, string> = {
  'tallvine-dark': '#eef3e9',
  'tallvine-light': '#1d281b',
  'plain-dark': '#f1f4f7',
  'plain-light': '#18212b',
}

/** The page's local storage keeps its state under this key, the chosen theme with it. */
export const UI_THEME_STORAGE_KEY = 'orvenix.ui'

export const isThemeId = (value: unknown): value is ThemeId => THEME_IDS.some((id) => id === value)

export const themeIsDark = (id: ThemeId): boolean => id.endsWith('-dark')

export const themeSkin = (id: ThemeId): 'plain' | 'tallvine' => (id.startsWith('plain') ? 'plain' : 'tallvine')

export const themeBackground = (id: ThemeId): string => THEME_BACKGROUNDS[id]

/** The theme for somebody who has chosen none. */
export function themeFromPreference(preference?: string | null, prefersDark = false): ThemeId {
  return preference === 'dark' || (preference !== 'light' && prefersDark) ? 'tallvine-dark' : 'tallvine-light'
}

export function resolveThemeId(stored: unknown, preference?: string | null, prefersDark = false): ThemeId {
  return isThemeId(stored) ? stored : themeFromPreference(preference, prefersDark)
}

/** The chosen theme in the text that the page keeps in its storage; null when it holds none or can't be read. */
export function parsePersistedThemeId(text: string | null | undefined): ThemeId | null {
  if (!text) return null
  try {
    const themeId: unknown = JSON.parse(text)?.state?.themeId
    return isThemeId(themeId) ? themeId : null
  } catch {
    return null
  }
}

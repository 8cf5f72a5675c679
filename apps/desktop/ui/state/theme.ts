import {
  parsePersistedThemeId,
  themeBackground,
  type ThemeId,
  themeIsDark,
  themeSkin,
  UI_THEME_STORAGE_KEY,
} from '@orvenix/common/themes'

/** The theme that the user has chosen; null when there is none, or when the page may not use its storage. */
export function readStoredThemeId(getItem = (key: string) => localStorage.getItem(key)): ThemeId | null {
  try {
    return parsePersistedThemeId(getItem(UI_THEME_STORAGE_KEY))
  } catch {
    return null
  }
}

export const applyThemeId = (id: ThemeId): boolean => applyThemeIdTo(id, document.documentElement)

/** Shows a theme on the document's root, where the style sheet looks for it. Tells whether the theme is dark. */
export function applyThemeIdTo(id: ThemeId, root: HTMLElement): boolean {
  const dark = themeIsDark(id)
  root.classList.toggle('dark', dark)
  root.dataset['theme'] = dark ? 'dark' : 'light'
  root.dataset['skin'] = themeSkin(id)
  root.style.colorScheme = dark ? 'dark' : 'light'
  root.style.backgroundColor = themeBackground(id)
  return dark
}

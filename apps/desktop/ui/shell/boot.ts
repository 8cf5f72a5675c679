// Runs in the page's head, before anything is drawn: the first paint already has the chosen theme.
import { parsePersistedThemeId, resolveThemeId, UI_THEME_STORAGE_KEY } from '@orvenix/common/themes'
import { applyThemeIdTo } from './state/theme.ts'

const stored = attempt(() => parsePersistedThemeId(localStorage.getItem(UI_THEME_STORAGE_KEY)))
const prefersDark = attempt(() => matchMedia('(prefers-color-scheme: dark)').matches) ?? false
applyThemeIdTo(resolveThemeId(stored, null, prefersDark), document.documentElement)

/** A page whose storage is blocked must start as well. */
function attempt<T>(read: () => T): T | null {
  try {
    return read()
  } catch {
    return null
  }
}

import { resolveThemeId, type ThemeId } from '@orvenix/common/themes'
import { useSyncExternalStore } from 'react'
import { useUiStore } from './ui-store.ts'

/** The theme in force: the user's choice, or the one that suits the system. */
export function useTheme(): ThemeId {
  const chosen = useUiStore((state) => state.themeId)
  const systemIsDark = useSyncExternalStore(subscribe, () => systemTheme().matches)
  return resolveThemeId(chosen, null, systemIsDark)
}

const systemTheme = () => matchMedia('(prefers-color-scheme: dark)')

function subscribe(onChange: () => void) {
  const query = systemTheme()
  query.addEventListener('change', onChange)
  return () => query.removeEventListener('change', onChange)
}

import { useEffect, useLayoutEffect } from 'react'
import type { DesktopBridge } from '../../../bridge/contract/channels.ts'
import { applyThemeId } from '../../state/theme.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { useTheme } from '../../state/use-theme.ts'

/** Shows the page in the theme in force; the host, where there is one, colours its window by the chosen one. */
export function ThemeSync({ bridge }: { bridge?: Pick<DesktopBridge, 'setTheme'> }) {
  const theme = useTheme()
  const chosen = useUiStore((state) => state.themeId)
  useLayoutEffect(() => void applyThemeId(theme), [theme])
  useEffect(() => void bridge?.setTheme(chosen).catch(() => {}), [bridge, chosen])
  return null
}

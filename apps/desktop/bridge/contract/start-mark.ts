import { isThemeId, type ThemeId } from '@orvenix/common/themes'

const MARK = '#host='

/**
 * The end of the page's address when the host opens it. The page may run before it has its bridge object, and begins in
 * the chosen theme without asking its storage, which takes longer than drawing the first picture.
 */
export const startMark = (chosen: ThemeId | null): string => MARK + (chosen ?? 'system')

/** The theme that the user has chosen, or null for the system's; undefined for a page that no host has just opened. */
export function readStartMark(hash: string): ThemeId | null | undefined {
  if (!hash.startsWith(MARK)) return undefined
  const chosen = hash.slice(MARK.length)
  return isThemeId(chosen) ? chosen : null
}

import { themeBackground, type ThemeId, themeIsDark, themeSkin } from '@orvenix/common/themes'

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

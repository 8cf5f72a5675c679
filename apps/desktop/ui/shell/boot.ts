// Runs in the page's head, before anything is drawn: the first paint already has the chosen theme.
import { resolveThemeId } from '@orvenix/common/themes'
import { applyThemeId, readStoredThemeId } from './state/theme.ts'

applyThemeId(resolveThemeId(readStoredThemeId(), null, matchMedia('(prefers-color-scheme: dark)').matches))

// Runs in the page's head, before anything is drawn: the first paint already has the chosen theme.
import { resolveThemeId } from '@orvenix/common/themes'
import { readStartMark } from '../../bridge/contract/start-mark.ts'
import { applyThemeId, readStoredThemeId } from '../state/theme.ts'

const fromHost = readStartMark(location.hash)
const chosen = fromHost === undefined ? readStoredThemeId() : fromHost
applyThemeId(resolveThemeId(chosen, null, matchMedia('(prefers-color-scheme: dark)').matches))

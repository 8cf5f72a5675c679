import { onDemand } from '../../kit/on-demand.tsx'
import { ThemeSync } from './theme-sync.tsx'

// The desktop's window starts without it.
const BrowserRoot = onDemand(async () => (await import('../browser/browser-root.tsx')).BrowserRoot)

/** The page in a plain browser. */
export const BrowserApp = () => (
  <>
    <ThemeSync />
    <BrowserRoot />
  </>
)

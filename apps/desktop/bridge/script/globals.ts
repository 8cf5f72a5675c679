import { createBridge, type HostLink } from './bridge.ts'
import { PAGE_REPORTS } from '../contract/channels.ts'

/** What the page finds on its global object. */
export function pageGlobals(link: HostLink): Record<string, unknown> {
  const orvenix = createBridge(link)
  if (!orvenix.errorReporting) return { orvenix }
  return { orvenix, __orvenixReports: (envelope: string | Uint8Array) => link.invoke(PAGE_REPORTS, envelope) }
}

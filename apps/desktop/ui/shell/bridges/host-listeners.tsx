import type { DesktopBridge } from '../../../bridge/contract/channels.ts'
import { ErrorReportingBridge } from './error-reporting-bridge.tsx'
import { OpenCatalogBridge, OpenSharedProjectBridge } from './link-bridges.tsx'
import { WebMcpBridge } from './web-mcp-bridge.tsx'

/** Ties the page to what the host does for it, from the moment that there is a core service. */
export function HostListeners({ bridge }: { bridge: DesktopBridge }) {
  return (
    <>
      <WebMcpBridge />
      <ErrorReportingBridge bridge={bridge} />
      <OpenCatalogBridge bridge={bridge} />
      <OpenSharedProjectBridge bridge={bridge} />
    </>
  )
}

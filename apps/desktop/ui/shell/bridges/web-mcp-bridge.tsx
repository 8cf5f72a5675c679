import { useEffect } from 'react'
// oxlint-disable-next-line no-restricted-imports -- agents in the page may call every tool
import { useCoreClient } from '../../../data/connection/provider.tsx'
import { useSettings } from '../../../data/accessors/service.ts'
import { startWebMcp } from './model-context.ts'

/** Offers the core service's tools to agents that work in the page. */
export function WebMcpBridge() {
  const client = useCoreClient()
  const writeTools = useSettings().data?.webmcpWriteTools ?? false
  useEffect(() => startWebMcp(client), [client, writeTools])
  return null
}

import type { SchematicFocus } from '@orvenix/model/schematic-focus'
import { type ReactNode, useCallback } from 'react'
import { browserHost } from '../../../bridge/adapters.ts'
import type { CoreSupervisorStatus } from '../../../bridge/contract/channels.ts'
import { CoreProvider, type CoreProviderProps } from '../../../data/connection/provider.tsx'
import { AppInner } from './app-inner.tsx'
import { routeEvents } from '../../state/route-events.ts'
import { useUiStore } from '../../state/ui-store.ts'

interface Props extends CoreProviderProps {
  /** Only the desktop application knows it. */
  coreStatus?: CoreSupervisorStatus | null
  /** Stand beside the application from the first moment, before anybody is signed in. */
  children?: ReactNode
}

/** The application on one core service, in the desktop's window as in a browser. */
export function OrvenixApp({ coreStatus, children, ...connection }: Props) {
  return (
    <AppCoreProvider {...connection}>
      <AppInner coreStatus={coreStatus} />
      {children}
    </AppCoreProvider>
  )
}

/** A connection whose events reach the application's stores. */
export function AppCoreProvider({ client, host = browserHost, ...rest }: CoreProviderProps) {
  const onSchematicFocus = useCallback(
    (focus: SchematicFocus) => {
      client.inspectBoardSources(focus.projectId).then(
        (sources) => useUiStore.getState().requestSchematicFocus(focus, client.baseUrl, sources),
        () => {}, // nobody has asked for it, so nobody is told
      )
    },
    [client],
  )
  return <CoreProvider client={client} host={host} route={routeEvents} onSchematicFocus={onSchematicFocus} {...rest} />
}

import { useCallback } from 'react'
import { useCore } from '../../../data/connection/provider.tsx'
import { DEFAULT_PARTS_VIEW, type PartsView } from '../../state/tables.ts'
import { useUiStore } from '../../state/ui-store.ts'

/** How the user has left the parts list of a project, and how it is remembered. */
export function usePartsView(projectId: string) {
  const key = `${useCore().baseUrl}:${projectId}`
  const view = useUiStore((ui) => ui.partsViewByProject[key]) ?? DEFAULT_PARTS_VIEW
  const remember = useCallback(
    (patch: Partial<PartsView>) => useUiStore.getState().rememberPartsView(key, patch),
    [key],
  )
  return [view, remember] as const
}

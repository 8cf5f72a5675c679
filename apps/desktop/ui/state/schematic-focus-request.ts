import type { SchematicFocus } from '@orvenix/model/schematic-focus'
import { useProjectReader } from '../../data/accessors/projects.ts'
import { useCore } from '../../data/connection/provider.tsx'
import { useUiStore } from './ui-store.ts'

/** Gives the function that asks the schematic view to show a component, if its board is still the one it was found on. */
export function useFocusRequest() {
  const { baseUrl } = useCore()
  const { inspectBoardSources } = useProjectReader()
  return async (focus: SchematicFocus) => {
    const sources = await inspectBoardSources(focus.projectId)
    useUiStore.getState().requestSchematicFocus(focus, baseUrl, sources)
  }
}

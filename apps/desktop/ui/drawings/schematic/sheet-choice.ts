import type { SchematicPreviewContent } from '@orvenix/model/receipts'
import { useEffect, useRef } from 'react'
import { useUiStore } from '../../state/ui-store.ts'

type Sheet = SchematicPreviewContent['sheets'][number]

/** Under this key the UI store remembers which sheet of the root board is shown. */
export const rootSheetKey = (endpoint: string, projectId: string): string =>
  JSON.stringify([endpoint, projectId, 'root-schematic'])

/** The drawing of the chosen sheet; null while none is chosen, which means the first. */
export const useChosenSheet = (key: string): string | null => useUiStore((ui) => ui.schematicPageBySource[key] ?? null)

/**
 * Stays with the chosen sheet when its drawing gets another name: the schematic knows it by its identity. One that has gone
 * is forgotten. `shown` is the sheet on the screen, `sheets` are those that the latest drawings are of.
 */
export function useSheetFollowing(key: string, shown: Sheet | null | undefined, sheets: readonly Sheet[] | undefined) {
  const identity = shown?.nativeSheet?.identity
  const known = useRef({ key, identity })
  useEffect(() => {
    if (identity || known.current.key !== key) known.current = { key, identity }
  }, [key, identity])

  const chosen = useChosenSheet(key)
  useEffect(() => {
    if (!chosen || !sheets || sheets.some(({ path }) => path === chosen)) return
    const same = sheets.find(({ nativeSheet }) => nativeSheet && nativeSheet.identity === known.current.identity)
    useUiStore.getState().setSchematicPage(key, same?.path ?? null)
  }, [key, chosen, sheets])
}

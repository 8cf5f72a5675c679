import { BOARD_MODEL_PATH, PCB_SVG_PATH } from '@orvenix/model/project-files'
import type { BoardRef } from '../../data/connection/board-ref.ts'
import { useCore } from '../../data/connection/provider.tsx'
import { useKeptOutputIdentity } from '../../data/inspections/inspections.ts'
import { keptOutputKey, type KeptOutputKind, keptOutputMatches } from '../../data/inspections/kept-outputs.ts'
import type { PreviewKind } from '../../data/connection/preview-cache.ts'
import { type PreviewOptions, useLivePreview } from '../../data/previews/live-preview.ts'
import { ARTIFACTS } from '../../data/previews/prepare-preview.ts'
import { useUiStore } from './ui-store.ts'

/** The previews of which an outdated version can be kept, and what it is called then. */
export const KEPT_PREVIEWS = { pcb: 'pcb-preview', model: 'board-model' } as const

/** The user's choice to go on with an output that is older than its board, and what it would be compared with now. */
export function useKeptOutput(projectId: string, kind: KeptOutputKind, enabled = true) {
  const { baseUrl } = useCore()
  const key = keptOutputKey(baseUrl, projectId, kind)
  const choice = useUiStore((ui) => ui.keptOutputChoices[key])
  const identity = useKeptOutputIdentity(projectId, kind, { enabled: enabled && choice !== undefined })
  return { key, choice, identity }
}

/** Whether the user is looking at what could be kept. Nothing there is made anew under their hands. */
export const useKeepingIsOffered = (): boolean =>
  useUiStore(({ workspaceArea, boardTab }) => workspaceArea === 'review' && boardTab === 'updates')

/** Whether the user goes on with an outdated output. Boards of an assembly offer no such choice. */
export function useIsKept({ projectId, selection }: BoardRef, kind: KeptOutputKind): boolean {
  const { choice, identity } = useKeptOutput(projectId, kind, !selection)
  if (selection || !choice) return false
  return identity.data ? keptOutputMatches(choice, identity.data) : !identity.isError
}

/** A live preview for a view of the board: what the user keeps is shown as it is, and is `kept` under that name. */
export function useShownPreview<Kind extends PreviewKind>(kind: Kind, board: BoardRef, options: PreviewOptions = {}) {
  const kinds: Partial<Record<PreviewKind, KeptOutputKind>> = KEPT_PREVIEWS
  const isKept = useKeptPictures(board).includes(ARTIFACTS[kind])
  return { ...useLivePreview(kind, board, { ...options, isKept }), kept: isKept ? kinds[kind] : undefined }
}

/** The outdated pictures of a board with which the user goes on, by their paths. */
export function useKeptPictures(board: BoardRef): string[] {
  const keepsDrawing = useIsKept(board, 'pcb-preview')
  const keepsModel = useIsKept(board, 'board-model')
  return [...(keepsDrawing ? [PCB_SVG_PATH] : []), ...(keepsModel ? [BOARD_MODEL_PATH] : [])]
}

import { create } from 'zustand'
import type { SelectionPart } from '../../../data/inspections/selection-parts.ts'

/** One board of one core service: what a part is selected on. */
export interface PartScope {
  /** The core service's base URL. */
  endpoint: string
  projectId: string
  /** These two only for a member board of an assembly. */
  sourceId?: string | undefined
  manifestSha256?: string | undefined
}

export const partScopeKey = ({ endpoint, projectId, sourceId, manifestSha256 }: PartScope): string =>
  JSON.stringify([endpoint, projectId, sourceId ?? null, manifestSha256 ?? null])

export const projectOfScope = (scope: string): unknown => (JSON.parse(scope) as unknown[])[1]

interface PartSelection {
  selection: { scope: string; ref: string } | null
  select: (scope: string, ref: string) => void
  /** Leaves a selection on another board alone. */
  clear: (scope: string) => void
}

/** The one selected part, which every view of its board marks. */
export const usePartSelection = create<PartSelection>()((set) => ({
  selection: null,
  select: (scope, ref) => set({ selection: { scope, ref } }),
  clear: (scope) => set((state) => (state.selection?.scope === scope ? { selection: null } : state)),
}))

/** The smallest part at this place of the drawing: others may lie around it. */
export function hitSelectionPart(
  parts: readonly SelectionPart[],
  { x, y }: { x: number; y: number },
): SelectionPart | null {
  const area = ({ box }: SelectionPart) => box.width * box.height
  return parts
    .filter(({ box }) => x >= box.x && x <= box.x + box.width && y >= box.y && y <= box.y + box.height)
    .reduce<SelectionPart | null>((hit, part) => (hit && area(hit) <= area(part) ? hit : part), null)
}

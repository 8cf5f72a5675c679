import type { MechanicalModelSource } from '../scene/model-source.ts'
import type { MechanicalItem, Vector } from './assembly-items.ts'

/** What the enclosure designer lends to the assembly while it is there. */
export interface AssemblyDesigner {
  /** Its boards and cables. They take the place of the assembly's own boards and are never saved with it. */
  models: readonly MechanicalModelSource[]
  history: { canUndo: boolean; canRedo: boolean }
  /** Moves one of its boards; the designer saves that itself. */
  transformBoard: (id: string, position: Vector, rotation: Vector) => void
  undo: (redo: boolean) => void
}

export type ListedItem = MechanicalItem & Pick<MechanicalModelSource, 'transformable'>

/** The id of the model that the enclosure designer lends for a board, by its path in the project. */
export const designerBoardId = (path: string): string => `@fit-${path}`

/** Whether the model is a board of the enclosure designer. */
export const isDesignerBoard = (id: string): boolean => id.startsWith(designerBoardId(''))

/** Whether the assembly shows a case around its board. The designer's boards lie elsewhere, where their own case has them. */
export const holdsCase = (items: readonly MechanicalItem[]): boolean =>
  items.some(({ kind }) => kind === 'board') && items.some(({ kind }) => kind === 'base' || kind === 'lid')

/** What the designer lends, without what the user has hidden. */
export const designerModels = (
  designer: AssemblyDesigner | null,
  hidden: ReadonlySet<string>,
): MechanicalModelSource[] =>
  (designer?.models ?? []).map((model) =>
    hidden.has(model.item.id) ? { ...model, item: { ...model.item, visible: false } } : model,
  )

/** What the user sees listed: the assembly's own items, with the designer's boards in place of its own. */
export function assemblyItems(
  items: MechanicalItem[],
  designer: AssemblyDesigner | null,
  hidden: ReadonlySet<string>,
): ListedItem[] {
  const lent = designerModels(designer, hidden)
  if (lent.length === 0 || holdsCase(items)) return items
  return [
    ...items.filter(({ kind }) => kind !== 'board'),
    ...lent.flatMap(({ item, transformable }) => (isDesignerBoard(item.id) ? { ...item, transformable } : [])),
  ]
}

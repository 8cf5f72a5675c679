import type { EnclosureView } from '../../enclosure/embed/designer.ts'
import type { AssemblyState } from '../assembly/assembly-session.ts'
import { reviewWarnings } from '../assembly/case-status.ts'
import { missingBoard, missingCase } from '../assembly/default-items.ts'
import { type AssemblyDesigner, holdsCase, type ListedItem } from '../assembly/designer-boards.ts'
import type { PcbModels } from '../models/pcb-models.ts'
import { AT_ASSEMBLY, AT_CASE, shownPanels, type WorkspaceState } from './workspace-state.ts'

/** What the enclosure designer has told of itself. */
export interface DesignerReports {
  status: string
  /** The same object as long as nothing in it has changed. */
  lent: AssemblyDesigner
  /** What is being designed. */
  context: string | null
  reviewCount: number
  view: EnclosureView
}

/** All that the mechanical workspace shows. Its parts select what they need, with the questions below or their own. */
export interface MechanicalView extends WorkspaceState {
  /** How far the lid is lifted off, in millimetres. */
  explode: number
  /** Whether one sees through the models. */
  ghost: boolean
  advancedOpen: boolean
  assembly: AssemblyState
  /** The models as they are listed: the assembly's own, with the designer's boards in place of its own. */
  listed: readonly ListedItem[]
  /** Null in an application without one. */
  designer: DesignerReports | null
  /** Detailed models of the project's board. */
  boardModels: Pick<PcbModels, 'models' | 'loading' | 'error' | 'retry'>
}

export const isDesigning = ({ panel }: MechanicalView): boolean => panel === 'design'

export const isBusy = ({ assembly }: MechanicalView): boolean => assembly.busy !== ''

export const isEditable = ({ assembly, explode }: MechanicalView): boolean =>
  assembly.loaded && !assembly.busy && explode === 0

/** The model that is selected. */
export const currentModel = ({ listed, selected }: MechanicalView): ListedItem | undefined =>
  listed.find(({ id }) => id === selected)

export const isTransformable = (view: MechanicalView): boolean => currentModel(view)?.transformable !== false

export const panelsOver = (view: MechanicalView) => shownPanels(view, currentModel(view))

export const hasLid = ({ assembly }: MechanicalView): boolean =>
  assembly.sources.some(({ item }) => item.kind === 'lid')

/** The project has a board that isn't part of the assembly. */
export const lacksBoard = ({ assembly: { loaded, items, status } }: MechanicalView): boolean =>
  loaded && missingBoard(items, status).length > 0

/** There is a generated case that isn't part of the assembly. */
export const lacksCase = ({ assembly: { loaded, items, status } }: MechanicalView): boolean =>
  loaded && missingCase(items, status).length > 0

const historyOf = ({ assembly, designer }: MechanicalView) =>
  assembly.historyScope === 'enclosure' && designer ? designer.lent.history : assembly

export const mayUndo = (view: MechanicalView): boolean => isEditable(view) && historyOf(view).canUndo
export const mayRedo = (view: MechanicalView): boolean => isEditable(view) && historyOf(view).canRedo

/** A closed case hides the board: its parts and the tools that open it are more use then than ways to add one. */
export const homeOf = ({ assembly }: MechanicalView): WorkspaceState =>
  assembly.items.some(({ kind }) => kind === 'base' || kind === 'lid') ? AT_CASE : AT_ASSEMBLY

/** The designer answers for fit and files once its boards are shown, or it is on show itself. */
export function answeringDesigner(view: MechanicalView): DesignerReports | null {
  const { assembly, designer } = view
  const showsBoards = designer !== null && designer.lent.models.length > 0 && !holdsCase(assembly.items)
  return isDesigning(view) || showsBoards ? designer : null
}

export const reviewCount = (view: MechanicalView): number =>
  answeringDesigner(view)?.reviewCount || reviewWarnings(view.assembly.status).length

/** What is being worked on. */
export const breadcrumb = (view: MechanicalView): string | null | undefined =>
  isDesigning(view) ? view.designer?.context : currentModel(view)?.name

/** How the project stands, in words. */
export function projectSaveState(view: MechanicalView): string {
  const { busy, saveState } = view.assembly
  if (busy || saveState === 'Saving…' || saveState === 'Save failed') return busy || saveState
  return answeringDesigner(view)?.status ?? saveState
}

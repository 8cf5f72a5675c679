import { type BoardPose, enclosureBoardPose } from '@orvenix/common/board-in-case'
import type { BoardPlacement, EnclosureDesign } from '@orvenix/model/enclosure'
import type {
  BoardFeatures,
  CheckedBoard,
  EnclosureFitIssue,
  EnclosureFitReport,
  EnclosurePreviewResult,
} from '@orvenix/model/enclosure-fit'
import { PCB_PATH } from '@orvenix/model/project-files'
import type { CadRuntimeState } from '../../../bridge/contract/channels.ts'
import type { PcbModels } from '../../mechanical/models/pcb-models.ts'
import type { SceneMode } from '../../mechanical/scene/scene-types.ts'
import { fitProblemCount } from '../fit/issue-groups.ts'
import { enclosureReadiness } from '../fit/readiness.ts'
import type { EnclosureLayoutChoice, LayoutGoal } from '../geometry/layout/layout-records.ts'
import type { EnclosureRecoveryCopy } from '../recovery/recovery-copy.ts'
import { type EnclosureStep, enclosureWorkflow } from './workflow.ts'

/** What the designer knows of the detailed models of its boards. */
export type DesignerModels = Pick<PcbModels, 'models' | 'loading' | 'error' | 'requested' | 'readiness' | 'setupError'>

/** A place in 3D to which a fit issue leads. */
export interface FitReviewTarget {
  kind: 'regions' | 'connector' | 'component' | 'board'
  /** To which a callout points. */
  point: [x: number, y: number, z: number]
  regions: NonNullable<EnclosureFitIssue['regions']>
  /** Of the connector or component. */
  reference?: string
  /** Both are there when the issue names a board of the design. */
  boardPath?: string
  modelId?: string
}

/** The control that fixes a fit issue: it is brought into sight, and its notice is shown. */
export interface IssueControl {
  target: string
  boardPath: string | null
  notice: string
}

export type LayoutChoice = LayoutGoal | 'keep'

/** What the user sets at any time, without any effect on the design. */
export interface DesignerChoices {
  /** The options instead of the compact view. */
  advanced: boolean
  reviewOpen: boolean
  exportOpen: boolean
  connectionsOpen: boolean
  choosingBoards: boolean
  viewMenu: boolean
  generatorCollapsed: boolean
  controlsExpanded: boolean
  /** Which groups of settings are open. */
  caseDetails: boolean
  layoutDetails: boolean
  customSize: boolean
  manualPlacement: boolean
  showPlugs: boolean
  step: EnclosureStep
  /** The path of a board. */
  selectedBoard: string | null
  /** The model of a piece of the case, or the path of an existing one. */
  selectedCase: string | null
  placementMode: SceneMode
  focusedIssue: EnclosureFitIssue | null
  focusedTarget: FitReviewTarget | null
  issueControl: IssueControl | null
  showRisks: boolean
  showSpace: boolean
  caseVisible: boolean
  openLid: boolean
  transparent: boolean
  /** How the next preview arranges the boards of a new case. */
  layoutChoice: LayoutChoice
  /** In the form for changes of the project's PCB. */
  pcbEditMode: PcbEditKind
  /** The change that waits to be confirmed. */
  editReview: PcbEditKind | null
  component: string
  move: { x: number; y: number; rotation: number }
  hole: { x: number; y: number; diameter: number }
  error: string
  notice: string
}

export type PcbEditKind = 'outline' | 'move' | 'hole'

/** From where a preview set out, for whoever cancels it. */
export interface PreviewStart {
  design: EnclosureDesign
  layout: LayoutChoice
  confirmed: string | null
}

export interface DesignerState extends DesignerChoices {
  /** Null until it is loaded. */
  design: EnclosureDesign | null
  savedDesign: EnclosureDesign | null
  /** Of the saved design; null when the project has none. */
  revision: string | null
  /** Whether the design differs from the saved one. */
  dirty: boolean
  /** The project's own PCB. */
  board: BoardFeatures | null
  /** Where it lies as it was before the last change that was made of it here. */
  boardBefore: string | null
  capabilities: { pcb: boolean; cad: boolean }
  files: string[]
  fitBoards: CheckedBoard[] | null
  preview: EnclosurePreviewResult | null
  /** As the core service gave it. */
  baseReport: EnclosureFitReport | null
  /** As it is shown: what the models of the boards tell stands in front. */
  report: EnclosureFitReport | null
  fitState: string
  fitError: string
  /** The file that was built of this preview. */
  archive: string | null
  /** The key of the boards that the user has confirmed. */
  confirmedSelection: string | null
  previewStart: PreviewStart | null
  /** What the designer is doing; empty when it does nothing. */
  busy: string
  /** A layout is being looked for. Nothing else that makes the designer busy can be stopped. */
  searching: boolean
  pendingRecovery: EnclosureRecoveryCopy | null
  recoveryWarning: string
  /** Grows with each other file of the existing case. */
  sourceVersion: number
  models: DesignerModels
  /** Of the CAD engine that edits existing cases. */
  cadRuntime: CadRuntimeState | null
  layoutProposals: EnclosureLayoutChoice[] | null
}

export const INITIAL_STATE: DesignerState = {
  advanced: false,
  reviewOpen: false,
  exportOpen: false,
  connectionsOpen: false,
  choosingBoards: false,
  viewMenu: false,
  generatorCollapsed: false,
  controlsExpanded: false,
  caseDetails: false,
  layoutDetails: false,
  customSize: false,
  manualPlacement: false,
  showPlugs: false,
  step: 'PCB',
  selectedBoard: null,
  selectedCase: null,
  placementMode: 'orbit',
  focusedIssue: null,
  focusedTarget: null,
  issueControl: null,
  showRisks: true,
  showSpace: false,
  caseVisible: true,
  openLid: true,
  transparent: false,
  layoutChoice: 'compact',
  pcbEditMode: 'outline',
  editReview: null,
  component: '',
  move: { x: 0, y: 0, rotation: 0 },
  hole: { x: 0, y: 0, diameter: 3 },
  error: '',
  notice: '',
  design: null,
  savedDesign: null,
  revision: null,
  dirty: false,
  board: null,
  boardBefore: null,
  capabilities: { pcb: false, cad: false },
  files: [],
  fitBoards: null,
  preview: null,
  baseReport: null,
  report: null,
  fitState: '',
  fitError: '',
  archive: null,
  confirmedSelection: null,
  previewStart: null,
  busy: '',
  searching: false,
  pendingRecovery: null,
  recoveryWarning: '',
  sourceVersion: 0,
  models: { models: {}, loading: false, error: '', requested: 0, readiness: null, setupError: '' },
  cadRuntime: null,
  layoutProposals: null,
}

/** Nothing of the design can be changed. */
export const actionsDisabled = ({ busy, pendingRecovery, design }: DesignerState): boolean =>
  busy !== '' || pendingRecovery !== null || design === null

/** What is known of a board, latest news first. */
export function featuresFor(
  { preview, fitBoards, board }: Pick<DesignerState, 'preview' | 'fitBoards' | 'board'>,
  path: string,
): BoardFeatures | undefined {
  const known = preview?.boards ?? fitBoards ?? []
  const found = known.find(({ placement }) => placement.path === path)?.features
  return found ?? (path === PCB_PATH ? (board ?? undefined) : undefined)
}

/** The boards of a design with what is known of them; others are left out. */
export const mountingBoards = (
  state: Pick<DesignerState, 'design' | 'preview' | 'fitBoards' | 'board'>,
  design = state.design,
): CheckedBoard[] =>
  (design?.boards ?? []).flatMap((placement) => {
    const features = featuresFor(state, placement.path)
    return features ? [{ placement, features }] : []
  })

export const workflowOf = (state: DesignerState) => {
  const paths = state.design?.boards.map(({ path }) => path) ?? []
  return enclosureWorkflow({
    paths,
    readyPaths: paths.filter((path) => {
      const { widthMm = 0, heightMm = 0 } = featuresFor(state, path)?.outline ?? {}
      return Number.isFinite(widthMm) && Number.isFinite(heightMm) && widthMm > 0 && heightMm > 0
    }),
    confirmedSelection: state.confirmedSelection,
    hasPreview: state.preview !== null,
    recovering: state.pendingRecovery !== null,
  })
}

export const readinessOf = ({ preview, report, models }: DesignerState) =>
  enclosureReadiness(preview !== null, report, models.loading)

export const reviewCountOf = ({ report, fitError }: DesignerState): number =>
  (report ? fitProblemCount(report) : 0) + (fitError ? 1 : 0)

/** The selected board as it lies in the case. */
export function currentBoard(
  state: DesignerState,
): { placement: BoardPlacement; features: BoardFeatures | undefined; pose: BoardPose | undefined } | null {
  const placement = state.design?.boards.find(({ path }) => path === state.selectedBoard)
  if (!placement) return null
  const features = featuresFor(state, placement.path)
  return { placement, features, pose: features && enclosureBoardPose(placement, features.outline) }
}

/** The designer, or its last check, has something to say that keeps the user from going on. */
export const stepNeedsAttention = ({ error, fitError, step, report }: DesignerState): boolean =>
  error !== '' || fitError !== '' || (step === 'Review' && report?.status === 'blocked')

/** Boards are drawn by their bounds alone, or will be. */
export const modelsNeedAttention = ({ models }: Pick<DesignerState, 'models'>): boolean =>
  models.error !== '' ||
  models.setupError !== '' ||
  models.readiness?.needsSetup === true ||
  (!models.loading && Object.keys(models.models).length < models.requested)

import { isKicadScratch, PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { projectSketchImagePaths } from '../../projects/sketches/sketch-files.ts'
import type { WorkspaceArea } from '../../state/view-facts.ts'
import { areaOnShow } from '../../state/board-views.ts'
import type { BoardTab } from '../../state/view-facts.ts'

export interface CanvasInput {
  projectId: string | null
  threadId: string | null
  area: WorkspaceArea
  tab: BoardTab
  /** Off while the user wants the conversation alone. */
  boardOpen: boolean
  /** The full-page view that is open. */
  page: 'orderFlow' | 'inventory' | 'openSource' | null
  isDraft: boolean
  draftView: 'sketch' | 'conversation'
  /** Null until the project's record has loaded. */
  files: readonly { path: string }[] | null
  /** Null until the board sources have loaded. */
  boards: 'single' | 'assembly' | 'failed' | null
  /** The files attached to the message being written, oldest first. */
  attached: readonly string[]
}

/** What lies on the canvas, behind the assistant. */
export type CanvasSurface =
  | 'orderFlow'
  | 'inventory'
  | 'openSource'
  | 'boardsFailed'
  | 'status'
  | 'sketch'
  | 'empty'
  | 'connections'
  | 'history'
  | 'overview'
  | 'board'

/** "start" and "conversation" fill the canvas, "reference" is the message field below a sketch. */
export type AssistantForm = 'reference' | 'start' | 'conversation' | 'dock'

export interface CanvasState {
  surface: CanvasSurface
  assistant: AssistantForm
  /** Nothing is open: home is shown in place of the canvas. */
  home: boolean
  /** Nothing has been made yet. */
  fresh: boolean
  conversationOnly: boolean
  /** The saved sketch that stands where the board will be. */
  sketchReference: string | null
  /** The project's saved sketches, newest first. */
  sketches: string[]
  attachedSketch: string | null
  /** An idea shows its conversation, by choice or for want of a sketch. */
  showsConversation: boolean
  /** The project has one board, which nobody has drawn yet. */
  undesigned: boolean
  /** Where the ways to the project's other areas stand: on the canvas, or among the controls of the board panel. */
  navigation: 'floating' | 'inline' | null
}

type Files = readonly { path: string }[]

const hasDesign = (files: Files) => files.some(({ path }) => path === PCB_PATH || path === SCHEMATIC_PATH)

/** Boards have come with the project, and it works on none of them yet. */
const hasOtherBoards = (files: Files) =>
  !hasDesign(files) && files.some(({ path }) => /\.kicad_pcb$/i.test(path) && !isKicadScratch(path))

export function canvasState(input: CanvasInput): CanvasState {
  const { projectId, threadId, area, tab, boardOpen, page, isDraft, files, boards } = input
  const sketches = projectSketchImagePaths(files ?? [])
  const attachedSketch = input.attached.findLast((path) => sketches.includes(path)) ?? null
  const showsBoard = area === 'boards' && tab === 'pcb'
  const undesigned = files !== null && boards === 'single' && !hasDesign(files) && !hasOtherBoards(files)

  const fresh = !threadId && !page && !(isDraft && sketches.length > 0) && (!projectId || (undesigned && showsBoard))
  const hasReference = projectId !== null && undesigned && boardOpen && (showsBoard || area === 'overview')
  const sketchReference = hasReference ? (attachedSketch ?? sketches[0] ?? null) : null

  const showsConversation = input.draftView === 'conversation' || sketches.length === 0 || !boardOpen
  const chosenConversation = !boardOpen || (threadId !== null && !projectId) || (isDraft && showsConversation)
  const conversationOnly = !page && chosenConversation

  const surface = surfaceOf(input, { fresh, conversationOnly, sketchReference })
  const hasNavigation = projectId !== null && !page && (isDraft || !chosenConversation)
  return {
    surface,
    assistant: assistantForm(fresh, conversationOnly, sketchReference),
    home: !projectId && !threadId && !page,
    fresh,
    conversationOnly,
    sketchReference,
    sketches,
    attachedSketch,
    showsConversation,
    undesigned,
    navigation: !hasNavigation ? null : surface === 'board' ? 'inline' : 'floating',
  }
}

type Decided = Pick<CanvasState, 'fresh' | 'conversationOnly' | 'sketchReference'>

function surfaceOf(input: CanvasInput, { fresh, conversationOnly, sketchReference }: Decided): CanvasSurface {
  const { projectId, area, tab, files, boards, page } = input
  if (page) return page
  if (conversationOnly) return 'empty'
  if (projectId) {
    if (boards === 'failed' && (area === 'boards' || area === 'overview')) return 'boardsFailed'
    if (area === 'status') return 'status'
    if (sketchReference) return 'sketch'
  }
  if (fresh) return 'empty'
  if (area === 'boards' && boards === 'single' && files && hasOtherBoards(files)) return 'overview' // there one is chosen
  const shown = areaOnShow(area, tab, boards === 'assembly')
  return shown === 'connections' || shown === 'history' || shown === 'overview' ? shown : 'board'
}

function assistantForm(fresh: boolean, conversationOnly: boolean, sketchReference: string | null): AssistantForm {
  if (fresh) return sketchReference ? 'reference' : 'start'
  return conversationOnly ? 'conversation' : 'dock'
}

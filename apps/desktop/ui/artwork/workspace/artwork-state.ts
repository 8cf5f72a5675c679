import type { BoardArtworkSettings, BoardArtworkView } from '@orvenix/model/board-artwork'
import type { ArtGrayImage } from '@orvenix/model/artwork/artwork'
import { BOARD_FINISH, ORIGINAL_RECOLOR, type RawArtOptions } from '@orvenix/model/artwork/options'
import { type ArtPlacement, fitArtPlacement } from '@orvenix/model/artwork/placement'

/** Everything that the user sets about an artwork. */
export type ArtworkSettings = Required<BoardArtworkSettings>

export interface ArtworkNote {
  title: string
  message: string
  /** Stays until it is dismissed. */
  persistent?: boolean
}

/** What is known of the project whose artwork this is. Without a project it stays as it is at first. */
export interface ArtworkProject {
  /** Undefined until it is loaded. */
  name: string | undefined
  /** Pictures in "sketches/", also in folders below it. */
  sketches: readonly string[]
  /** There is a "board.kicad_pcb". */
  existingBoard: boolean
  /** The project has one board, not an assembly of several. */
  isSingleBoard: boolean
  /** Whether that is being looked up again, … */
  isCheckingBoards: boolean
  /** … or couldn't be. */
  boardsFailed: boolean
  /** Another one for each time that the draft's file was written. */
  draftVersion: string
}

/** What screens show of an artwork. Lengths are in millimetres on the board. */
export interface ArtworkState extends ArtworkSettings, BoardArtworkView {
  project: ArtworkProject

  /** The decoded image: as long as there is one, an image counts as loaded. */
  gray: ArtGrayImage | null
  /** The same bytes that were read, in a blob by which this image is known. */
  sourceImage: Blob | null
  /** The name of the chosen file, or the path of the project's sketch. */
  sourceName: string | null
  sourceUrl: string | null
  /** Where the image lies: `placement`, or as it is fitted to the board. Null without an image. */
  resolvedPlacement: ArtPlacement | null

  /** The preview. */
  picture: ImageBitmap | null
  /** The address of its marks alone, to be laid over a drawing of the board. */
  overlayUrl: string | null
  /** How many marks the preview has. */
  marks: number
  /** The artwork is shown on the saved drawing of the board. */
  savedBoardPreview: boolean

  /** What the project had when it was read or written last: the image, the settings and view, the record's text. */
  savedImage: Blob | null
  savedSettings: string | null
  baseText: string | null
  /** The project that was made to save artwork that has none. */
  draftDestination: string | null
  /** A project that was made here while another one, or a chat, stays open. */
  madeProject: string | null

  /** Everything that was kept is found again. Until then nothing can be changed. */
  hydrated: boolean
  restoreFailed: boolean
  /** An image is being read, or what was kept. */
  loading: boolean
  /** A preview is on its way. */
  converting: boolean
  /** Artwork is being saved or made into files. */
  busy: boolean
  exportingImage: boolean

  saveStatus: string
  draftSaving: boolean
  draftSaveError: string | null
  /** This device has unsaved changes that are older than the draft that others have saved. */
  hasOlderChanges: boolean
  error: string | null
  note: ArtworkNote | null
}

const SETTINGS: ArtworkSettings = {
  style: 'realistic',
  color: 'green',
  crop: 'none',
  outline: 'rectangle',
  widthMm: 80,
  heightMm: 50,
  invert: false,
  threshold: 0.5,
  layers: ['silk'],
  placement: null,
  lockProportions: true,
  colorMode: 'monotone',
  recolor: ORIGINAL_RECOLOR,
  printedBackground: null,
  inkColor: BOARD_FINISH.green.silk,
}

export const INITIAL_STATE: ArtworkState = {
  ...SETTINGS,
  zoom: 1,
  placing: true,
  project: {
    name: undefined,
    sketches: [],
    existingBoard: false,
    isSingleBoard: false,
    isCheckingBoards: false,
    boardsFailed: false,
    draftVersion: '',
  },
  gray: null,
  sourceImage: null,
  sourceName: null,
  sourceUrl: null,
  resolvedPlacement: null,
  picture: null,
  overlayUrl: null,
  marks: 0,
  savedBoardPreview: false,
  savedImage: null,
  savedSettings: null,
  baseText: null,
  draftDestination: null,
  madeProject: null,
  hydrated: false,
  restoreFailed: false,
  loading: false,
  converting: false,
  busy: false,
  exportingImage: false,
  saveStatus: 'Loading saved artwork…',
  draftSaving: false,
  draftSaveError: null,
  hasOlderChanges: false,
  error: null,
  note: null,
}

export const SETTING_NAMES = Object.keys(SETTINGS) as (keyof ArtworkSettings)[]

/** Stored settings, with what they lack. */
export function settingsOf(stored: RawArtOptions & { lockProportions?: boolean }): ArtworkSettings {
  const given = Object.fromEntries(
    SETTING_NAMES.map((name) => [name, stored[name]]).filter(([, value]) => value != null),
  )
  const settings = { ...SETTINGS, inkColor: BOARD_FINISH[stored.color].silk, ...given }
  const layers = settings.layers.length > 0 ? settings.layers : SETTINGS.layers
  return { ...settings, layers, recolor: { ...ORIGINAL_RECOLOR, ...stored.recolor } }
}

/** The settings in ever the same order: their text tells whether they are the same. */
export const draftSettings = (state: ArtworkSettings): ArtworkSettings =>
  Object.fromEntries(SETTING_NAMES.map((name) => [name, state[name]])) as unknown as ArtworkSettings

export const draftView = ({ zoom, placing }: BoardArtworkView): BoardArtworkView => ({ zoom, placing })

export const draftSignature = (state: ArtworkSettings & BoardArtworkView): string =>
  JSON.stringify({ settings: draftSettings(state), view: draftView(state) })

/** What the artwork is converted with. */
export function artOptions(state: ArtworkSettings): RawArtOptions {
  const { lockProportions: _lock, placement, ...options } = draftSettings(state)
  return placement ? { ...options, placement } : options
}

export function resolvedPlacement(state: Pick<ArtworkState, 'gray' | keyof ArtworkSettings>): ArtPlacement | null {
  const { gray, placement, widthMm, heightMm, crop } = state
  return gray && (placement ?? fitArtPlacement(gray, widthMm, heightMm, 0, undefined, crop))
}

/** Whether the project holds exactly this artwork. */
export const isDraftSaved = (state: ArtworkState): boolean =>
  !state.restoreFailed &&
  !state.draftSaveError &&
  !state.draftSaving &&
  state.gray !== null &&
  state.sourceImage === state.savedImage &&
  draftSignature(state) === state.savedSettings

/** No image can be taken in or moved now. */
export const isOccupied = ({ hydrated, busy, loading }: ArtworkState): boolean => !hydrated || busy || loading

/** Nothing can be made of the artwork now. */
export const isUnavailable = (state: ArtworkState): boolean =>
  isOccupied(state) || !state.gray || !state.picture || state.converting

/** Whether the saved drawing of the board is shown in place of the artwork's own board. */
export const showPcbPreview = ({ savedBoardPreview, project }: ArtworkState): boolean =>
  savedBoardPreview && project.existingBoard && project.isSingleBoard

/** The project has exactly one board, as far as is known at this moment. */
export const hasCertainBoard = ({ isSingleBoard, isCheckingBoards, boardsFailed }: ArtworkProject): boolean =>
  isSingleBoard && !isCheckingBoards && !boardsFailed

import { BoardArtworkSettings } from '@orvenix/model/board-artwork'
import { MARGIN_MM, validateArtPlacement, type ArtPlacement } from './placement.ts'

type Settings = BoardArtworkSettings
export type ArtStyle = Settings['style']
export type BoardColor = Settings['color']
export type OutlineKind = Settings['outline']
export type ArtLayer = Settings['layers'][number]
export type ColorMode = NonNullable<Settings['colorMode']>
export type ImageCrop = Settings['crop']
export type ArtworkRecolor = NonNullable<Settings['recolor']>

const { style, color, layers, colorMode, recolor } = BoardArtworkSettings.shape
/** In the order in which screens offer them, as are the lists below. */
export const ART_STYLES: readonly ArtStyle[] = style.options
export const BOARD_COLORS: readonly BoardColor[] = color.options
export const ART_LAYERS: readonly ArtLayer[] = layers.element.options
export const COLOR_MODES: readonly ColorMode[] = colorMode.unwrap().options
export const RECOLOR_MODES: readonly ArtworkRecolor['mode'][] = recolor.unwrap().shape.mode.options

/** Board houses print nothing finer. */
const MIN_FEATURE_MM = 0.15
const DEFAULT_FEATURE_MM = 0.2
/** Of the cell, which is as wide as the pitch, the smallest opaque dot of a coloured picture takes this much. */
export const SMALLEST_COLOR_DOT = 0.55
const CELLS_ACROSS = 90
const TINY = 1e-9

interface BoardFinish {
  mask: string
  silk: string
  copper: string
  fr4: string
}

const finish = (mask: string, silk = '#f4efd8'): BoardFinish => ({ mask, silk, copper: '#c4a35a', fr4: '#c9b56a' })

/** How a board of each solder mask looks in previews. */
export const BOARD_FINISH: Record<BoardColor, BoardFinish> = {
  green: finish('#2f6b3a'),
  black: finish('#1a1a1a'),
  blue: finish('#1d3f7a'),
  red: finish('#8b1e1e'),
  purple: finish('#4a2a6b'),
  white: finish('#e8e4d8', '#1a1a1a'),
  yellow: finish('#d6b83a', '#1a1a1a'),
}

export const ORIGINAL_RECOLOR: ArtworkRecolor = {
  mode: 'original',
  amount: 1,
  shadow: '#30204f',
  highlight: '#ffe4b5',
}

/** What screens know of an artwork. Lengths are in millimetres on the board. */
export interface RawArtOptions {
  widthMm: number
  heightMm: number
  style?: ArtStyle | undefined
  /** The solder mask. */
  color: BoardColor
  /** The edge of the board. */
  outline: OutlineKind
  /** A shape cut out of the image, whatever the board's edge. */
  crop?: ImageCrop | undefined
  /** Absent or null: fitted to the board. */
  placement?: ArtPlacement | null | undefined
  invert?: boolean | undefined
  /** The darkness from which a point of the image is drawn. */
  threshold?: number | undefined
  layers?: ArtLayer[] | undefined
  colorMode?: ColorMode | undefined
  recolor?: Partial<ArtworkRecolor> | undefined
  printedBackground?: string | null | undefined
  /** Absent: the silkscreen of the board's finish. */
  inkColor?: string | undefined
  /** Left free along the edge. */
  marginMm?: number | undefined
  minFeatureMm?: number | undefined
  /** The size of the cells into which the image is divided. */
  pitchMm?: number | undefined
  /** Whether copper fills the board below the art. */
  fillCopper?: boolean | undefined
}

/** Checked and complete. Files and ids are made of its text, so the order of the fields counts. */
export interface ResolvedArtOptions {
  recolor: ArtworkRecolor
  colorMode: ColorMode
  printedBackground: string | null
  inkColor: string
  placement?: ArtPlacement
  crop: ImageCrop
  style: ArtStyle | undefined
  widthMm: number
  heightMm: number
  color: BoardColor
  outline: OutlineKind
  invert: boolean
  minFeatureMm: number
  pitchMm: number
  threshold: number
  marginMm: number
  layers: ArtLayer[]
  fillCopper: boolean
}

/** Fails with a sentence for the user. */
export function resolveArtOptions(raw: RawArtOptions): ResolvedArtOptions {
  const widthMm = finitePositive(raw.widthMm, 'widthMm')
  const heightMm = finitePositive(raw.heightMm, 'heightMm')
  const minFeatureMm = Math.max(MIN_FEATURE_MM, raw.minFeatureMm ?? DEFAULT_FEATURE_MM)
  const marginMm = Math.max(0, raw.marginMm ?? MARGIN_MM)
  const usable = Math.min(widthMm, heightMm) - 2 * marginMm
  if (usable <= minFeatureMm + TINY) throw new Error('board is too small for the margin and minimum feature size')

  const isMulticolor = raw.colorMode === 'multicolor'
  const finest = isMulticolor ? minFeatureMm / SMALLEST_COLOR_DOT : minFeatureMm
  const pitchMm = Math.max(finest, raw.pitchMm ?? Math.max(minFeatureMm, usable / CELLS_ACROSS))

  const colorMode = raw.colorMode ?? 'monotone'
  if (!COLOR_MODES.includes(colorMode)) throw new Error('Unknown artwork color mode')
  if (isMulticolor && raw.layers?.some((layer) => layer !== 'silk')) {
    throw new Error('Multicolor artwork supports printed silkscreen only, not copper or mask openings.')
  }
  const recolor = resolveArtworkRecolor(raw.recolor)
  const printedBackground = raw.printedBackground == null ? null : normalizeHex(raw.printedBackground)
  // Drafts may hold any text here, and nothing could be drawn in a colour that has no finish.
  if (!BOARD_COLORS.includes(raw.color)) throw new Error('Unknown board color')
  const inkColor = normalizeHex(raw.inkColor ?? BOARD_FINISH[raw.color].silk)

  return {
    recolor,
    colorMode,
    printedBackground,
    inkColor,
    ...(raw.placement && { placement: validateArtPlacement(raw.placement) }),
    crop: raw.crop ?? 'none',
    style: raw.style,
    widthMm,
    heightMm,
    color: isMulticolor ? 'white' : raw.color,
    outline: raw.outline,
    invert: raw.invert === true,
    minFeatureMm,
    pitchMm,
    threshold: clamp01(raw.threshold),
    marginMm,
    layers: raw.layers?.length ? raw.layers : ['silk'],
    fillCopper: raw.fillCopper !== false,
  }
}

export function resolveArtworkRecolor(value: Partial<ArtworkRecolor> = {}): ArtworkRecolor {
  const { mode, amount, shadow, highlight } = { ...ORIGINAL_RECOLOR, ...value }
  if (!RECOLOR_MODES.includes(mode)) throw new Error('Unknown artwork color effect.')
  if (!(Number.isFinite(amount) && amount >= 0 && amount <= 1)) {
    throw new Error('Color effect strength must be between 0 and 1.')
  }
  return { mode, amount, shadow: normalizeHex(shadow), highlight: normalizeHex(highlight) }
}

export function normalizeHex(value: unknown): string {
  if (typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)) return value.toLowerCase()
  throw new Error('Use a six-digit hex color, such as #1D3F7A.')
}

function finitePositive(value: number, name: string): number {
  if (Number.isFinite(value) && value > 0) return value
  throw new Error(`${name} must be a positive number`)
}

const clamp01 = (value: number | undefined): number =>
  Number.isFinite(value) ? Math.min(1, Math.max(0, value as number)) : 0.5

import { BOARD_FINISH, type ResolvedArtOptions } from '@orvenix/model/artwork/options'

/** Around the board, where it lies on a dark ground. */
export const SURROUND_MM = 4
export const GROUND_COLOR = '#111'
export const EDGE_COLOR = '#0a0a0a'
export const EDGE_MM = 0.25
/** Of the marks that are laid over the drawing of a board. */
export const OVERLAY_COLOR = '#f4bd4f'

interface PreviewLayer {
  name: string
  fill: string
  /** Where it isn't solid everywhere. */
  opacity?: number
  covers: 'board' | 'marks' | 'all but marks'
}

/** What a preview shows of a board, from below; null for a layer that this one doesn't have. */
export function previewLayers(options: ResolvedArtOptions, printOnly: boolean): (PreviewLayer | null)[] {
  const { layers, colorMode, printedBackground, inkColor, fillCopper } = options
  const { fr4, copper, mask } = BOARD_FINISH[options.color]
  const isMulticolor = colorMode === 'multicolor'
  const board: (PreviewLayer | null)[] = [
    { name: 'fr4', fill: fr4, covers: 'board' },
    layers.includes('copper')
      ? { name: 'copper', fill: copper, covers: 'marks' }
      : fillCopper
        ? { name: 'copper-fill', fill: copper, covers: 'board' }
        : null,
    {
      name: 'mask',
      fill: mask,
      opacity: isMulticolor ? 1 : 0.75,
      covers: layers.includes('mask') ? 'all but marks' : 'board',
    },
  ]
  return [
    ...(printOnly ? board.map(() => null) : board),
    isMulticolor && printedBackground ? { name: 'printed-background', fill: printedBackground, covers: 'board' } : null,
    layers.includes('silk') ? { name: 'silk', fill: inkColor, covers: 'marks' } : null,
  ]
}

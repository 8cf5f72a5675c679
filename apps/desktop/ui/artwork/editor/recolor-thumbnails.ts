/*
 * Converts the image once for each recolor mode, at a fixed small board size, and returns the
 * drawings as data URLs keyed by mode.
 */
import type { ArtGrayImage } from '../geometry/artwork.ts'
import { convertImage } from '../geometry/convert.ts'
import { type ArtworkRecolor, RECOLOR_MODES } from '../geometry/options.ts'
import { previewSvg } from '../geometry/preview-svg.ts'

/** Small boards that show the image with each effect. Without its colours there is nothing to show. */
export function recolorThumbnails(image: ArtGrayImage | null, recolor: ArtworkRecolor) {
  if (!image?.rgba) return null
  const draw = (mode: ArtworkRecolor['mode']): string => {
    // Amount and colours are the user's own for each drawing; only the mode is replaced.
    const { options, clipped } = convertImage(image, {
      style: 'realistic',
      color: 'white',
      outline: 'rectangle',
      widthMm: 30,
      heightMm: 20,
      marginMm: 1,
      pitchMm: 1,
      colorMode: 'multicolor',
      recolor: { ...recolor, mode },
    })
    // Encoding is needed because a bare `#` in the SVG would end the data of the URL.
    return `data:image/svg+xml,${encodeURIComponent(previewSvg(options, clipped, false, true))}`
  }
  // `fromEntries` forgets which keys it was given. The cast holds as long as `RECOLOR_MODES` lists
  // each mode.
  return Object.fromEntries(RECOLOR_MODES.map((mode) => [mode, draw(mode)])) as Record<ArtworkRecolor['mode'], string>
}

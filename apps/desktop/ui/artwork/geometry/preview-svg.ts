/*
 * Draws a converted board as SVG text in millimetres. `previewSvg` stacks the materials from the
 * base upward and cuts them to the outline, while `artworkOverlaySvg` gives the bare marks in one
 * color. Both draw marks through `primSvg`. The outline comes twice, as a filled shape for
 * clipping and as a path for the visible edge.
 */
import { fnv1a } from '@orvenix/common/fnv'
import type { ArtConversion, ArtPrimitive } from './artwork.ts'
import { BOARD_FINISH, type ResolvedArtOptions } from './options.ts'
import { cornerRadius, outlinePrimitives } from './outline.ts'

/** Around the board, in the form that shows it on a dark ground. */
const SURROUND_MM = 4

/** The board as it would be made. `printOnly` leaves nothing but its colours, `boardOnly` takes away the ground around it. */
export function previewSvg(
  options: ResolvedArtOptions,
  art: readonly ArtPrimitive[],
  printOnly = false,
  boardOnly = false,
): string {
  const { widthMm, heightMm, layers, colorMode, printedBackground, inkColor, fillCopper } = options
  const finish = BOARD_FINISH[options.color]
  const isMulticolor = colorMode === 'multicolor'
  // Either flag drops the surround, and the drawing is then as large as the board. Otherwise a 40
  // x 30 mm board takes 48 x 38 mm, and the view box starts at -4 so that the board itself stays
  // at 0, 0.
  const pad = printOnly || boardOnly ? 0 : SURROUND_MM
  const [width, height] = [widthMm + 2 * pad, heightMm + 2 * pad]
  const id = previewResourceId(options, art)
  const [clipId, maskId] = [`${id}-outline`, `${id}-mask`]
  const isMasked = layers.includes('mask')

  const marks = (fill: string) => art.map((mark) => primSvg(mark, fill)).join('')
  const board = `x="0" y="0" width="${widthMm}" height="${heightMm}"`
  const area = (layer: string, fill: string, more = '') =>
    `<rect data-layer="${layer}" ${board} fill="${fill}"${more}/>`
  // Art in copper excludes the fill, as in the Gerber files.
  const copper = () => {
    if (layers.includes('copper')) return `<g data-layer="copper">${marks(finish.copper)}</g>`
    return fillCopper ? area('copper-fill', finish.copper) : ''
  }
  // At 0.75 the copper shows through the solder mask, while in multicolor the mask is opaque.
  // Where the mask layer has art, the marks are black in the SVG mask and so become openings.
  const solderMask = () =>
    area('mask', finish.mask, ` fill-opacity="${isMulticolor ? 1 : 0.75}"${isMasked ? ` mask="url(#${maskId})"` : ''}`)

  // Later elements cover earlier ones, so the order is that of the real layers: base, copper,
  // solder mask, printed background, silkscreen. In multicolor a circle with its own color keeps
  // it, and other marks take the ink. The edge is drawn outside the clipped group, which would cut
  // off the outer half of its width.
  return `<?xml version="1.0" encoding="UTF-8"?>
<svg xmlns="http://www.w3.org/2000/svg" viewBox="${-pad} ${-pad} ${width} ${height}" width="${width}mm" height="${height}mm" data-layers="${layers.join(' ')}">
  <defs>
    <clipPath id="${clipId}" clipPathUnits="userSpaceOnUse">${outlineFill(options)}</clipPath>
    ${isMasked ? `<mask id="${maskId}" maskUnits="userSpaceOnUse" ${board}><rect ${board} fill="#fff"/>${marks('#000')}</mask>` : ''}
  </defs>
  ${pad ? `<rect x="${-pad}" y="${-pad}" width="${width}" height="${height}" fill="#111"/>` : ''}
  <g clip-path="url(#${clipId})">
    ${printOnly ? '' : area('fr4', finish.fr4)}
    ${printOnly ? '' : copper()}
    ${printOnly ? '' : solderMask()}
    ${isMulticolor && printedBackground ? area('printed-background', printedBackground) : ''}
    ${layers.includes('silk') ? `<g data-layer="silk">${isMulticolor ? art.map((mark) => primSvg(mark, (mark.kind === 'circle' && mark.color) || inkColor)).join('') : marks(inkColor)}</g>` : ''}
  </g>
  ${printOnly ? '' : `<path d="${outlinePath(options)}" fill="none" stroke="#0a0a0a" stroke-width="0.25"/>`}
</svg>
`
}

/** The marks alone, to be laid over a drawing of the board. */
export function artworkOverlaySvg({ options: { widthMm, heightMm }, clipped }: ArtConversion): string {
  const marks = clipped.map((mark) => primSvg(mark, '#f4bd4f')).join('')
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${widthMm} ${heightMm}" width="${widthMm}" height="${heightMm}" data-unapplied-artwork="true">${marks}</svg>`
}

function primSvg(mark: ArtPrimitive, fill: string): string {
  if (mark.kind === 'circle') return `<circle cx="${mark.x}" cy="${mark.y}" r="${mark.d / 2}" fill="${fill}"/>`
  if (mark.kind === 'rect') {
    return `<rect x="${mark.x}" y="${mark.y}" width="${mark.w}" height="${mark.h}" fill="${fill}"/>`
  }
  // Round caps reach half the width beyond both ends, as a round aperture does in the Gerber file.
  const { x1, y1, x2, y2, w } = mark
  return `<line x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}" stroke="${fill}" stroke-width="${w}" stroke-linecap="round"/>`
}

function outlineFill(options: ResolvedArtOptions): string {
  const { outline, widthMm, heightMm } = options
  if (outline === 'circle') {
    // The circle fits the shorter side: 30 x 20 mm give a radius of 10 around 15, 10.
    return `<circle cx="${widthMm / 2}" cy="${heightMm / 2}" r="${Math.min(widthMm, heightMm) / 2}"/>`
  }
  const radius = cornerRadius(options)
  const corners = outline === 'rounded' ? ` rx="${radius}" ry="${radius}"` : ''
  return `<rect x="0" y="0" width="${widthMm}" height="${heightMm}"${corners}/>`
}

function outlinePath(options: ResolvedArtOptions): string {
  const chain = outlinePrimitives(options)
  // The cast only tells the compiler that there is a first line; an empty chain would throw here.
  const [{ x1, y1 }] = chain as [(typeof chain)[0]]
  // After the first start only end points are added, so each line must start where the one before
  // it ended.
  return `M ${x1} ${y1}${chain.map(({ x2, y2 }) => ` L ${x2} ${y2}`).join('')} Z`
}

/** Drawings on one page share their ids, so each scene has its own: else a board would be cut out by the mask of another. */
function previewResourceId(options: ResolvedArtOptions, art: readonly ArtPrimitive[]): string {
  // The ids depend on options and marks alone: the same scene gets the same ids, but its clip and
  // mask are then equal too.
  const scene = JSON.stringify([options, art])
  // Two different hashes are joined, so a clash needs both to agree.
  return `qk-board-art-${fnv1a(scene).toString(16)}-${djb2(scene).toString(16)}`
}

function djb2(text: string): number {
  let hash = 5381
  // `Math.imul` keeps the product in 32 bits. For the text `a` the result is (5381 * 33) ^ 97 =
  // 177604.
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash, 33) ^ text.charCodeAt(index)
  // Made unsigned, so that the hex text in the id has no minus sign.
  return hash >>> 0
}

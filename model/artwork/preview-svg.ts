/*
 * Draws a board with its artwork as one SVG document in millimetres. The layers from
 * `previewLayers` are painted in their order, later ones on top: marks as shapes, the others as
 * board-sized rectangles, masked where the marks must stay open. A clip path trims them to the
 * outline, while the ground below and the edge above lie outside the clipped group.
 */
import { fnv1a } from '@orvenix/common/fnv'
import { colorOf, type ArtPrimitive } from '@orvenix/model/artwork/artwork'
import type { ResolvedArtOptions } from '@orvenix/model/artwork/options'
import { cornerRadius, outlinePrimitives } from '@orvenix/model/artwork/outline'
import { EDGE_COLOR, EDGE_MM, GROUND_COLOR, previewLayers, SURROUND_MM } from './preview-layers.ts'

/** The board as it would be made. `printOnly` leaves nothing but its colours, `boardOnly` takes away the ground around it. */
export function previewSvg(
  options: ResolvedArtOptions,
  art: readonly ArtPrimitive[],
  printOnly = false,
  boardOnly = false,
): string {
  const { widthMm, heightMm, layers } = options
  // The board keeps its corner at 0, 0 whatever the padding, as the view box starts at -pad
  // instead. With 4 mm around it, an 80 by 50 board gives a drawing of 88 by 58.
  const pad = printOnly || boardOnly ? 0 : SURROUND_MM
  const [width, height] = [widthMm + 2 * pad, heightMm + 2 * pad]
  const id = previewResourceId(options, art)
  const [clipId, maskId] = [`${id}-outline`, `${id}-mask`]
  const board = `x="0" y="0" width="${widthMm}" height="${heightMm}"`

  const drawn = previewLayers(options, printOnly).map((layer) => {
    if (!layer) return ''
    const { name, fill, opacity, covers } = layer
    if (covers === 'marks') return `<g data-layer="${name}">${marksSvg(art, fill)}</g>`
    const opaque = opacity === undefined ? '' : ` fill-opacity="${opacity}"`
    const masked = covers === 'board' ? '' : ` mask="url(#${maskId})"`
    return `<rect data-layer="${name}" ${board} fill="${fill}"${opaque}${masked}/>`
  })
  // White keeps a layer and black hides it, so black marks become openings. `previewLayers` asks
  // for 'all but marks' under this same condition, so a rectangle doesn't refer to a mask that
  // isn't defined.
  const mask = layers.includes('mask')
    ? `<mask id="${maskId}" maskUnits="userSpaceOnUse" ${board}><rect ${board} fill="#fff"/>${marksSvg(art, '#000')}</mask>`
    : ''
  const ground = `<rect x="${-pad}" y="${-pad}" width="${width}" height="${height}" fill="${GROUND_COLOR}"/>`
  // The stroke lies half inside and half outside the outline; within the clipped group its outer
  // 0.125 mm would be lost.
  const edge = `<path d="${outlinePath(options)}" fill="none" stroke="${EDGE_COLOR}" stroke-width="${EDGE_MM}"/>`

  return `<?xml version="1.0" encoding="UTF-8"?>
<svg xmlns="http://www.w3.org/2000/svg" viewBox="${-pad} ${-pad} ${width} ${height}" width="${width}mm" height="${height}mm" data-layers="${layers.join(' ')}">
  <defs>
    <clipPath id="${clipId}" clipPathUnits="userSpaceOnUse">${outlineFill(options)}</clipPath>
    ${mask}
  </defs>
  ${pad ? ground : ''}
  <g clip-path="url(#${clipId})">
    ${drawn.join('\n    ')}
  </g>
  ${printOnly ? '' : edge}
</svg>
`
}

/** Marks that have a colour of their own keep it. */
export function marksSvg(art: readonly ArtPrimitive[], fill: string): string {
  let text = '' // grows faster than a list of texts is joined
  for (const mark of art) text += primSvg(mark, colorOf(mark) ?? fill)
  return text
}

function primSvg(mark: ArtPrimitive, fill: string): string {
  if (mark.kind === 'circle') return `<circle cx="${mark.x}" cy="${mark.y}" r="${mark.d / 2}" fill="${fill}"/>`
  if (mark.kind === 'rect') {
    return `<rect x="${mark.x}" y="${mark.y}" width="${mark.w}" height="${mark.h}" fill="${fill}"/>`
  }
  const { x1, y1, x2, y2, w } = mark
  return `<line x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}" stroke="${fill}" stroke-width="${w}" stroke-linecap="round"/>`
}

function outlineFill(options: ResolvedArtOptions): string {
  const { outline, widthMm, heightMm } = options
  if (outline === 'circle') {
    return `<circle cx="${widthMm / 2}" cy="${heightMm / 2}" r="${Math.min(widthMm, heightMm) / 2}"/>`
  }
  const radius = cornerRadius(options)
  const corners = outline === 'rounded' ? ` rx="${radius}" ry="${radius}"` : ''
  return `<rect x="0" y="0" width="${widthMm}" height="${heightMm}"${corners}/>`
}

/** As the data of an SVG path. */
export function outlinePath(options: ResolvedArtOptions): string {
  const chain = outlinePrimitives(options)
  // The path takes its start from the first line and then just the ends, so each line has to begin
  // where the one before it ended. An empty chain would throw here.
  const [{ x1, y1 }] = chain as [(typeof chain)[0]]
  return `M ${x1} ${y1}${chain.map(({ x2, y2 }) => ` L ${x2} ${y2}`).join('')} Z`
}

/** Drawings on one page share their ids, so each scene has its own: else a board would be cut out by the mask of another. */
function previewResourceId(options: ResolvedArtOptions, art: readonly ArtPrimitive[]): string {
  // Options and marks both enter the text, so a change of either leads to other ids. Two different
  // hashes side by side make a clash less likely.
  const scene = JSON.stringify([options, art])
  return `qk-board-art-${fnv1a(scene).toString(16)}-${djb2(scene).toString(16)}`
}

function djb2(text: string): number {
  // The steps stay within 32 signed bits, and `>>> 0` makes the result unsigned, so the hex id
  // gets no minus sign of its own. For 'a': 5381 * 33 = 177573, and ^ 97 gives 177604.
  let hash = 5381
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash, 33) ^ text.charCodeAt(index)
  return hash >>> 0
}

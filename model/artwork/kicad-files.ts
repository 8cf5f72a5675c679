/*
 * Turns resolved options and finished marks into the text of a KiCad board, and writes the
 * settings of the project beside it. Each mark becomes the open beginning of an item through
 * graphic and shape; writeKicadPcb then adds layer and id and closes it. That split lets the same
 * art text serve several layers.
 */
import type { ArtPrimitive } from './artwork.ts'
import type { ArtLayer, ResolvedArtOptions } from './options.ts'
import { filledBoardRect, outlinePrimitives } from './outline.ts'

const KICAD_LAYERS: Record<ArtLayer, string> = { silk: 'F.SilkS', mask: 'F.Mask', copper: 'F.Cu' }

const LAYER_TABLE = [
  '0 "F.Cu" signal',
  '31 "B.Cu" signal',
  '36 "B.SilkS" user "B.Silkscreen"',
  '37 "F.SilkS" user "F.Silkscreen"',
  '38 "B.Mask" user',
  '39 "F.Mask" user',
  '44 "Edge.Cuts" user',
  '46 "B.CrtYd" user "B.Courtyard"',
  '47 "F.CrtYd" user "F.Courtyard"',
  '48 "B.Fab" user',
  '49 "F.Fab" user',
]

/** The board as KiCad opens it: nothing but drawn shapes. */
export function writeKicadPcb(options: ResolvedArtOptions, art: readonly ArtPrimitive[]): string {
  const { layers, fillCopper } = options
  // With copper among the art's layers a fill would swallow the art, so both copper sides go
  // without it.
  const fill = fillCopper && !layers.includes('copper') ? [filledBoardRect(options)] : []
  const drawnArt = art.map(graphic) // once for all layers
  // The order here decides the ids, as items are numbered in the order in which they are written.
  const drawn: [layer: string, graphics: string[]][] = [
    ['Edge.Cuts', outlinePrimitives(options).map(graphic)],
    ['F.Cu', fill.map(graphic)],
    ['B.Cu', fill.map(graphic)],
    ...layers.map((layer): [string, string[]] => [KICAD_LAYERS[layer], drawnArt]),
  ]
  // Counts on across layers, so a mark drawn on two layers gets two ids, while equal input gives
  // equal text. The number is written in hexadecimal: item 26 ends in 00000000001a.
  let number = 0
  const items = drawn.flatMap(([layer, graphics]) =>
    graphics.map((text) => {
      const id = (++number).toString(16).padStart(12, '0')
      return `${text}\t\t(layer "${layer}")\n\t\t(uuid "00000000-0000-4000-8000-${id}")\n\t)\n`
    }),
  )
  return `(kicad_pcb
\t(version 20241229)
\t(generator "tallvine")
\t(generator_version "0.1")
\t(general
\t\t(thickness 1.6)
\t\t(legacy_teardrops no)
\t)
\t(paper "A4")
\t(title_block
\t\t(title "board-art")
\t\t(comment 1 "Tallvine silkscreen art")
\t)
\t(layers
${LAYER_TABLE.map((row) => `\t\t(${row})\n`).join('')}\t)
\t(setup
\t\t(pad_to_mask_clearance 0)
\t\t(allow_soldermask_bridges_in_footprints no)
\t)
\t(net 0 "")
${items.join('')})
`
}

/** The beginning of an item, up to where its layer stands. */
function graphic(mark: ArtPrimitive): string {
  // Only a line has a stroke width. Dots and rectangles are filled and get a stroke of 0, which
  // would otherwise widen them by half its width all round.
  const isLine = mark.kind === 'line'
  return `\t(gr_${mark.kind}
${shape(mark)}
\t\t(stroke
\t\t\t(width ${isLine ? n(mark.w) : 0})
\t\t\t(type default)
\t\t)
${isLine ? '' : '\t\t(fill yes)\n'}`
}

function shape(mark: ArtPrimitive): string {
  const point = (name: string, x: number, y: number) => `\t\t(${name} ${n(x)} ${n(y)})`
  if (mark.kind === 'line') return `${point('start', mark.x1, mark.y1)}\n${point('end', mark.x2, mark.y2)}`
  const { x, y } = mark
  // KiCad describes a circle by its centre and a point on its rim, so a dot at x 12 with d 0.5
  // ends at x 12.25.
  if (mark.kind === 'circle') return `${point('center', x, y)}\n${point('end', x + mark.d / 2, y)}`
  return `${point('start', x, y)}\n${point('end', x + mark.w, y + mark.h)}`
}

/** Millimetres, to four decimals. */
const n = (mm: number) => `${Math.round(mm * 10_000) / 10_000}`

/** The project file beside a board of this name. */
export function writeKicadPro(name = 'board'): string {
  const project = {
    board: {
      '3dviewports': [],
      design_settings: {
        defaults: { board_outline_line_width: 0.15, silk_line_width: 0.15 },
        // The copper reaches the edge on purpose.
        rule_severities: { copper_edge_clearance: 'ignore' },
      },
    },
    meta: { filename: `${name}.kicad_pro`, version: 3 },
    paper: 'A4',
    text_variables: {},
  }
  return JSON.stringify(project, null, 2)
}

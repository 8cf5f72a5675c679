/*
 * Writes the Gerber files of a two-sided board. `buildGerberSet` decides which marks belong on
 * which layer, and `writeGerberLayer` turns each list into text. Marks come in millimetres with y
 * pointing down; positions are written in millionths of a millimetre with y pointing up.
 */
import type { ArtPrimitive } from '@orvenix/model/artwork/artwork'
import type { ResolvedArtOptions } from '@orvenix/model/artwork/options'
import { filledBoardRect, outlinePrimitives } from '@orvenix/model/artwork/outline'

/** A text file of the package. */
export interface GerberFile {
  name: string
  body: string
}

interface GerberLayer {
  functionComment: string
  fileFunction: string
  primitives: readonly ArtPrimitive[]
  /** Gerber counts up from the lower edge, the art down from the upper one. */
  heightMm: number
}

/** One layer, as board houses read it. */
export function writeGerberLayer({ functionComment, fileFunction, primitives, heightMm }: GerberLayer): string {
  const apertures = new Map<string, number>()
  // Gathered apart, since the apertures in use are known only after the loop but must be defined
  // ahead of the commands in the file.
  const commands: string[] = []
  let current: number | undefined
  const choose = (definition: string) => {
    // Numbers start at 10, the lowest that Gerber leaves for apertures. A known definition keeps
    // its number, so `size + 10` is free whenever a new one comes.
    const number = apertures.get(definition) ?? apertures.size + 10
    apertures.set(definition, number)
    // The selected aperture stays in force, so it is named only when it changes.
    if (number !== current) commands.push(`D${number}*`)
    current = number
  }
  const at = (x: number, y: number) => `X${coordinate(x)}Y${coordinate(heightMm - y)}`

  for (const mark of primitives) {
    if (mark.kind === 'line') {
      choose(`C,${size(mark.w)}`)
      // `D02` moves without drawing, `D01` draws to the second point.
      commands.push(`${at(mark.x1, mark.y1)}D02*`, `${at(mark.x2, mark.y2)}D01*`)
    } else if (mark.kind === 'circle') {
      choose(`C,${size(mark.d)}`)
      commands.push(`${at(mark.x, mark.y)}D03*`)
    } else {
      choose(`R,${size(mark.w)}X${size(mark.h)}`)
      // A rectangle is stored by its corner but flashed by its centre.
      commands.push(`${at(mark.x + mark.w / 2, mark.y + mark.h / 2)}D03*`)
    }
  }
  const lines = [
    `G04 ${functionComment}*`,
    '%TF.GenerationSoftware,Tallvine,board-art,0.1*%',
    `%TF.FileFunction,${fileFunction}*%`,
    // Of a solder mask the file shows where it stays open.
    `%TF.FilePolarity,${fileFunction.startsWith('Soldermask') ? 'Negative' : 'Positive'}*%`,
    '%FSLAX46Y46*%',
    '%MOMM*%',
    '%LPD*%',
    'G01*',
    ...[...apertures].map(([definition, number]) => `%ADD${number}${definition}*%`),
    ...commands,
    'M02*',
  ]
  return `${lines.join('\n')}\n`
}

/**
 * Also the key by which marks share an aperture: 4 gives `4`, 0.2 gives `0.200000`.
 */
const size = (mm: number) => (Number.isInteger(mm) ? `${mm}` : mm.toFixed(6))
/**
 * Fits the `46` format of the header, six decimals with no point: 40 mm become 40000000.
 */
const coordinate = (mm: number) => `${Math.round(mm * 1_000_000)}`

/** All layers of a board that bears this art. */
export function buildGerberSet(options: ResolvedArtOptions, art: readonly ArtPrimitive[]): GerberFile[] {
  const { layers, fillCopper, heightMm } = options
  const on = (layer: (typeof layers)[number]) => (layers.includes(layer) ? art : [])
  // Art in copper replaces the fill on the front and leaves the back without copper, as `fill`
  // serves both sides.
  const fill = fillCopper && !layers.includes('copper') ? [filledBoardRect(options)] : []
  const file = (name: string, functionComment: string, fileFunction: string, primitives: readonly ArtPrimitive[]) => ({
    name: `board-${name}.gbr`,
    body: writeGerberLayer({ functionComment, fileFunction, primitives, heightMm }),
  })
  return [
    file('Edge_Cuts', 'Edge.Cuts', 'Profile,NP', outlinePrimitives(options)),
    file('F_Cu', 'F.Cu', 'Copper,L1,Top', [...on('copper'), ...fill]),
    file('B_Cu', 'B.Cu', 'Copper,L2,Bot', fill),
    file('F_Mask', 'F.Mask', 'Soldermask,Top', on('mask')),
    file('B_Mask', 'B.Mask', 'Soldermask,Bot', []),
    file('F_Silkscreen', 'F.SilkS', 'Legend,Top', on('silk')),
    file('B_Silkscreen', 'B.SilkS', 'Legend,Bot', []),
  ]
}

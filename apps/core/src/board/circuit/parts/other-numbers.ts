import { geometry } from '@orvenix/common/kicad/footprint'
import { children, type KicadList, val } from '@orvenix/common/kicad/tree'
import type { FootprintLibrary } from './footprint-library.ts'

/** General transistors have their pins in the order of the smallest packages, in whichever library they lie. */
const SMALL: [symbol: RegExp, pins: string][] = [
  [/:Q_\w+_BEC$/, '1 B, 2 E, 3 C'],
  [/:Q_\w+_GSD$/, '1 G, 2 S, 3 D'],
]
const SMALL_PACKAGE =
  /(?:SuperSOT|SOT-?(?:23W?|323|416|523|723|883)|SC-?(?:59|70|75)|TO-?236|DFN\d{4})(?:-3)?(?![-\d])/i

const DIODE = /^Device:(?:D|D_Schottky|D_Zener|LED)(?:_Small)?(?:_Filled)?$/
const TRANSISTOR_PACKAGE = /(?:SOT|SC|TO)-?\d/i

/** Drains and collectors lie at the largest pad: where that is the third, the order may be the same. */
function endsInTab(footprint: KicadList | undefined): boolean {
  const largest = (footprint ? geometry(footprint).pads : [])
    .filter(({ number }) => number !== '')
    .toSorted((a, b) => b.w * b.h - a.w * a.h)
  const other = largest.find(({ number }) => number !== '3')
  return largest[0]?.number === '3' && other !== undefined && largest[0].w * largest[0].h > 2 * other.w * other.h
}

/**
 * Why the pins of a general symbol are no pins of this footprint, though their numbers are: no check finds that, and the board
 * is for the bin.
 */
export async function otherNumbers(
  { ref, symbol = '', footprint }: { ref: string; symbol?: string | undefined; footprint: string },
  footprints: FootprintLibrary,
): Promise<string[]> {
  const name = footprint.replace(/^.*:/, '')
  const [, pins] = SMALL.find(([own]) => own.test(symbol)) ?? []
  if (pins && !SMALL_PACKAGE.test(name) && !endsInTab(await footprints.find(footprint))) {
    return [
      `${ref}: the pins of ${symbol} are those of a SOT-23 (${pins}). In ${name} they are others: take the symbol of the part itself, which circuit_search_parts finds, or none and the pins of its data sheet, such as {"1 G": "GATE"}.`,
    ]
  }
  const isDiode = DIODE.test(symbol) && TRANSISTOR_PACKAGE.test(name)
  if (!isDiode && symbol !== 'Device:Crystal') return []
  const pads = new Set(children((await footprints.find(footprint)) ?? [], 'pad').map((pad) => val(pad[1])))
  if (isDiode) {
    return pads.has('3')
      ? [
          `${ref}: the pins of ${symbol} are 1 K, 2 A. In ${name} most diodes have others: take the symbol of the part itself, which circuit_search_parts finds, or none and the pins of its data sheet, such as {"1 A": "IN", "3 K": "OUT"}.`,
        ]
      : []
  }
  return pads.has('4')
    ? [
        `${ref}: ${name} has its crystal between 1 and 3, and ground at 2 and 4. Take the symbol Device:Crystal_GND24, or none and {"1": …, "2": "GND", "3": …, "4": "GND"}.`,
      ]
    : []
}

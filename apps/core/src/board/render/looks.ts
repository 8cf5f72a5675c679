import { child, children } from '@orvenix/common/kicad/tree'
import type { BoardScene } from '../pcb/scene.ts'
import { plainText, textOf } from '../read.ts'

/** The colours of a made board, as a screen shows them. */
export interface BoardLooks {
  /** The solder mask over the bare board and over copper. */
  mask: [board: string, copper: string]
  /** What covers bare copper. */
  finish: string
  print: string
}

export const GOLD = '#ecc463'
export const TIN = '#d0d3d5'
const [PALE, DARK] = ['#f1f3ec', '#1c1c1c']
/** What shows through a thin mask. */
const [LAMINATE, COPPER] = ['#1f1c12', '#8a5a34']

export const GREEN_MASK: BoardLooks['mask'] = ['#0f4426', '#1c6a39']

/** Masks by the names that KiCad offers. */
const MASKS: Record<string, BoardLooks['mask']> = {
  green: GREEN_MASK,
  black: ['#131416', '#25272b'],
  blue: ['#0d2c5e', '#17458a'],
  red: ['#6a1216', '#94201f'],
  purple: ['#33174f', '#4c2573'],
  yellow: ['#a8841a', '#c9a32e'],
  white: ['#dcdcd6', '#ecece8'],
}

/** As the board's list of layers says. A colour of somebody's own is "#rrggbbaa" there. */
export function boardLooks(scene: BoardScene): BoardLooks {
  const stack = child(child(scene.root, 'setup') ?? [], 'stackup') ?? []
  const colourOf = (name: string) =>
    textOf(
      children(stack, 'layer').find((entry) => plainText(entry[1]) === name),
      'color',
    ).toLowerCase()
  const mask = MASKS[colourOf('F.Mask')] ?? ownMask(colourOf('F.Mask')) ?? GREEN_MASK
  const isPlain = /tin|silver|hal|hasl/i.test(textOf(stack, 'copper_finish'))
  const isPale = brightness(mask[1]) > 0.6
  const print = printColour(colourOf('F.SilkS'))
  const isSeen = print !== undefined && Math.abs(brightness(print) - brightness(mask[1])) > 0.15
  return { mask, finish: isPlain ? TIN : GOLD, print: isSeen ? print : isPale ? DARK : PALE }
}

function ownMask(colour: string): BoardLooks['mask'] | undefined {
  const own = partsOf(colour)
  if (!own) return undefined
  const [red, green, blue, cover] = own
  const over = (below: string, light: number) =>
    hex([red, green, blue].map((part, at) => part * light * cover + partsOf(below)![at]! * (1 - cover)))
  return [over(LAMINATE, 0.6), over(COPPER, 0.85)]
}

function printColour(name: string): string | undefined {
  if (name === 'white') return PALE
  if (name === 'black') return DARK
  return partsOf(name) && name.slice(0, 7)
}

/** Red, green, blue and how much it covers, from 0 to 1. */
function partsOf(colour: string): [number, number, number, number] | undefined {
  if (!/^#[\da-f]{6}([\da-f]{2})?$/.test(colour)) return undefined
  const part = (at: number) => parseInt(colour.slice(at, at + 2) || 'ff', 16) / 255
  return [part(1), part(3), part(5), part(7)]
}

const hex = (parts: number[]) =>
  `#${parts
    .map((part) =>
      Math.round(Math.min(1, part) * 255)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`

function brightness(colour: string): number {
  const [red, green, blue] = partsOf(colour) ?? [0, 0, 0]
  return 0.3 * red + 0.59 * green + 0.11 * blue
}

/** The colour in more or less light. */
export const lit = (colour: string, light: number): string =>
  hex((partsOf(colour) ?? [0, 0, 0]).slice(0, 3).map((part) => part * light))

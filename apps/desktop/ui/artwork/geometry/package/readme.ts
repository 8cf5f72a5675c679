/*
 * Writes the README of the package from the resolved options and the number of marks. Lines that
 * apply only to some boards are spread in as lists that may be empty, so they leave no gaps.
 * Multicolor swaps the advice: what to order turns into a warning that the Gerber files are blank.
 */
import { COLOR_SILKSCREEN_HELP_URL } from '@orvenix/common/addresses'
import type { ResolvedArtOptions } from '@orvenix/model/artwork/options'

/** What goes with the package, for its user and for the board house. */
export function readme(options: ResolvedArtOptions, marks: number): string {
  // `placement` may be absent; its two lines are then left out.
  const { placement, layers, outline, color, widthMm, heightMm } = options
  const isMulticolor = options.colorMode === 'multicolor'
  // Each entry is one line of the file. The package test compares the run from `Board:` to
  // `Primitives:` word for word, so a change of wording or order there shows up in it.
  const lines = [
    'Tallvine board art',
    '',
    'The conversion from image to silkscreen is deterministic and uses no AI credits.',
    `Style: ${options.style}`,
    `Color mode: ${options.colorMode}`,
    ...(isMulticolor ? [colorEffect(options)] : []),
    `Monotone ink (preview/order choice): ${options.inkColor}`,
    ...(isMulticolor ? colorPrinting(options) : [MONOTONE_COLORS]),
    `Board: ${widthMm} x ${heightMm} mm, ${color} soldermask, ${outline} outline`,
    `Layers: ${layers.join(', ')}`,
    `Image crop: ${options.crop}`,
    ...(placement
      ? [
          `Artwork centre: ${placement.centerXmm} x ${placement.centerYmm} mm`,
          `Artwork size: ${placement.widthMm} x ${placement.heightMm} mm; rotation: ${placement.rotationDeg} degrees clockwise`,
        ]
      : []),
    `Minimum feature: ${options.minFeatureMm} mm (typical fab silkscreen floor is 0.15 mm)`,
    `Pitch: ${options.pitchMm.toFixed(3)} mm`,
    `Primitives: ${marks}`,
    ...copperAtTheEdge(options),
    ...(layers.includes('silk') && layers.includes('mask') ? [SILKSCREEN_IN_OPENINGS] : []),
    '',
    isMulticolor
      ? 'Do not order the Gerber files in gerbers/ and expect colored artwork: they describe a blank board.'
      : 'Upload gerbers/ to a board house, or open board.kicad_pcb in Tallvine / KiCad.',
  ]
  return `${lines.join('\n')}\n`
}

/**
 * Takes the place of `colorPrinting` when the art has a single ink.
 */
const MONOTONE_COLORS =
  'Conventional Gerber files do not say which color the solder mask and the ink have: choose both when you order. The colors of the preview are approximate.'

// In KiCad's words, so that whoever meets its complaints finds them here.
const SILKSCREEN_IN_OPENINGS =
  'The silkscreen lies in the openings of the solder mask, where board houses usually leave it out. KiCad reports this as "Silkscreen clipped by solder mask" (silk over copper).'

/**
 * Empty unless copper may come to the board edge. `layers` is looked at first, because copper art
 * rules out the fill in `buildGerberSet`, whatever `fillCopper` says.
 */
function copperAtTheEdge({ layers, fillCopper, outline }: ResolvedArtOptions): string[] {
  const isArt = layers.includes('copper')
  // Copper art needs no note on a rectangle but gets one on other outlines. Without copper art the
  // outline doesn't matter: the fill covers the whole board, so `fillCopper` alone decides.
  if (isArt ? outline === 'rectangle' : !fillCopper) return [] // on rectangles the art keeps its margin
  // The wording follows the case: the fill is on both sides, while art is on the front and may
  // stop short of the edge.
  return [
    `${isArt ? 'The copper can reach' : 'The copper on both sides reaches'} the edge of the board. KiCad reports this as "Board edge clearance violation" (copper edge clearance), and a board house may cut the copper back a little.`,
  ]
}

function colorEffect({ recolor }: ResolvedArtOptions): string {
  const { mode, amount, shadow, highlight } = recolor
  // `amount` is a fraction, so 0.35 is shown as 35%.
  return `Color effect: ${mode}; strength: ${Math.round(amount * 100)}%; dark: ${shadow}; light: ${highlight}`
}

/** Colors can't be ordered with Gerber files, only through the editor of a board house that prints them. */
function colorPrinting({ printedBackground }: ResolvedArtOptions): string[] {
  // A background that isn't set changes two places: the first line names the white board color
  // instead, and a line on leaving the base color at its default is added.
  return [
    `Printed background: ${printedBackground ?? 'not set — use board color (white)'}; physical solder mask: white`,
    ...(printedBackground
      ? []
      : [
          'Without a printed background the SVG reference has no background rectangle: leave the board or base color in EasyEDA Pro, for the JLCPCB process, at its default, white.',
        ]),
    'COLOR REFERENCE ONLY: the Gerber and KiCad files hold the blank board, not the colored artwork.',
    'color-artwork-reference.svg holds the dots in the colors of the image and the printed background, at board size.',
    'This ZIP is not a multicolor production package for JLCPCB. Import the SVG into EasyEDA Pro to generate the production files of the color silkscreen, and check alignment, pads, minimum features and process settings there.',
    'JLCPCB states these requirements: white solder mask, 2/4 layers, 1 oz outer copper and ENIG, 1u gold.',
    `How to design a multicolor silkscreen in EasyEDA Pro: ${COLOR_SILKSCREEN_HELP_URL}`,
  ]
}

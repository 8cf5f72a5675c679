import type { ArtGrayImage } from '@orvenix/model/artwork/artwork'
import { convertImage } from '@orvenix/model/artwork/convert'
import { previewSvg } from '@orvenix/model/artwork/preview-svg'
import { writeKicadPcb, writeKicadPro } from '@orvenix/model/artwork/kicad-files'
import type { BoardColor, RawArtOptions } from '@orvenix/model/artwork/options'

/** A board of nothing but a picture, how it will look, and whether anything of the picture shows. */
export function artworkBoard(image: ArtGrayImage, wishes: RawArtOptions) {
  const { options, clipped } = convertImage(image, wishes)
  const pcb = writeKicadPcb(options, clipped).replace('(setup\n', `(setup\n${stackup(options.color)}`)
  return { pcb, settings: writeKicadPro(), preview: previewSvg(options, clipped), isEmpty: clipped.length === 0 }
}

/** KiCad keeps the color of the solder mask with the layers of a board. */
function stackup(color: BoardColor): string {
  const mask = `(color "${color[0]?.toUpperCase()}${color.slice(1)}") (thickness 0.01)`
  const layers = [
    ['F.SilkS', 'Top Silk Screen', ''],
    ['F.Mask', 'Top Solder Mask', mask],
    ['F.Cu', 'copper', '(thickness 0.035)'],
    ['dielectric 1', 'core', '(thickness 1.51) (material "FR4") (epsilon_r 4.5) (loss_tangent 0.02)'],
    ['B.Cu', 'copper', '(thickness 0.035)'],
    ['B.Mask', 'Bottom Solder Mask', mask],
    ['B.SilkS', 'Bottom Silk Screen', ''],
  ]
  const lists = layers.map(([name, type, more]) => `\t\t\t(layer "${name}" (type "${type}") ${more})\n`)
  return `\t\t(stackup\n${lists.join('')}\t\t\t(copper_finish "None")\n\t\t\t(dielectric_constraints no)\n\t\t)\n`
}

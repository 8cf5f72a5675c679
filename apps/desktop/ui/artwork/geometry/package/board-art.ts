/*
 * Turns an image and raw options into a complete board package. The conversion settles the options
 * and clips the marks, and the Gerber files, the PCB, the preview and the README are made from
 * that one result. The texts are then encoded and zipped, and the same entries are returned beside
 * the archive.
 */
import { buildZip, type ZipEntry } from '@orvenix/common/zip'
import type { ArtConversion, ArtGrayImage } from '@orvenix/model/artwork/artwork'
import { convertImage } from '@orvenix/model/artwork/convert'
import type { RawArtOptions, ResolvedArtOptions } from '@orvenix/model/artwork/options'
import { previewSvg } from '@orvenix/model/artwork/preview-svg'
import { buildGerberSet, type GerberFile } from './gerber.ts'
import { writeKicadPcb, writeKicadPro } from '@orvenix/model/artwork/kicad-files'
import { readme } from './readme.ts'

export interface BoardArt {
  art: ArtConversion
  options: ResolvedArtOptions
  gerbers: GerberFile[]
  kicadPcb: string
  kicadPro: string
  previewSvg: string
  zip: Uint8Array<ArrayBuffer>
  files: ZipEntry[]
  stats: { primitives: number; gerberFiles: number; zipBytes: number; minFeatureMm: number; pitchMm: number }
}

/** Everything that it takes to have the image made as a board. Fails with a sentence for the user. */
export function buildBoardArt(image: ArtGrayImage, raw: RawArtOptions): BoardArt {
  const art = convertImage(image, raw)
  const { options, clipped } = art
  const isMulticolor = options.colorMode === 'multicolor'
  const made = isMulticolor ? [] : clipped // colors can't be told to a board house in these files
  const gerbers = buildGerberSet(options, made)
  const [kicadPcb, kicadPro] = [writeKicadPcb(options, made), writeKicadPro()]
  // Drawn from `clipped`, not `made`: the preview shows the art even when the board files are left
  // blank.
  const preview = previewSvg(options, clipped)
  // The order here is that of `files`. In multicolor the color drawing comes second, ahead of the
  // Gerber files.
  const texts = [
    ['artwork-settings.json', JSON.stringify(options, null, 2)],
    ...(isMulticolor ? [['color-artwork-reference.svg', previewSvg(options, clipped, true)]] : []),
    ...gerbers.map(({ name, body }) => [`gerbers/${name}`, body]),
    ['board.kicad_pcb', kicadPcb],
    ['board.kicad_pro', kicadPro],
    ['preview.svg', preview],
    ['README.txt', readme(options, clipped.length)],
  ] as [name: string, text: string][]
  const files = texts.map(([name, text]) => ({ name, data: new TextEncoder().encode(text) }))
  const zip = buildZip(files)
  const { minFeatureMm, pitchMm } = options
  // `primitives` counts the clipped marks in multicolor too, where the board files bear none of
  // them.
  const stats = {
    primitives: clipped.length,
    gerberFiles: gerbers.length,
    zipBytes: zip.length,
    minFeatureMm,
    pitchMm,
  }
  return { art, options, gerbers, kicadPcb, kicadPro, previewSvg: preview, zip, files, stats }
}

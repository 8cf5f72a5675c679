/*
 * Makes the board file of a project out of a picture, or takes it from an exported package. A
 * picture is decoded, shrunk and turned to gray here, and a worker draws the board of it; a
 * package already holds the finished board and its settings. Both ways meet in the same shape, and
 * this slow part is over before the project is opened for a change. Within the change, a board
 * with parts or tracks is refused, the files are replaced, and a preview is added if there is one.
 */
import { storedEntry } from '@orvenix/common/zip'
import { type ArtGrayImage, grayOf, LONGEST_SIDE } from '@orvenix/model/artwork/artwork'
import { BoardArtworkSettings, MAX_ARTWORK_IMAGE_BYTES } from '@orvenix/model/board-artwork'
import { AssemblyRelativePath } from '@orvenix/model/paths'
import { KICAD_PROJECT_PATH, PCB_PATH } from '@orvenix/model/project-files'
import { ReplacedBoard, WrittenFiles } from '@orvenix/model/tools'
import * as z from 'zod'
import { FOOTPRINTS, listsOfBoard } from '../../board/pcb/file/written-lists.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import { isBoard, refuseNoBoard } from '../../projects/boards.ts'
import { replaceFiles } from '../../projects/earlier-files.ts'
import type { NextFiles, Project } from '../../projects/project.ts'
import { soundRecord } from '../../projects/record-file.ts'
import { defineTool } from '../tool.ts'

/** Where the screen for artwork saves its export. */
const PACKAGE = 'board-art/artwork.zip'
/** Twelve thousand marks on all layers take a quarter of it. */
const MAX_PACKAGE_BYTES = 64 * 1024 * 1024
/**
 * Has no full stop, since the messages go on with "first." or "again."
 */
const SAVE_IT = 'In the Artwork view, choose "Save export in project"'
/** Larger ones would fill the memory. */
const MOST_PIXELS = 100_000_000
/** Where the overview looks for it, too. */
const PICTURE = 'renders/top.svg'
const IN_COLORS = 'This artwork is in colors, which no board file can hold.'

/** What a board has beside artwork. */
const MADE_BY_HAND = new Set([...FOOTPRINTS, 'segment', 'arc', 'via', 'zone'])

/**
 * The limits of the arguments come from this shared schema; the tool adds only defaults and
 * descriptions.
 */
const { style, color, crop, outline, widthMm, heightMm, invert, threshold, layers, placement, colorMode } =
  BoardArtworkSettings.shape

export const silkArt = defineTool({
  name: 'silk_art',
  toolset: 'pcb',
  title: 'Make a board of a picture',
  description:
    'Makes a picture of the project a board: printed, as openings of the solder mask, or in copper. Call it again to try other settings. Without a picture, takes the artwork that the user has exported from the Artwork view.',
  args: z.object({
    image: AssemblyRelativePath.optional().describe('PNG, JPEG, WebP or GIF, such as "sketches/cat.png".'),
    widthMm: widthMm.default(80),
    heightMm: heightMm.default(50),
    outline: outline.default('rectangle').describe('The edge of the board.'),
    crop: crop.default('none').describe('What is cut out of the picture.'),
    layers: layers
      .default(['silk'])
      .describe('["copper", "mask"] is bare metal; "copper" alone lies below the solder mask, where it hardly shows.'),
    style: style
      .default('realistic')
      .describe('"realistic" draws dots, "retro" lines, "poster" solid areas: for logos and drawings.'),
    threshold: threshold.default(0.5).describe('The darkness from which "poster" and "retro" draw.'),
    invert: invert.default(false).describe('Whether light places are drawn, not dark ones.'),
    placement: placement.optional().describe('Of the picture on the board. Without it, fitted into the edge.'),
    color: color.default('green').describe('Of the solder mask.'),
    fillCopper: z
      .boolean()
      .default(true)
      .describe("Whether copper fills the board below art that isn't copper itself. Not where parts are to follow."),
    colorMode: colorMode.meta({ forScreens: true }),
  }),
  answer: WrittenFiles.extend({ ...ReplacedBoard.shape, notes: z.array(z.string()) }),
  forAgents: ({ files, notes }) => [`Wrote ${files.join(', ')}.`, ...notes].join('\n'),
  // The paths may begin with the directory of a board, hence the comparison by ending. Artwork
  // from a package has no preview, so nothing is shown for it.
  shows: ({ files }) => files.filter((path) => path.endsWith(PICTURE)).map((path) => ({ path })),
  summary: ({ image }) => `Make ${image ?? 'the exported artwork'} the board of this project`,
  job: true,
  async run({ image, ...options }, { board, project, signal }) {
    await refuseNoBoard(board)
    // Asked only for a picture; a package is checked for colors when it is read.
    if (image !== undefined && options.colorMode === 'multicolor') throw new Error(IN_COLORS)
    // The options count for a picture only: a package is taken as it was exported, whatever size
    // or color the call names.
    const made =
      image === undefined
        ? { ...(await readPackage(project)), preview: undefined, isEmpty: false }
        : await inWorker('makeArtwork', { image: await readPicture(project, image), options }, signal)
    const pcb = Buffer.from(made.pcb)
    return project.change(async (writer) => {
      const present = await board.find(PCB_PATH)
      // A board with the same bytes passes without a look at its parts, since writing it again
      // loses nothing. Otherwise a single list such as a `segment` or a `via` is enough to refuse.
      if (present && !present.data.equals(pcb) && listsOfBoard(present.data).some(({ name }) => MADE_BY_HAND.has(name)))
        throw new Error(
          'The board has parts or tracks, which the picture would replace. Begin another board for it: with board_add, or as a project of its own. Onto a board with parts, KiCad’s Image Converter brings a picture as a footprint.',
        )
      const next: NextFiles = { [board.prefix + PCB_PATH]: pcb }
      // Settings that are there belong to a schematic.
      if (!(await board.has(KICAD_PROJECT_PATH))) next[board.prefix + KICAD_PROJECT_PATH] = made.settings
      const kept = await replaceFiles(project, writer, 'artwork', next)
      // Names only what is really written: where the project had settings already, that is the PCB
      // alone.
      const files = Object.keys(next)
      if (made.preview !== undefined) {
        // Has to follow `replaceFiles`: the preview is stored with the PCB it was drawn from, and
        // an earlier `board.read` would give the old one.
        await writer.replaceAll(board.output(PICTURE, made.preview, 'pcb', [await board.read(PCB_PATH)]))
        files.push(board.prefix + PICTURE)
      }
      // An empty drawing is saved all the same; the note tells which settings to change.
      const notes = made.isEmpty
        ? ['Nothing of the picture shows. Try "invert", or for "poster" and "retro" another "threshold".']
        : []
      return { files, kept, notes }
    })
  },
})

/** As artwork is made of it: small enough, and turned as the camera was held. */
async function readPicture(project: Project, path: string): Promise<ArtGrayImage> {
  const found = await project.find(path)
  if (!found) throw new Error(`There is no picture ${path} in this project.`)
  // Taken from the file's stats, so a file that is too large is refused before it is read into
  // memory.
  if (found.stats.size > MAX_ARTWORK_IMAGE_BYTES) throw new Error(`${path} is larger than 12 MB.`)
  const { default: sharp } = await import('sharp') // takes long to load, and few sessions need it
  // The size of the file says little about the picture in it. At four bytes a pixel, the limit
  // alone comes to 400 MB; 10,000 × 10,000 pixels just pass.
  const picture = sharp(await project.read(path), { limitInputPixels: MOST_PIXELS })
  // A file that sharp can't read has no format here and gets the same message as one in another
  // format. The list is needed because sharp also opens others, such as TIFF and SVG.
  const { format } = await picture.metadata().catch(() => ({ format: undefined }))
  if (!format || !['png', 'jpeg', 'webp', 'gif'].includes(format)) {
    throw new Error(`${path} can't be read. Give a PNG, JPEG, WebP or GIF.`)
  }
  // `rotate` without an angle follows the orientation in the EXIF data. A picture twice as wide as
  // `LONGEST_SIDE` is halved in both directions, a smaller one keeps its size. `ensureAlpha` makes
  // it four bytes for each pixel, whatever the source had.
  const { data, info } = await picture
    .rotate()
    .resize({ width: LONGEST_SIDE, height: LONGEST_SIDE, fit: 'inside', withoutEnlargement: true })
    .toColorspace('srgb')
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  // Width and height come from `info`, as they are after turning and shrinking; those of the file
  // wouldn't fit the data.
  return grayOf({ width: info.width, height: info.height, data })
}

/** It may have come with a project from elsewhere. Nothing is taken out of it but the two files that are asked for. */
async function readPackage(project: Project): Promise<{ pcb: Uint8Array; settings: Uint8Array }> {
  const found = await project.find(PACKAGE)
  if (!found) throw new Error(`There is no artwork yet. ${SAVE_IT} first.`)
  // A package above the limit isn't read. The empty buffer in its place yields no entries, so it
  // ends in the message about damage below.
  const isSmall = found.stats.size <= MAX_PACKAGE_BYTES
  const archive = isSmall ? await project.read(PACKAGE) : Buffer.alloc(0)
  // An archive that can't be read and an entry that isn't there both come out as undefined, so one
  // check covers both.
  const entry = (name: string) => {
    try {
      return storedEntry(archive, name)
    } catch {
      return undefined
    }
  }
  // Asked before the board is looked at, so that artwork in colors gets its own advice and not the
  // sentence about damage.
  if (entry('color-artwork-reference.svg')) {
    throw new Error(`${IN_COLORS} Choose "Monotone" for it and save it again.`)
  }
  const [pcb, settings] = [entry(PCB_PATH), entry(KICAD_PROJECT_PATH)]
  // The first two conditions guard the others, which need both entries. The beginning of the file,
  // 64 bytes, is enough to recognize a board; the settings may have any keys, but must be a sound
  // record.
  if (!pcb || !settings || !isBoard(Buffer.from(pcb.subarray(0, 64))) || !soundRecord(settings, z.looseObject({}))) {
    throw new Error(`${PACKAGE} is damaged, or no artwork. ${SAVE_IT} again.`)
  }
  return { pcb, settings }
}

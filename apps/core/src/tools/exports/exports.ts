import { promisify } from 'node:util'
import { deflateRaw } from 'node:zlib'
import { counted, enumerated } from '@orvenix/common/counted'
import { plainFileName } from '@orvenix/common/project-paths'
import { buildZip } from '@orvenix/common/zip'
import { BOM_PATH, GERBER_FOLDER, MadeExports, PackedFiles, POSITIONS_PATH } from '@orvenix/model/outputs'
import { PCB_PATH } from '@orvenix/model/project-files'
import { receiptPath } from '@orvenix/model/receipts'
import * as z from 'zod'
import { DRAWN_LAYERS } from '../../board/fabrication/layer-drawings.ts'
import type { MadeFile } from '../../board/fabrication/made-file.ts'
import { Board, boardsIn, readAssembly, refuseNoBoard, type Source } from '../../projects/boards.ts'
import { now, timestamp } from '../../base/clock.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import { type Done, withEngine } from '../../kicad/engine.ts'
import { kicadDrawings, kicadDrillFiles, kicadGerbers, kicadPositions } from '../../kicad/manufacturing.ts'
import type { NextFiles } from '../../projects/project.ts'
import { readManifest } from '../../projects/projects.ts'
import { aboutChangedOriginal, changedOriginal } from '../../projects/imported-board.ts'
import { isPartsListOld } from '../../design/bill-of-materials.ts'
import { packageAt } from '../../design/fabrication-packages.ts'
import { savedCheck } from '../../design/saved-checks.ts'
import { expectedPcb, expectedSourceSha256 } from '../../design/saved-pcb.ts'
import { defineTool } from '../tool.ts'

const DRILL_FILE = /\.(drl|xln)$/i

/** What all tools have in common that make their files of the saved PCB alone. */
const ofSavedPcb = {
  toolset: 'export',
  args: z.object({ expectedSourceSha256 }),
  answer: MadeExports,
  readOnly: true,
  savesFiles: true,
  job: true,
} as const

export const exportGerbers = defineTool({
  ...ofSavedPcb,
  name: 'export_gerbers',
  title: 'Export the Gerbers',
  description: `Makes a Gerber file of each layer of the saved PCB for its manufacturer, in ${GERBER_FOLDER}.`,
  async run({ expectedSourceSha256: expected }, at) {
    const pcb = await expectedPcb(at.board, expected)
    const { result, ...done } = await withEngine<{ files: MadeFile[]; lacks: string[] }>(at, {
      doing: 'plots the layers',
      files: { [PCB_PATH]: pcb.data },
      byKicad: async (kicad) => {
        const { copper, lacks } = await inWorker('aboutLayers', pcb, at.signal)
        const { files, notes } = await kicadGerbers(kicad, copper)
        return { files, lacks: [...lacks, ...notes] }
      },
      byUs: () => inWorker('plotLayers', { ...pcb, generatedAt: timestamp() }, at.signal),
    })
    const saved = await saveExports(at, pcb, GERBER_FOLDER, { ...done, result: result.files }, (name) => {
      return !DRILL_FILE.test(name)
    })
    const original = at.board.selection
      ? undefined
      : await changedOriginal(at.project, await at.projects.manifest(at.project))
    const warnings = [...result.lacks, ...(original ? [aboutChangedOriginal(original)] : [])]
    return { ...saved, warnings: [...saved.warnings, ...warnings.map((message) => ({ message }))] }
  },
})

export const exportDrill = defineTool({
  ...ofSavedPcb,
  name: 'export_drill',
  title: 'Export the drill files',
  description: `Makes drill files (Excellon) of the saved PCB for its manufacturer, in ${GERBER_FOLDER}.`,
  async run({ expectedSourceSha256: expected }, at) {
    const pcb = await expectedPcb(at.board, expected)
    const done = await withEngine<MadeFile[]>(at, {
      doing: 'lists the holes',
      files: { [PCB_PATH]: pcb.data },
      byKicad: kicadDrillFiles,
      byUs: () => inWorker('listHoles', { ...pcb, generatedAt: timestamp() }, at.signal),
    })
    return saveExports(at, pcb, GERBER_FOLDER, done, (name) => DRILL_FILE.test(name))
  },
})

export const exportPos = defineTool({
  ...ofSavedPcb,
  name: 'export_pos',
  title: 'Export the placements',
  description: `Lists where machines place the parts of the saved PCB: ${POSITIONS_PATH}.`,
  async run({ expectedSourceSha256: expected }, at) {
    const pcb = await expectedPcb(at.board, expected)
    const { result, ...done } = await withEngine(at, {
      doing: 'lists the parts',
      files: { [PCB_PATH]: pcb.data },
      byKicad: async (kicad) => ({
        data: await kicadPositions(kicad),
        unwanted: await inWorker('aboutPositions', pcb, at.signal),
      }),
      byUs: () => inWorker('listPositions', pcb, at.signal),
    })
    const [folder = '', name = ''] = POSITIONS_PATH.split(/(?<=\/)/)
    const saved = await saveExports(at, pcb, folder, { ...done, result: [{ name, data: result.data }] })
    const { unwanted } = result
    const message = `${unwanted} of these parts ${unwanted === 1 ? 'is' : 'are'} marked “Do not populate”. Tell your manufacturer.`
    return { ...saved, warnings: [...saved.warnings, ...(unwanted > 0 ? [{ message }] : [])] }
  },
})

export const exportDxf = defineTool({
  ...ofSavedPcb,
  name: 'export_dxf',
  title: 'Export drawings of the layers',
  description: `Draws ${DRAWN_LAYERS.join(', ')} of the saved PCB for mechanical programs, in millimetres: exports/dxf/.`,
  async run({ expectedSourceSha256: expected }, at) {
    const pcb = await expectedPcb(at.board, expected)
    const done = await withEngine<MadeFile[]>(at, {
      doing: 'draws the layers',
      files: { [PCB_PATH]: pcb.data },
      byKicad: (kicad) => kicadDrawings(kicad, DRAWN_LAYERS),
      byUs: () => inWorker('outlineLayers', pcb, at.signal),
    })
    return saveExports(at, pcb, 'exports/dxf/', done, () => true)
  },
})

const FileName = z.string().regex(/^[^/\\\\:\0]*[^/\\\\:\0.]$/, 'Use the name of a file.')

export const exportZip = defineTool({
  name: 'export_zip',
  toolset: 'export',
  title: 'Package the manufacturing files',
  description: `Packs saved files into one ZIP: those named, or else the Gerbers, drill files, placements and parts list that there are.`,
  args: z.object({
    filename: FileName.endsWith('.zip')
      .optional()
      .describe('How the ZIP in exports/ is called; without it, by the name of the board.'),
    gerberFiles: z
      .array(FileName)
      .min(1)
      .optional()
      .describe(`Names of files in ${GERBER_FOLDER}; then nothing else is packed.`),
    expectedSourceSha256,
  }),
  answer: PackedFiles,
  async forAgents({ path, files, missing, warnings }, { project }) {
    const board = (await boardsIn(project)).find(({ prefix }) => prefix === path.slice(0, path.lastIndexOf('exports/')))
    // Whoever packs it takes it for done.
    const { toDo, findings } = await savedCheck(board ?? new Board(project), 'drc')
    return [
      `Packed ${counted(files.length, 'file')} into ${path}.`,
      missing.length > 0 && `Not included: ${missing.join(', ')}.`,
      ...warnings.map(({ message }) => message),
      ...toDo,
      ...findings,
    ]
      .filter(Boolean)
      .join('\n')
  },
  readOnly: true,
  savesFiles: true,
  job: true,
  async run({ filename: given, gerberFiles, expectedSourceSha256: expected }, { board, signal }) {
    if (expected !== undefined) await expectedPcb(board, expected)
    const { paths, missing } = gerberFiles
      ? { paths: gerberFiles.map((name) => GERBER_FOLDER + name), missing: [] }
      : await savedFabricationFiles(board)
    if (paths.length === 0) {
      await refuseNoBoard(board)
      throw new Error('There is nothing to package yet. Export the Gerbers first.')
    }
    const sources = await Promise.all([...new Set(paths)].map((path) => board.read(path)))
    const entries = await Promise.all(
      sources.map(async ({ path, data }) => ({
        name: path.slice('exports/'.length),
        data,
        deflated: await promisify(deflateRaw)(data), // they are long texts, and manufacturers limit what is uploaded
      })),
    )
    const filename = given ?? `${plainFileName(await boardName(board))}-fabrication.zip`
    const { basis, inputs, pcbSha256, warnings } = await originOf(board, sources)
    if (paths.includes(BOM_PATH) && (await isPartsListOld(board.project, signal))) {
      warnings.push({ message: `The design has changed since ${BOM_PATH} was made. Export the parts list again.` })
    }
    await board.project.change(async (writer) => {
      signal.throwIfAborted()
      const data = buildZip(entries, new Date(now()))
      await writer.replaceAll(board.output(`exports/${filename}`, data, basis, inputs, pcbSha256))
    })
    if (warnings.length === 0) {
      const made = await packageAt(board, `exports/${filename}`, (await board.text(PCB_PATH)) ?? '', signal)
      warnings.push(...made.flatMap(({ fault }) => (fault ? [{ message: fault }] : [])))
    }
    return { path: `${board.prefix}exports/${filename}`, files: entries.map(({ name }) => name), missing, warnings }
  },
})

/** A manufacturer has boards of many others, and its customer has more than one. */
async function boardName({ project, selection }: Board): Promise<string> {
  const { assembly } = selection ? await readAssembly(project) : {}
  const member = assembly?.sources.find(({ id }) => id === selection?.sourceId)
  return member?.name ?? (await readManifest(project.folder))?.name ?? ''
}

/**
 * What a package of these files is made from: the PCB, where all of them were exported from the same one. So the package is
 * known to be old once the board changes. A parts list follows from the schematic, and may lie beside them.
 */
async function originOf(board: Board, files: Source[]) {
  const receipts = await Promise.all(files.map((file) => board.receiptOf(file)))
  const exported = receipts.flatMap((receipt) => (receipt?.basis === 'pcb' ? receipt.inputs : []))
  const unknown = files.filter(({ path }, index) => receipts[index]?.basis !== 'pcb' && path !== BOM_PATH)
  const [pcb] = exported
  const isOfOne = unknown.length === 0 && exported.every(({ sha256 }) => sha256 === pcb?.sha256)
  const present = await board.digest(PCB_PATH)
  const old = exported.filter(({ sha256 }) => sha256 !== present).length
  const which =
    old === files.length ? 'these files were' : `${old} of these ${files.length} files ${old === 1 ? 'was' : 'were'}`
  const isOfPcbAlone = isOfOne && exported.length === files.length
  const foreign = enumerated(unknown.map(({ path }) => path))
  return {
    basis: pcb && isOfPcbAlone ? ('pcb' as const) : ('saved-files' as const),
    inputs: pcb && isOfPcbAlone ? [pcb] : files,
    pcbSha256: isOfOne && !isOfPcbAlone ? pcb?.sha256 : undefined,
    warnings: [
      ...(old > 0 ? [{ message: `The board has changed since ${which} made. Export them again.` }] : []),
      ...(foreign ? [{ message: `With ${foreign} in it, nobody can tell which board this package is of.` }] : []),
    ],
  }
}

/** What can be packed, and in words what can't. */
async function savedFabricationFiles({ project, prefix }: Board): Promise<{ paths: string[]; missing: string[] }> {
  const { assembly } = await readAssembly(project)
  const saved = (await project.files()).flatMap(({ path }) => {
    return path.startsWith(prefix) && !path.endsWith('.revision.json') ? [path.slice(prefix.length)] : []
  })
  const inFolder = saved.filter((path) => path.startsWith(GERBER_FOLDER))
  const layers = inFolder.filter((path) => !DRILL_FILE.test(path))
  const groups = {
    // The job file stays when its layers go to the trash, and alone it is nothing to make a board from.
    'Gerber layers': layers.every((path) => path.endsWith('.gbrjob')) ? [] : layers,
    'drill files': inFolder.filter((path) => DRILL_FILE.test(path)),
    placements: saved.filter((path) => path === POSITIONS_PATH),
    // That of a product has the parts of all its boards, under other names than the placements.
    [assembly ? 'bill of materials of this board alone' : 'bill of materials']: saved.filter(
      (path) => path === BOM_PATH && !assembly,
    ),
  }
  return {
    paths: Object.values(groups).flat(),
    missing: Object.entries(groups).flatMap(([name, paths]) => (paths.length > 0 ? [] : [name])),
  }
}

/**
 * Saves what was made from the PCB, each file with its receipt. Earlier exports that it `replaces` go: under another name
 * they would stay in the package that the manufacturer gets.
 */
export async function saveExports(
  { board, signal }: { board: Board; signal: AbortSignal },
  pcb: Source,
  folder: string,
  { result: made, engine, note }: Done<MadeFile[]>,
  replaces: (name: string) => boolean = () => false,
): Promise<MadeExports & { warnings: { message: string }[] }> {
  const { project, prefix } = board
  const paths = made.map(({ name }) => prefix + folder + name)
  const earlier = (await project.files()).flatMap(({ path, generatedAt }) => {
    // Only what an export has made and nobody has changed since has such a time.
    const isReplaced =
      generatedAt && path.startsWith(prefix + folder) && replaces(path.slice(prefix.length + folder.length))
    return isReplaced && !paths.includes(path) ? [path, receiptPath(path)] : []
  })
  await project.change(async (writer) => {
    signal.throwIfAborted()
    const files = made.map(({ name, data }) => board.output(folder + name, data, 'pcb', [pcb]))
    await writer.replaceAll(Object.assign({}, ...earlier.map((path) => ({ [path]: null })), ...files) as NextFiles)
  })
  const isOld = (await board.digest(PCB_PATH)) !== pcb.sha256
  const warnings = [
    isOld && `${prefix}${PCB_PATH} has been saved since this export began. Export it again.`,
    // Nobody should take the files for a manufacturer for KiCad's when they aren't.
    note && `KiCad hasn’t made these files: ${note}`,
  ]
  return { files: paths, engine, note, warnings: warnings.flatMap((message) => (message ? [{ message }] : [])) }
}

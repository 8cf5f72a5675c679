/*
 * Answers what a screen asks while a case is designed around the boards of a project, one action
 * per call. Checking, previewing and building begin with materialOf, which reads the boards and an
 * existing case file and hashes them together with the design into a revision; the geometry is
 * then worked out by inWorker. A build must name the revision of an earlier look and stops if
 * anything in it has changed since. Saving a design and editing a board also take the revision
 * that the caller last saw. Shapes of STEP files stay in memory between calls, for imported cases
 * and model previews alike.
 */
import { posix } from 'node:path'
import { sha256 } from '@orvenix/common/node/sha256'
import { buildZip } from '@orvenix/common/zip'
import {
  ENCLOSURE_ARCHIVE_PATH,
  ENCLOSURE_DESIGN_PATH,
  type EnclosureDesign,
  MechanicalDesignSchema,
} from '@orvenix/model/enclosure'
import type { CadFitAction, CadFitAnswer, EnclosurePreviewResult } from '@orvenix/model/enclosure-fit'
import { AssemblyRelativePath } from '@orvenix/model/paths'
import { PCB_PATH } from '@orvenix/model/project-files'
import { receiptPath } from '@orvenix/model/receipts'
import * as z from 'zod'
import { pending } from '../../board/fit/designed-case.ts'
import type { DesignBoard } from '../../board/fit/design-plan.ts'
import { timestamp } from '../../base/clock.ts'
import { LatestAnswers } from '../../base/latest-answers.ts'
import { notesBesideKicad } from '../../design/beside-kicad.ts'
import { realShapes } from '../../design/board-displays.ts'
import { caseBoard, caseBoards } from '../../design/case-boards.ts'
import { caseFile, OWN_CASE } from '../../design/saved-case.ts'
import { boardRules, expectedPcb } from '../../design/saved-pcb.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import type { RealShapes } from '../../kicad/part-shapes.ts'
import { replaceFiles } from '../../projects/earlier-files.ts'
import type { NextFiles, Project } from '../../projects/project.ts'
import { placeSavedParts } from '../pcb/pcb-place.ts'
import { defineTool, type ToolContext } from '../tool.ts'

const LARGEST_MB = 50

const place = z.object({ x: z.number(), y: z.number() })

const Args = z.discriminatedUnion('action', [
  z.object({ action: z.literal('status') }),
  z.object({
    action: z.literal('save'),
    design: MechanicalDesignSchema,
    /** Null while the project has no design. */
    expectedDesignRevision: z.string().nullable(),
  }),
  z.object({ action: z.enum(['check', 'preview_shape', 'preview']), design: MechanicalDesignSchema }),
  z.object({ action: z.literal('build'), design: MechanicalDesignSchema, expectedRevision: z.string() }),
  z.object({
    action: z.literal('edit_board'),
    design: MechanicalDesignSchema,
    expectedPcbRevision: z.string(),
    edit: z.union([
      z.object({ outline: z.array(place).length(4) }),
      z.object({ footprints: z.array(z.object({ reference: z.string(), position: place })).min(1) }),
      z.object({ holes: z.array(place.extend({ diameter: z.number().min(0.5).max(20) })).min(1) }),
    ]),
  }),
  z.object({ action: z.literal('model_preview'), sourcePath: AssemblyRelativePath }),
])
type Args = z.infer<typeof Args>
type Asked<Action> = Extract<Args, { action: Action }>

export const cadFit = defineTool({
  name: 'cad_fit',
  toolset: 'cad',
  title: 'Design an enclosure',
  description: "Keeps the design of a project's case, checks whether its boards fit, and builds it.",
  args: Args,
  answer: z.custom<CadFitAnswer<CadFitAction>>(),
  job: true,
  isQuick: ({ action }) => action !== 'model_preview',
  bare: true,
  forScreens: true,
  refusedWith: 422,
  async run(asked, at) {
    switch (asked.action) {
      case 'status':
        return statusOf(at)
      case 'save':
        return save(asked, at)
      case 'check':
      case 'preview_shape':
      case 'preview':
        return look(asked, at)
      case 'build':
        return build(asked, at)
      case 'edit_board':
        return editBoard(asked, at)
      case 'model_preview':
        return previewStep(asked, at)
    }
  },
})

/**
 * The revision is the hash of the text as it lies on disk, so a mere change of spacing by hand
 * counts as another version too.
 */
async function savedDesign(project: Project): Promise<{ text: string; revision: string } | undefined> {
  if (!(await project.find(ENCLOSURE_DESIGN_PATH))) return undefined
  const text = String(await project.read(ENCLOSURE_DESIGN_PATH))
  return { text, revision: sha256(text) }
}

async function statusOf(at: ToolContext): Promise<CadFitAnswer<'status'>> {
  const [saved, board] = await Promise.all([savedDesign(at.project), caseBoard(at.project, PCB_PATH)])
  // What the project lacks is left out of the answer, not given as null.
  return {
    ...(saved && { design: parsed(saved.text), designRevision: saved.revision }),
    ...(board && { board: board.fit }),
    capabilities: { pcb: true, cad: true },
  }
}

/** A damaged design is told from none: the screen says what is wrong with it. */
function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

const save = ({ design, expectedDesignRevision }: Asked<'save'>, { project }: ToolContext) =>
  project.change(async (writer): Promise<CadFitAnswer<'save'>> => {
    // Read within the change that also writes, so that the comparison and the write belong
    // together. No design counts as null, which is what a first save must expect.
    const saved = await savedDesign(project)
    if ((saved?.revision ?? null) !== expectedDesignRevision) {
      throw new Error('The enclosure was saved elsewhere in the meantime. Look at that version before you save yours.')
    }
    // The text that is written is also the text that is hashed. The next status therefore gives
    // the same revision, and the caller can save again without asking.
    const text = `${JSON.stringify(design, null, 2)}\n`
    await writer.write(ENCLOSURE_DESIGN_PATH, text)
    return { designRevision: sha256(text) }
  })

/** Shapes of STEP files, by the hash of the file: each change of a design asks for the same one. */
const shapes = new LatestAnswers<Uint8Array>(2)

/**
 * A shape is kept only once it is there: a file that can't be read throws at the await, so its
 * failure isn't remembered. Two calls for a new file at the same moment may both work it out.
 */
async function shapeOf(data: Buffer, signal: AbortSignal): Promise<Uint8Array> {
  const hash = sha256(data)
  const shape = await (shapes.get(hash) ?? inWorker('previewStep', { data }, signal))
  return shapes.keep(hash, Promise.resolve(shape))
}

interface Material {
  boards: DesignBoard[]
  /** The file of an existing case. */
  file: Buffer | undefined
  /** Its shape, as an STL file. */
  source: Uint8Array | undefined
  /** Names the design, its boards and its case file as they are now. */
  revision: string
  sourceRevision: string | undefined
}

/**
 * Gathers what a check, a preview and a build have in common. All three must come through here, or
 * their revisions would not be comparable.
 */
async function materialOf(design: EnclosureDesign, at: ToolContext): Promise<Material> {
  const boards = await caseBoards(at.project, design.boards)
  // A design that no longer uses an imported case may still name its file. That file is then
  // neither read nor part of the revision.
  const path = design.mode === 'imported' ? design.source?.path : undefined
  const found = path ? await at.project.find(path) : undefined
  if (path && !found) throw new Error(`${path} is missing. Choose the enclosure file again.`)
  // Looked at before the file is read into memory. The limit is 50 × 1,048,576 = 52,428,800 bytes,
  // and a file of exactly that size passes.
  if (found && found.stats.size > LARGEST_MB * 2 ** 20) {
    throw new Error(`Choose an enclosure smaller than ${LARGEST_MB} MB.`)
  }
  const file = path ? await at.project.read(path) : undefined
  const sourceRevision = file && sha256(file)
  // The boards count by the hashes of their files, in the order of the design. Without a case file
  // sourceRevision is undefined, which JSON.stringify leaves out.
  const used = { design, boards: boards.map(({ fit }) => fit.pcbRevision), sourceRevision }
  // Both .stp and .step are turned into a shape, in capitals too. Any other file is passed on as
  // it is, as the shape itself. The revision rests on the file and not on the shape made from it.
  const source = file && /\.ste?p$/i.test(path ?? '') ? await shapeOf(file, at.signal) : file
  return { boards, file, source, revision: sha256(JSON.stringify(used)), sourceRevision }
}

/** The detailed models of the boards as they are now, where these were made, for a design that asks to compare them. */
async function modelsOf(
  { detailedFit }: EnclosureDesign,
  boards: DesignBoard[],
  { project }: ToolContext,
): Promise<Map<string, RealShapes>> {
  // Without detailedFit no board is asked for. A board without models gives an empty list, which
  // flat() drops, so it is merely absent from the map and doesn't stop the check.
  const found = await Promise.all(
    (detailedFit ? boards : []).map(async ({ placement: { path }, fit }) => {
      const shapes = await realShapes(project, path, fit.pcbRevision)
      return shapes ? [[path, shapes] as const] : []
    }),
  )
  return new Map(found.flat())
}

async function look(
  { action, design }: Asked<'check' | 'preview_shape' | 'preview'>,
  at: ToolContext,
): Promise<CadFitAnswer<'check'> | EnclosurePreviewResult> {
  const { boards, source, revision, sourceRevision } = await materialOf(design, at)
  const question = { design, boards, source, shapes: await modelsOf(design, boards, at) }
  // Both kinds of preview do the same work. They differ below in what is said of the report.
  const { report, room, meshes } = await inWorker(
    action === 'check' ? 'checkDesign' : 'previewDesign',
    question,
    at.signal,
  )
  const known = { revision, boards: boards.map(({ placement, fit }) => ({ placement, features: fit })) }
  // A check ends here, without meshes. The revision it gives is as good for a build as that of a
  // preview, since the action is no part of the hash.
  if (action === 'check') return { ...known, report, ...(sourceRevision && { sourceRevision }), ...(room && { room }) }
  // The first preview is marked as unfinished twice: by one more issue in its report and by
  // verificationPending. The issue goes into a new list, so the report from the worker stays as it
  // was.
  const isFirst = action === 'preview_shape'
  // Base64, because the answer travels as JSON. A missing mesh stays undefined and its key is left
  // out below.
  const text = (mesh: Uint8Array | undefined) => mesh && Buffer.from(mesh).toString('base64')
  const [base, lid] = [text(meshes.base), text(meshes.lid)]
  return {
    ...known,
    meshes: { ...(base && { base }), ...(lid && { lid }) },
    report: isFirst ? { ...report, issues: [...report.issues, pending] } : report,
    verificationPending: isFirst,
  }
}

const CHANGED = 'A board or the design has changed since this preview. Make a new preview first.'

/** Whoever saves a board while its case is made must not get one for another board beside it. */
async function boardFile({ placement: { path }, fit }: DesignBoard, { project }: ToolContext) {
  // The bytes that are hashed are the bytes that are packed. Reading the file a second time after
  // the comparison could give another board.
  const data = await project.read(path)
  if (sha256(data) !== fit.pcbRevision) throw new Error(CHANGED)
  return { name: path, data }
}

/** A lid and a drawing. Those that aren't made anew are of an earlier case. */
const SOMETIMES_MADE = ['-lid.stl', '.svg']

/** Case, boards and design in one file, for whoever prints it or goes on with it. */
async function build({ design, expectedRevision }: Asked<'build'>, at: ToolContext): Promise<CadFitAnswer<'build'>> {
  const { boards, file, source, revision } = await materialOf(design, at)
  // Compared before any costly work. It covers the design too: a build with one changed number in
  // it needs a new preview.
  if (revision !== expectedRevision) throw new Error(CHANGED)
  const { spec, stem } = OWN_CASE
  // The build writes its own files under this stem, so a case file from there would be overwritten
  // by the case that is made from it.
  if (file && design.source?.path.startsWith(stem)) {
    throw new Error(`${design.source.path} is replaced by each case that is built. Import a copy of it and use that.`)
  }
  const shapes = await modelsOf(design, boards, at)
  // The report is made anew and not taken from the caller. Only errors stop the build, and the
  // first of them is told; warnings let it pass.
  const { report } = await inWorker('checkDesign', { design, boards, source, shapes }, at.signal)
  const [stop] = report.issues.filter(({ severity }) => severity === 'error')
  if (stop) throw new Error(`This case can't be built yet. ${stop.message}`)
  const estimates = await Promise.all(boards.map(({ placement }) => caseBoard(at.project, placement.path, false)))
  // One moment for everything: the worker gets it with the order, and the archive is dated with
  // it.
  const madeAt = timestamp()
  const order = { design, boards, source, madeAt, estimated: estimates.map((board) => board?.features) }
  const { files: made, about } = await inWorker('buildDesign', order, at.signal)
  // Packed before the project is changed, so a board that was saved during the work makes
  // boardFile throw while the earlier case is still untouched.
  const files = [
    ...made.map(({ name, data }) => ({ name: `${posix.basename(stem)}${name}`, data: bytes(data) })),
    ...(file && design.source ? [{ name: `original/${posix.basename(design.source.path)}`, data: file }] : []),
    ...(await Promise.all(boards.map((board) => boardFile(board, at)))),
    { name: ENCLOSURE_DESIGN_PATH, data: bytes(`${JSON.stringify(design, null, 2)}\n`) },
  ]
  // These hashes are those materialOf saw, which boardFile has just compared with the files.
  const inputs = boards.map(({ placement, fit }) => ({ path: placement.path, sha256: fit.pcbRevision }))
  const isOfOwnBoard = inputs.length === 1 && inputs[0]?.path === PCB_PATH
  await at.project.change(async (writer) => {
    // The last chance to stop: whoever gave up while this change waited for its turn gets no new
    // files.
    at.signal.throwIfAborted()
    // Filled in order, and later entries win. The files that are sometimes made start as null,
    // which removes them, and the loop over the made files puts back those that exist now. A case
    // without a lid thus leaves no old lid behind.
    const next: NextFiles = {}
    // A receipt can name no other board. One that is there tells of an earlier case.
    for (const name of SOMETIMES_MADE) next[stem + name] = next[receiptPath(stem + name)] = null
    for (const { name, data } of made) {
      // With one board, the project's own, each file is entered along with the inputs it was made
      // from. For other boards the file is entered plainly and an old receipt for it is removed.
      if (isOfOwnBoard) Object.assign(next, at.board.output(stem + name, data, 'pcb', inputs))
      else Object.assign(next, { [stem + name]: data, [receiptPath(stem + name)]: null })
    }
    // It is kept for the project's own board, in a case that was made for it.
    next[spec] = about ? caseFile(about, stem, made) : null
    next[ENCLOSURE_ARCHIVE_PATH] = buildZip(files, new Date(madeAt))
    // Everything goes in one call, so that files, receipts and archive belong to the same case.
    await writer.replaceAll(next)
  })
  return { archive: ENCLOSURE_ARCHIVE_PATH }
}

const bytes = (data: Uint8Array | string) => (typeof data === 'string' ? new TextEncoder().encode(data) : data)

async function editBoard(
  { expectedPcbRevision, edit }: Asked<'edit_board'>,
  at: ToolContext,
): Promise<CadFitAnswer<'edit_board'>> {
  const { board, project, signal } = at
  const next = 'fitting-its-case'
  // Moved parts take a way of their own and return before the change below is begun. The outline
  // and the holes share the rest.
  if ('footprints' in edit) {
    const { kept, notes } = await placeSavedParts(at, edit.footprints, expectedPcbRevision, next)
    return { kept, notes }
  }
  const path = board.prefix + PCB_PATH
  return project.change(async (writer) => {
    const { data } = await expectedPcb(board, expectedPcbRevision)
    const settings = await boardRules(board)
    // The new text comes from the worker while the change is still open, so it builds on the very
    // data that was read for the expected revision.
    const { text, notes } = await inWorker('editOutline', { data, edit, settings }, signal)
    // The board as it was is kept under another name, and kept tells the caller where.
    const kept = await replaceFiles(project, writer, next, { [path]: text })
    return { kept, notes: [...notes, ...(await notesBesideKicad(project, [path]))] }
  })
}

async function previewStep(
  { sourcePath }: Asked<'model_preview'>,
  { project, signal, progress }: ToolContext,
): Promise<CadFitAnswer<'model_preview'>> {
  const source = await project.find(sourcePath)
  if (!source) throw new Error(`${sourcePath} is missing.`)
  if (source.stats.size > LARGEST_MB * 2 ** 20) throw new Error(`This STEP file is larger than ${LARGEST_MB} MB.`)
  progress(0, 'Reads the STEP file')
  // Uses the same store as an imported case: a file that was previewed here needs no second
  // conversion when a design takes it up soon after.
  const mesh = await shapeOf(await project.read(sourcePath), signal)
  return { mesh: Buffer.from(mesh).toString('base64'), format: 'stl' }
}

/*
 * Makes an existing case file the source of a design and places it around the boards. New files
 * are first copied into the project by `takeCase`; a file that is already there is only chosen,
 * scaled or moved. Whenever the file or the way it is read changes, `layCase` asks the core for
 * the room inside and edits the design with the answer, while a move without a turn needs no such
 * question. Both helpers expect to be called within `designer.run`, which the exported functions
 * start.
 */
import { randomId } from '@orvenix/common/random-id'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { IMPORT_FOLDER, type MechanicalItem, mechanicalItem } from '../../mechanical/assembly/assembly-items.ts'
import { validateEnclosureFile } from '../geometry/board-files.ts'
import { caseAroundBoards, withCaseAt } from '../geometry/case-around-boards.ts'
import { withModelBounds } from '../geometry/design-boards.ts'
import { alignEnclosureMounts } from '../geometry/mounts.ts'
import type { EnclosureDesigner } from './designer.ts'
import { mountingBoards, workflowOf } from './designer-state.ts'

type Source = NonNullable<EnclosureDesign['source']>

/** Copies a case file that the user has into the project, and designs with it from then on. */
export async function importCase(designer: EnclosureDesigner, file: File): Promise<void> {
  const state = designer.view.getState()
  if (!state.design || state.pendingRecovery) return
  const { caseUnlocked, caseHint } = workflowOf(state)
  // While case setup is locked, the hint that says why is shown as the error and no file is
  // copied.
  if (!caseUnlocked) return designer.set({ error: caseHint ?? '' })
  await designer.run('Importing enclosure…', async () => {
    validateEnclosureFile(file.name, file.size)
    // The random id keeps two files of the same name apart. Other characters than letters, digits,
    // "_", "." and "-" become "-", so "my case.stl" ends in "my-case.stl". A long name loses its
    // beginning, not its end, and so keeps its extension.
    const path = `${IMPORT_FOLDER}${randomId()}-${file.name.replaceAll(/[^\w.-]/g, '-').slice(-120)}`
    // Only STL goes through the viewer. This comes before the copy, so a file that fails here
    // leaves nothing in the project.
    if (/\.stl$/i.test(file.name)) {
      const { scene } = designer.camera
      if (!scene) throw new Error('Reopen the CAD tab to restore the 3D viewer before importing STL.')
      const data = await file.arrayBuffer()
      await scene.validate({ item: mechanicalItem(path, 'import', file.name), data, origin: [0, 0, 0] })
    }
    await takeCase(designer, path, file, 'Import enclosure')
    designer.update({
      step: 'Start',
      notice: 'Enclosure copied into this project. Confirm its units and usable interior.',
    })
  })
}

/** The same with a model of the assembly. */
export async function takeImportedCase(
  designer: EnclosureDesigner,
  { name }: MechanicalItem,
  stl: Blob,
): Promise<void> {
  const { design, pendingRecovery } = designer.view.getState()
  if (!design || pendingRecovery) return
  await designer.run('Preparing existing case…', async () => {
    // Dots are replaced here too, since the extension is added anew: "Box v2.1.step" loses ".step"
    // and becomes "Box-v2-1".
    const stem = name
      .replace(/\.[^.]*$/, '')
      .replaceAll(/[^\w-]/g, '-')
      .slice(-80)
    const path = `${IMPORT_FOLDER}${randomId()}-fit-${stem}.stl`
    await takeCase(designer, path, stl, 'Use imported enclosure')
    designer.update({
      layoutChoice: 'keep',
      connectionsOpen: false,
      advanced: false,
      selectedBoard: null,
      selectedCase: path,
      step: 'Start',
      notice: 'Original model preserved. Confirm the usable inside size before previewing.',
    })
  })
}

async function takeCase(designer: EnclosureDesigner, path: string, file: Blob, label: string): Promise<void> {
  if (designer.signal.aborted) return
  await designer.core.writeFile(designer.projectId, path, file)
  // The state is read after the file is written, because the design and the list of files may have
  // changed in the meantime. A designer that was closed while writing gets no update, though the
  // file is in the project by then.
  const { design, files } = designer.view.getState()
  if (designer.signal.aborted || !design) return
  designer.update({ files: [...files, path] })
  await layCase(designer, { ...withItsOwnLid(design), source: unmoved(path) }, label)
}

/** An existing case closes and holds its boards in its own way. */
export function withItsOwnLid({ closure: _closure, holders: _holders, ...design }: EnclosureDesign): EnclosureDesign {
  // The keys are left out rather than set to undefined, so the design has no such properties at
  // all. The inside has to be confirmed anew.
  return { ...design, mode: 'imported', confirmed: false }
}

const unmoved = (path: string): Source => ({ path, scale: 1, position: [0, 0, 0], rotation: [0, 0, 0] })

/** Takes a design whose case file is another one, or is read in another way, and puts that around the boards. */
async function layCase(designer: EnclosureDesigner, design: EnclosureDesign, label: string): Promise<void> {
  // Used for the question to the core only. The design itself goes on below, so its choice of a
  // detailed fit or an assembly check isn't lost by this.
  const plain = { ...design, confirmed: false, detailedFit: false, assemblyCheck: false }
  const { room, boards = [] } = await designer.call('check', { design: plain })
  if (designer.signal.aborted) return
  // The models are looked up after the answer has come, so those that were loaded while waiting
  // count as well.
  const measured = withModelBounds(boards, designer.view.getState().models.models)
  // Without a room in the answer the case stays where its source puts it.
  const next = room ? caseAroundBoards(design, room, measured) : { ...design, confirmed: false }
  designer.edit(alignEnclosureMounts(next, boards), label)
}

/** Uses a file of the project as the case, or none yet. */
export function chooseCase(designer: EnclosureDesigner, path: string): void {
  const { design } = designer.view.getState()
  if (!design) return
  const next: EnclosureDesign = { ...design, confirmed: false, source: unmoved(path) }
  // An empty path has no file to measure, so the design is edited at once, without asking the
  // core.
  if (path) void designer.run('Reading your case…', () => layCase(designer, next, 'Choose enclosure'))
  else designer.edit(next)
}

/** Reads the file of the case in another unit. */
export function scaleCase(designer: EnclosureDesigner, scale: number): void {
  const { design } = designer.view.getState()
  if (!design?.source) return
  // The scale replaces the one before and isn't multiplied with it: 25.4 after 10 means 25.4.
  // Position and rotation stay as they were until the case is laid around the boards.
  const next = { ...design, source: { ...design.source, scale } }
  void designer.run('Reading your case…', () => layCase(designer, next, 'Enclosure units'))
}

/** Moves and turns the case. Turned, it has its room elsewhere, and is put around the boards again. */
export function moveCase(
  designer: EnclosureDesigner,
  position: Source['position'],
  rotation = designer.view.getState().design?.source?.rotation,
): void {
  const state = designer.view.getState()
  const { design } = state
  if (!design?.source || !rotation) return
  const moved = withCaseAt(design, position)
  const next = { ...moved, source: { ...design.source, position, rotation } }
  // Shown at once, before the core is asked, so a move is seen without waiting.
  designer.edit(alignEnclosureMounts(next, mountingBoards(state, next)), 'Position enclosure')
  // Compares with the design from before the edit; the current state would already hold the new
  // angles. A call without a rotation gets the present one and ends here, whereas a turn from 0 to
  // 90 on one axis goes on to have the room measured again.
  if (rotation.every((angle, axis) => Math.abs(angle - design.source!.rotation[axis]!) < 1e-6)) return
  void designer.run('Reading your case…', () => layCase(designer, next, 'Position enclosure'))
}

import { base64ToBytes } from '@orvenix/common/base64'
import { randomId } from '@orvenix/common/random-id'
import { isStepPath } from '../../kit/file-kinds.ts'
import { enclosureErrorMessage } from '../../widgets/enclosure-error-message.ts'
import { validateEnclosureFile } from '../../enclosure/geometry/board-files.ts'
import { IMPORT_FOLDER, MAX_ITEMS, type MechanicalItem, mechanicalItem, validateModelFile } from './assembly-items.ts'
import type { AssemblyScene, AssemblySession, StepFile } from './assembly-session.ts'
import { result } from './case-status.ts'

/** What the file chooser offers. */
export const IMPORT_TYPES = '.stl,.step,.stp,.obj,.glb'

const FULL = 'Remove a model before importing another.'
const NO_PREVIEW = 'The CAD bridge did not return a STEP preview. Check the FreeCAD connection in Advanced CAD.'

/** Where an import goes. */
export interface ImportTarget {
  session: AssemblySession
  /** Selects the new model, with the tool that moves it. */
  onImported: (id: string) => void
}

/** Copies a file of the user's into the project and adds it to the assembly. One that can't be drawn isn't copied. */
export const importModel = (target: ImportTarget, file: File): Promise<void> =>
  target.session.perform('Importing model…', async () => {
    const { session } = target
    const scene = session.scene()
    const isStep = isStepPath(file.name)
    if (isStep) validateEnclosureFile(file.name, file.size)
    else validateModelFile(file.name, file.size)
    if (isFull(session)) throw new Error(`An assembly can contain up to ${MAX_ITEMS} models. ${FULL}`)
    if (!scene) throw new Error('The 3D viewer is unavailable. Reopen the CAD tab before importing.')

    const path = `${IMPORT_FOLDER}${randomId()}-${file.name.replace(/[^A-Za-z0-9_.-]/gu, '-').slice(-120)}`
    const name = file.name.slice(0, 200)
    if (isStep) {
      await session.core.writeFile(session.projectId, path, file)
      if (!session.signal.aborted) await importStepPreview(target, { path, name })
      return
    }
    await addModel(target, scene, mechanicalItem(path, 'import', name), file)
  })

/** Tries again to make a model of a STEP file that is in the project already. */
export const retryStepPreview = (target: ImportTarget): Promise<void> =>
  target.session.perform('Preparing STEP preview…', async () => {
    const { stepRetry } = target.session.view.getState()
    if (stepRetry) await importStepPreview(target, stepRetry)
  })

/** Has a mesh made of the STEP file and shows that in its place. */
async function importStepPreview(target: ImportTarget, step: StepFile): Promise<void> {
  const { session } = target
  session.setStepRetry(step)
  try {
    if (isFull(session)) throw new Error(FULL)
    const args = { action: 'model_preview', sourcePath: step.path }
    const { mesh, format } = result(await session.runTool('cad_fit', args, 'STEP preview did not finish.'))
    if (typeof mesh !== 'string' || format !== 'stl') throw new Error(NO_PREVIEW)
    const scene = session.scene()
    if (!scene) throw new Error('The 3D viewer is unavailable. Reopen CAD and retry.')
    const preview = new Blob([base64ToBytes(mesh)], { type: 'model/stl' })
    const item = mechanicalItem(`${step.path}.preview.stl`, 'import', step.name)
    validateModelFile(item.path, preview.size)
    await addModel(target, scene, item, preview)
    session.setStepRetry(null)
  } catch (error) {
    throw new Error(`${enclosureErrorMessage(error)} Your original STEP file is preserved.`, { cause: error })
  }
}

async function addModel(
  { session, onImported }: ImportTarget,
  scene: AssemblyScene,
  item: MechanicalItem,
  file: Blob,
): Promise<void> {
  const data = await file.arrayBuffer()
  await scene.validate({ item, data })
  if (session.signal.aborted) return
  await session.core.writeFile(session.projectId, item.path, file)
  if (session.signal.aborted) return
  session.bytes.set(item.path, data)
  session.add(item)
  onImported(item.id)
}

/** The import as it stands, for the enclosure designer to fit boards into. */
export function importedCase({ view, scene }: AssemblySession, id: string): { item: MechanicalItem; stl: Blob } {
  const item = view.getState().items.find((candidate) => candidate.id === id)
  const shown = scene()
  if (!item || !shown) throw new Error('The enclosure workspace is still loading. Try again in a moment.')
  return { item, stl: shown.exportModelStl(id) }
}

const isFull = ({ view }: AssemblySession): boolean => view.getState().items.length >= MAX_ITEMS

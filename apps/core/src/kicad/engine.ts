import { join, posix } from 'node:path'
import { messageOf } from '@orvenix/common/message-of'
import { KICAD_PROJECT_PATH, KICAD_RULES_PATH, PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import type { Board } from '../projects/boards.ts'
import type { JobContext } from '../base/jobs.ts'
import { readManifest } from '../projects/projects.ts'
import { findKicad, type Kicad, kicadFailure, savedBy } from './installed.ts'
import { type KicadFolder, type KicadSources, withKicad } from './run.ts'

/** Which KiCad to use, and where to work with it. */
export interface KicadChoice {
  /** A folder of our own. */
  home: string
  /** The program that the settings name. */
  chosen: () => string | null
  /** How long people wait for KiCad before they are shown our own result. */
  patienceMs?: number
}

const PATIENCE_MS = 5000

/** Who has done the work, for reports and answers: "KiCad 9.0.2", or we ourselves. */
export interface Done<T> {
  result: T
  engine: string
  /** Why it wasn't the user's KiCad although there is one. */
  note?: string
}

export const BUILT_IN = 'built-in'

interface Work<T> {
  /** Shown as progress: "checks the board". */
  doing: string
  /** Files of the board as the answer will name them, so that KiCad works on the very same bytes. */
  files: KicadSources['files']
  byKicad: (at: KicadFolder) => Promise<T>
  byUs: (signal: AbortSignal) => Promise<T>
  /** Shows our own result while KiCad, whose takes its place, is still at work. */
  meanwhile?: (own: T, kicad: string) => Promise<unknown>
  /** Whether a version can do it at all. */
  needs?: (kicad: Kicad) => boolean
}

/** Has the user's own KiCad do something, and does it ourselves when there is none or when it fails. */
export async function withEngine<T>(
  { kicad: choice, board, signal, progress }: JobContext & { kicad: KicadChoice; board: Board },
  { doing, files, byKicad, byUs, meanwhile, needs = () => true }: Work<T>,
): Promise<Done<T>> {
  const kicad = await findKicad(choice.chosen())
  if (!kicad || !needs(kicad)) {
    const note = kicad ? undefined : kicadFailure(choice.chosen())
    return { result: await byUs(signal), engine: BUILT_IN, ...(note && { note }) }
  }
  const engine = `KiCad ${kicad.version}`
  const spare = new AbortController()
  let own: Promise<T> | undefined
  const ours = () => (own ??= byUs(AbortSignal.any([signal, spare.signal])))
  let shown: Promise<unknown> | undefined
  const showOurs = () => {
    // What goes wrong here goes wrong once more where our result is needed.
    shown = ours()
      .then((result) => meanwhile?.(result, engine))
      .catch(() => {})
  }
  let late: NodeJS.Timeout | undefined
  try {
    const sources = await kicadSources(board, files)
    const newer = savedBy(String(sources.files[PCB_PATH] ?? sources.files[SCHEMATIC_PATH]))
    if (newer && newer > kicad.major) {
      throw new Error(`${engine} is too old: this design was saved with KiCad ${newer}.`)
    }
    progress(0, `${engine}: ${doing}`)
    if (meanwhile) late = setTimeout(showOurs, choice.patienceMs ?? PATIENCE_MS)
    const result = await withKicad({ kicad, home: choice.home, signal }, sources, byKicad)
    spare.abort()
    return { result, engine }
  } catch (error) {
    signal.throwIfAborted()
    return { result: await ours(), engine: BUILT_IN, note: messageOf(error) }
  } finally {
    clearTimeout(late)
    // Nothing of ours may be written over what the caller saves now.
    await shown
  }
}

/** A board as it is saved now. An imported one has its libraries still where it came from. */
async function kicadSources(board: Board, read: KicadSources['files']): Promise<KicadSources> {
  const { project, directory, selection } = board
  const files = { ...read }
  for (const name of [PCB_PATH, KICAD_PROJECT_PATH, SCHEMATIC_PATH, KICAD_RULES_PATH]) {
    const source = files[name] === undefined ? await board.find(name) : undefined
    if (source) files[name] = source.data
  }
  const imported = selection ? undefined : (await readManifest(project.folder))?.importedBoard?.path
  const folders = [directory, ...(imported ? [posix.dirname(imported)] : [])]
  return {
    files,
    project: project.folder,
    folders: [...new Set(folders)].map((folder) => join(project.folder, folder)),
  }
}

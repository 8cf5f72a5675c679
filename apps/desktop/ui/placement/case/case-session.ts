/*
 * Keeps the state of the case dialog in a store and drives the tool behind it. Each run writes the
 * draft's board into the project, calls the tool on that file and turns the answer, or the
 * failure, into a view. Closing aborts the current controller, and whatever a run brings after
 * that is dropped; opening makes a new controller and asks for the status.
 */
import { messageOf } from '@orvenix/common/message-of'
import { createStore } from 'zustand/vanilla'
import type { CoreClient } from '../../../data/connection/client.ts'
import { offerDownload } from '../../kit/download.ts'
import { DEFAULT_ENCLOSURE_DRAFT, enclosureWishes, type PlacementEnclosureDraft } from './enclosure-draft.ts'
import {
  enclosureFailure,
  enclosureFromTool,
  enclosureWithSavedPreview,
  type PlacementEnclosureView,
} from './enclosure-view.ts'

/** The draft's board, from which the tool makes the case. Its files lie beside it. */
const SOURCE_PATH = 'placement/enclosure-source.kicad_pcb'
const CASE_NAME = 'placement-case'

export type CaseCore = Pick<CoreClient, 'callTool' | 'readFile' | 'readFileBlob' | 'writeFile'>

interface CaseState {
  /** Null before the first answer. */
  view: PlacementEnclosureView | null
  draft: PlacementEnclosureDraft
  isRunning: boolean
  /** The file that is being downloaded. */
  downloading: string | null
  error: string | null
}

interface Options {
  core: CaseCore
  projectId: string
  /** The text of the draft's board. */
  exportBoard: (signal: AbortSignal) => Promise<string>
}

/** One opening of the dialog in which a case is made for a draft. */
export function createCaseSession({ core, projectId, exportBoard }: Options) {
  const store = createStore<CaseState>(() => ({
    view: null,
    draft: DEFAULT_ENCLOSURE_DRAFT,
    isRunning: false,
    downloading: null,
    error: null,
  }))
  const state = store.getState
  const set = (change: Partial<CaseState>) => store.setState(change)
  let closing = new AbortController()
  // Exported by the first run that gets that far and reused by later ones, even after closing and
  // reopening. A failed export leaves it undefined, so the next run tries again.
  let board: string | undefined

  const read = (answer: unknown) =>
    enclosureWithSavedPreview(enclosureFromTool(answer), (path) => core.readFile(projectId, path))

  async function run(action: 'status' | 'generate' | 'check'): Promise<void> {
    if (state().isRunning) return
    const { signal } = closing
    // Bound to the signal of this run, so a late answer can't overwrite the state of a dialog that
    // was closed or opened again.
    const show = (change: Partial<CaseState>) => signal.aborted || set(change)
    set({ isRunning: true, error: null })
    try {
      board ??= await exportBoard(signal)
      signal.throwIfAborted()
      await core.writeFile(projectId, SOURCE_PATH, board)
      signal.throwIfAborted()
      const answer = await core.callTool('cad_enclosure', {
        projectId,
        action,
        boardPath: SOURCE_PATH,
        name: CASE_NAME,
        applyToCad: false,
        ...enclosureWishes(state().draft),
      })
      const view = await read(answer)
      // Only a status answer replaces the form by the saved settings; after the other actions the
      // user's typing stays.
      show({ view, ...(action === 'status' && { draft: view.draft }) })
    } catch (failure) {
      // A failed call may still carry a full answer, which is then shown as a view instead of an
      // error.
      const { result, message } = enclosureFailure(failure)
      if (result)
        await read(result).then(
          (view) => show({ view }),
          (error) => show({ error: messageOf(error) }),
        )
      else show({ error: message || messageOf(failure) })
    }
    show({ isRunning: false })
  }

  return {
    store,
    open: () => {
      closing = new AbortController()
      void run('status')
    },
    close: () => {
      // The aborted run no longer clears isRunning itself, and while it is set the next open()
      // would do nothing.
      closing.abort()
      set({ isRunning: false })
    },
    run,
    edit: (change: Partial<PlacementEnclosureDraft>) => set({ draft: { ...state().draft, ...change } }),
    async download(path: string): Promise<void> {
      if (state().downloading !== null) return
      set({ downloading: path, error: null })
      try {
        offerDownload(await core.readFileBlob(projectId, path), path.split('/').at(-1)!)
      } catch (error) {
        set({ error: messageOf(error) })
      }
      set({ downloading: null })
    },
  }
}

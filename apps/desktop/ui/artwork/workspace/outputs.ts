/*
 * Turns the artwork on the screen into things that last: a saved record in a project, downloaded
 * files, an export inside the project, or a new project of its own. Every way out except the local
 * package runs through `perform`, which holds `busy` and shows what goes wrong. The entry points
 * check the state first and then hand over the image they found, so the work goes on with that
 * image even if another is loaded meanwhile.
 */
import { messageOf } from '@orvenix/common/message-of'
import { acceptedResult } from '../../../data/inspections/tool-reply.ts'
import { offerDownload } from '../../kit/download.ts'
import { basename } from '../../kit/file-kinds.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { ArtGrayImage } from '@orvenix/model/artwork/artwork'
import type { BoardArtDraft } from '../geometry/draft-file.ts'
import type { RawArtOptions } from '@orvenix/model/artwork/options'
import { artImageName } from '../geometry/package/art-png.ts'
import { artworkSessions } from './artwork-sessions.ts'
import { artOptions, draftSettings, draftSignature, draftView, hasCertainBoard } from './artwork-state.ts'
import type { ArtworkWorkspace } from './artwork-workspace.ts'
import type { ArtworkDesk } from './desk.ts'
import { artDraftStore } from './draft-store.ts'
import { buildSketchPngFile } from './image-intake.ts'
import { makeOutput } from './make-output.ts'
import { ArtworkChangedError, saveBoardArtwork } from './saved-artwork.ts'

const NO_BOARD = 'Could not create artwork board.'
const LONGEST_PROJECT_NAME = 80

type Outputs = Pick<ArtworkWorkspace, 'saveDraft' | 'downloadLocal' | 'downloadImage' | 'saveExport' | 'newProject'>

/** What the user gets out of an artwork. */
export function createOutputs(desk: ArtworkDesk, draft: () => BoardArtDraft): Outputs {
  const { core, projectId, view, set, drafts, runTool, refreshProject, watchLoads } = desk
  const state = view.getState

  /** One operation at a time. What it throws is shown. */
  async function perform(operation: () => Promise<void>): Promise<void> {
    // The guards of the callers read `busy`, so it has to be set before the first await of the
    // operation.
    set({ busy: true, error: null })
    try {
      await operation()
    } catch (error) {
      set({ error: messageOf(error) })
    }
    // Reached after a failure too, since the catch doesn't throw again. `exportingImage` is
    // cleared for `downloadImage`, which sets it before it comes here.
    set({ busy: false, exportingImage: false })
  }

  async function exportToProject(id: string, image: ArtGrayImage, options: RawArtOptions): Promise<void> {
    // Both files are made before either is written, so a failure of the worker leaves the export
    // in the project as it was.
    const { zip, previewSvg } = await makeOutput('package', image, options)
    await core.writeFile(id, 'board-art/artwork.zip', zip)
    await core.writeFile(id, 'board-art/preview.svg', previewSvg)
  }

  /** Saves the artwork as it is now; what is changed meanwhile is saved the next time. */
  async function save(image: Blob, name: string): Promise<void> {
    // Remembered from before the save, to tell later whether the user is still in the same thread.
    const { activeThreadId } = useUiStore.getState()
    // Settings, view and signature are taken together before the first await. Thus the signature
    // that is kept as `savedSettings` belongs to what is written, not to what the user has changed
    // since.
    const settings = structuredClone(draftSettings(state()))
    const shown = draftView(state())
    const savedSettings = draftSignature(state())
    const { savedBoardPreview: boardPreview } = state()
    const session = { image, name, settings, view: shown, boardPreview }
    // An artwork outside a project gets one made for it. A second try after a failed save finds
    // `draftDestination` and uses the same project instead of making another.
    const owner = projectId ?? state().draftDestination ?? (await core.createProject('Artwork draft')).id
    if (projectId === null) {
      set({ draftDestination: owner })
      // Kept before the save is tried, so the session already knows its pending project if the
      // save fails.
      const unsaved = { baseText: null, savedImage: null, savedSettings: null, pendingProjectId: owner }
      artworkSessions.set(core.baseUrl, null, { ...session, ...unsaved })
    }

    const order = { client: core, projectId: owner, image, name, settings, view: shown }
    const { text: baseText } = await saveBoardArtwork({ ...order, expectedText: state().baseText }).catch(
      (error: unknown) => {
        if (!(error instanceof ArtworkChangedError)) throw error
        set({ baseText: error.savedText }) // the user knows of it now, and may replace it the next time
        if (!error.isOwn) throw error
        // Tried again just once, against the text found now. If that has changed as well, the
        // error goes to the caller.
        return saveBoardArtwork({ ...order, expectedText: error.savedText })
      },
    )
    const saved = { baseText, savedImage: image, savedSettings }
    artworkSessions.set(core.baseUrl, owner, { ...session, ...saved })
    refreshProject(owner)
    if (projectId !== null) {
      // Older drafts are forgotten only once the record has been written and read back; a failed
      // save throws before this.
      await drafts.forgetOlder()
      const message = 'Image and settings saved to this project. Circuit files are unchanged.'
      return set({ ...saved, hasOlderChanges: false, note: { title: 'Artwork saved', message } })
    }
    const ui = useUiStore.getState()
    // The new project takes over the screen only if the user hasn't gone to another thread during
    // the save.
    if (ui.activeThreadId === activeThreadId) ui.adoptSketchProject(owner)
    // The store is read afresh, since `ui` was taken before the adoption. If the project is active
    // now, its own session replaces the one without a project, which is removed.
    if (useUiStore.getState().activeProjectId === owner) {
      artworkSessions.remove(core.baseUrl, null)
      return ui.setBoardTab('art')
    }
    const place = await core.getProject(owner).then(
      ({ name }) => `the project “${name}”`,
      () => 'a project of their own', // they are saved, whatever it is called
    )
    const message = `Image and settings are in ${place}. Open it from Home to go on there.`
    // The user stays where they are, so the note has to say where the artwork went.
    set({ ...saved, madeProject: owner, note: { title: 'Artwork saved', message, persistent: true } })
  }

  async function makeProject(image: ArtGrayImage): Promise<void> {
    // Taken before the first await, so that a load begun while the project is being made is
    // noticed at the end.
    const isSame = watchLoads()
    const { sourceName, colorMode } = state()
    const options = artOptions(state())
    const name = sourceName === null ? 'Board art' : `Art ${basename(sourceName)}`
    // Of a long file name at most 76 characters remain, as “Art ” takes four of the 80. Trimming
    // comes after the cut because the cut can leave a space at the end.
    const project = await core.createProject(name.slice(0, LONGEST_PROJECT_NAME).trim())
    const copy = artDraftStore(core, project.id)
    copy.stage(draft())
    // The draft is saved first, so the new project holds the artwork even if the export or the
    // tool fails afterwards.
    await copy.save()
    await exportToProject(project.id, image, options)
    // Only artwork in one colour is handed to the board tool; in multicolour the project gets the
    // draft and the export alone.
    if (colorMode === 'monotone') {
      const sketch = await buildSketchPngFile(image, sourceName)
      const { path } = await core.uploadSketch(project.id, sketch, sketch.name)
      // The tool gets the path without its leading slash: “/a/b.png” becomes “a/b.png”.
      const run = await runTool('silk_art', { ...options, projectId: project.id, image: path.replace(/^\//, '') })
      // A run can fail by its status, or end with a result that `acceptedResult` checks; both lead
      // to the error that `perform` shows.
      if (run.status === 'failed') throw new Error(run.error || NO_BOARD)
      acceptedResult(run.result, NO_BOARD)
    }
    refreshProject(project.id)
    // The project exists and is listed, but the user has moved on to another artwork and isn't
    // taken away from it.
    if (!isSame()) return
    const { setActiveProject, setBoardTab } = useUiStore.getState()
    // When the switch is declined, the note tells where to find the project.
    if (setActiveProject(project.id)) return setBoardTab('art')
    const message = `Created ${project.name}. Open it from Home; the current project is unchanged.`
    set({ madeProject: project.id, note: { title: 'Art project created', message, persistent: true } })
  }

  return {
    async saveDraft() {
      const { gray, sourceImage, sourceName, busy, loading, converting, restoreFailed, project } = state()
      if (!gray || !sourceImage || !sourceName || busy || loading || converting || restoreFailed) return
      // Within a project, nothing is saved until `hasCertainBoard` accepts the project's board.
      if (projectId !== null && !hasCertainBoard(project)) return
      set({ note: null })
      await perform(() =>
        save(sourceImage, sourceName).catch((error: unknown) => {
          // After a failed save it is uncertain what the project holds, so nothing is marked as
          // saved. The error is thrown on for `perform` to show.
          set({ savedImage: null, savedSettings: null })
          throw error
        }),
      )
    },
    async downloadLocal() {
      const { gray, colorMode } = state()
      if (!gray) return
      try {
        const { zip } = await makeOutput('package', gray, artOptions(state()))
        const name = colorMode === 'multicolor' ? 'tallvine-color-art-reference.zip' : 'tallvine-board-art.zip'
        offerDownload(zip, name)
      } catch (error) {
        set({ error: messageOf(error) })
      }
    },
    async downloadImage() {
      const { gray, busy, sourceName } = state()
      if (!gray || busy) return
      set({ exportingImage: true })
      await perform(async () => {
        offerDownload(await makeOutput('picture', gray, artOptions(state())), artImageName(sourceName))
      })
    },
    async saveExport() {
      const { gray, busy, hydrated, restoreFailed } = state()
      if (projectId === null || !gray || busy || !hydrated || restoreFailed) return
      await perform(async () => {
        drafts.stage(draft())
        // If the draft can't be saved the export isn't begun, so the exported files don't run
        // ahead of the draft.
        await drafts.save()
        await exportToProject(projectId, gray, artOptions(state()))
        refreshProject(projectId)
        const message = 'Saved board-art/artwork.zip and preview.svg. The circuit board is unchanged.'
        set({ note: { title: 'Artwork export saved', message } })
      })
    },
    async newProject() {
      const { gray, busy, hydrated } = state()
      if (gray && !busy && hydrated) await perform(() => makeProject(gray))
    },
  }
}

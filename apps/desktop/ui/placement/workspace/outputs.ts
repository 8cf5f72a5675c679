/*
 * Takes a draft's layout out of the editor: as a saved draft, a download, an exported board or a
 * project of its own. Saving, exporting and copying run through `perform`, which shows progress
 * and failures, and they refresh the project after they have written. A working copy takes two
 * steps: `exportPcb` records what it wrote in `exported`, and `continueCopy` builds the copy from
 * that record under the name that `nameCopy` proposed.
 */
import { messageOf } from '@orvenix/common/message-of'
import { captureAssemblySourceSelection } from '../../../data/inspections/assembly.ts'
import { sha256Text } from '../../../data/inspections/digests.ts'
import { offerDownload } from '../../kit/download.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { encodePlacementDraft } from '../drafts/placement-draft.ts'
import { lateFailures } from '../drafts/late-failures.ts'
import { saveDraft } from '../drafts/save-draft.ts'
import { createPlacementWorkingCopy, MAX_COPY_NAME } from '../drafts/working-copy.ts'
import type { Desk } from './desk.ts'
import { isBlocked } from './workspace-state.ts'

const SAVED = 'Layout saved. The original PCB is unchanged; create a PCB copy when you are ready to route this layout.'
const NO_MEMBER =
  'Working copy created, but its member source could not be verified. Open the new project from Home to inspect it.'
const NOT_OPENED = 'Working copy is ready. Close the current project and open it from Home to continue.'

/** What a draft leaves behind in projects and on the user's disk. */
export function createOutputs({ core, baseline, canvas, draft, run, view, set, perform }: Desk) {
  const { projectId, sourceId } = baseline
  const state = view.getState

  /** Proposes a name for the working copy, and asks for it. */
  function nameCopy(): void {
    const { project, history } = state()
    // An empty project name falls back to the name of the session, and without both only the
    // suffix is left. A long name may lose part of the suffix to the limit.
    const name = project?.name || history?.present.name || ''
    set({ dialog: 'copy', copyName: `${name} — placement copy`.slice(0, MAX_COPY_NAME) })
  }

  return {
    nameCopy,

    async save(): Promise<void> {
      if (!state().history || isBlocked(state())) return
      // The closing full stop of the message is dropped, as the sentence adds its own: "Disk
      // full." becomes "Layout was not saved: Disk full. Your edits are still here."
      const failureText = (error: unknown) =>
        `Layout was not saved: ${messageOf(error).replace(/\.$/, '')}. Your edits are still here.`
      const save = async (signal: AbortSignal) => {
        await saveDraft(core, baseline, draft)
        core.refreshProject(projectId)
        // The layout is written by now even if the screen has gone, so the project is refreshed in
        // any case and only the notice is held back.
        if (!signal.aborted) set({ notice: SAVED })
      }
      await perform('Saving layout…', save, failureText)
    },

    downloadSession(): void {
      // Does not ask whether the draft is blocked: it changes nothing, so the layout can be
      // downloaded even while a preview is open.
      const { history } = state()
      if (!history) return
      const pieces = encodePlacementDraft(baseline, history.present)
      offerDownload(new Blob(pieces, { type: 'application/json' }), `${history.present.name}.placement.json`)
    },

    async exportPcb(): Promise<void> {
      const { history } = state()
      if (!history || isBlocked(state())) return
      // Session and revision are taken together before the wait, so `exported` names exactly the
      // state that was written.
      const { present: session, revision } = history
      const exportBoard = async (signal: AbortSignal) => {
        const { text } = await run({ kind: 'export', session }, signal)
        // Up to here giving up leaves no file behind. Once the file is written it is recorded even
        // after an abort, and only what the screen would show is left out.
        signal.throwIfAborted()
        const path = exportPath(session.name)
        await core.writeFile(projectId, path, text)
        const sha256 = await sha256Text(text)
        const { w: widthMm, h: heightMm } = session.board
        draft.state.setState({ exported: { path, sha256, revision, widthMm, heightMm } })
        core.refreshProject(projectId)
        if (signal.aborted) return
        set({
          dialog: null,
          inspector: 'review',
          inspectorOpen: true,
          notice: `Exported ${path}. Tracks, vias and zones were removed; route and run DRC before manufacturing.`,
        })
        if (canvas) nameCopy()
      }
      await perform('Exporting copy…', exportBoard, (error) => `Export failed: ${messageOf(error)}`)
    },

    async continueCopy(): Promise<void> {
      const { exported: candidate, copyName: name } = state()
      // Needs an earlier export, and a name that is more than spaces.
      if (!candidate || isBlocked(state()) || !name.trim()) return
      await perform('Preparing working copy…', async (signal) => {
        const onProgress = (done: number, total: number) =>
          signal.aborted || set({ busy: `Copying source files ${done} of ${total}…` })
        try {
          const copy = await createPlacementWorkingCopy(core, { source: baseline, candidate, name, onProgress })
          core.refreshProject(projectId)
          await openCopy(copy.id, signal)
        } catch (error) {
          // Whoever saves the board meanwhile has this screen replaced by another one.
          if (signal.aborted) lateFailures.add(draft.board, messageOf(error))
          else set({ dialog: null })
          // `perform` shows the message while its signal is live and drops it after an abort. That
          // is why an aborted copy leaves its message in `lateFailures` for the next screen.
          throw error
        }
      })
    },
  }

  async function openCopy(copyId: string, signal: AbortSignal): Promise<void> {
    const boards = await core.inspectBoardSources(copyId)
    const member = sourceId ? captureAssemblySourceSelection(boards, sourceId) : null
    // Thrown before the current project is closed, so the user stays where they are although the
    // copy exists.
    if (sourceId && !member) throw new Error(NO_MEMBER)
    // Whoever has gone on to something else is not pulled into the copy.
    if (signal.aborted || !isActiveProject(projectId)) return
    const ui = useUiStore.getState()
    if (!ui.closeProject() || !ui.setActiveProject(copyId)) throw new Error(NOT_OPENED)
    if (member) ui.setAssemblyBoard(member)
    ui.setBoardTab('cinema')
  }
}

/** Each export is a file of its own. */
function exportPath(name: string): string {
  // "Timer v2" becomes "Timer_v2", and an empty name becomes "board". The time in the path tells
  // exports of the same name apart.
  const safe = name.replace(/[^A-Za-z0-9_-]/g, '_').slice(0, 60) || 'board'
  return `placement/${safe}-${Date.now()}-unrouted.kicad_pcb`
}

/*
 * Fills a draft with a session, always by way of a `load` job. `restore` comes first and takes the
 * copy on this device, the saved draft or the plain board; when it ends with the plain board,
 * `goOn` looks for an arrangement made on an earlier revision. `load` adds a chosen file to the
 * history as a step, and `follow` uses it when the saved layout has changed elsewhere. They share
 * the draft's history and known files, and `seenLayout`, which `restore` sets and `follow`
 * compares.
 */
import type { ProjectDetail } from '@orvenix/model/projects'
import { fileText } from '../../../data/connection/file-text.ts'
import { sha256Blob } from '../../../data/inspections/digests.ts'
import { fileVersion } from '../../../data/inspections/file-version.ts'
import { isDirty } from '../drafts/draft-state.ts'
import {
  decodePlacementDraft,
  DEVICE_PLACEMENT_RECOVERY,
  fileNameOf,
  isJson,
  restorePlacement,
  withoutDraft,
} from '../drafts/placement-draft.ts'
import { placementSourceDraftPath } from '../drafts/placement-source.ts'
import { carryOver } from '../drafts/carry-over.ts'
import { placementDrafts } from '../drafts/kept-drafts.ts'
import { copiedText } from '../drafts/recovery.ts'
import { savedLayout } from '../drafts/save-draft.ts'
import { copySession, MAX_PLACEMENT_BYTES, type PlacementSession } from '../geometry/board/session.ts'
import { EMPTY_ANALYSIS } from '../geometry/moves/results.ts'
import type { Desk } from './desk.ts'
import { commitPlacement, type PlacementHistory, placementHistory } from './history.ts'
import { isBlocked } from './workspace-state.ts'

const CHANGED = 'The saved PCB changed while opening this draft. Reopen Placement to inspect the current source.'
const ANOTHER_BOARD = 'This is a different PCB. Open that board in its project before starting a placement draft.'
const TOO_LARGE = 'Choose a board or session smaller than 20 MB.'

const CARRIED_OVER =
  'The saved PCB has changed. Your arrangement was carried over to it, with the footprints and values that you have changed where they still fit. Check and save the layout, or undo to have the PCB as it is.'
const EARLIER_LAYOUT = 'The saved PCB has changed since your last saved layout. Redo to carry that layout over to it.'
const RESTORED = 'Saved placement draft restored.'
const RECOVERED = 'Recovered your placement edits from this device.'
const OTHER_EDITS =
  'This device has other edits that were never saved. Redo to see them; your next save lets go of them.'

/** How a draft gets its content. */
export function createOpening({ core, baseline, canvas, draft, run, view, set, fit, perform }: Desk) {
  const { projectId } = baseline
  const draftPath = placementSourceDraftPath(baseline)
  // Version of the saved layout that was last looked at. It keeps `follow` from reading the same
  // version again whenever something else in the project changes.
  let seenLayout = ''
  const opened = async (text: string, name: string, signal: AbortSignal) =>
    (await run({ kind: 'load', text, name }, signal)).session

  async function readBoard(): Promise<string> {
    const file = await core.readFileBlob(projectId, baseline.path)
    // A draft belongs to one revision of the board. Content with another digest is refused, as it
    // would otherwise be arranged under the wrong revision.
    if ((await sha256Blob(file)) !== baseline.sha256) throw new Error(CHANGED)
    return fileText(await file.arrayBuffer())
  }

  /** The layout on which the user was working when the board was saved elsewhere, also before a crash. */
  async function earlierLayout(signal: AbortSignal) {
    // A draft that this page still has in memory is preferred to a copy on the device. Whoever
    // gets the layout calls `end` when the old draft or copy is no longer needed.
    const earlier = placementDrafts.takeEarlier(core.baseUrl, baseline)
    const layout = earlier?.state.getState().history?.present
    if (layout) return { layout, end: () => earlier.copy.end() }
    const found = await draft.copy.find(null, draft.isOtherRevision)
    if (!found) return null
    try {
      const text = withoutDraft(await copiedText(found.value))
      return {
        layout: await opened(text, DEVICE_PLACEMENT_RECOVERY, signal),
        end: () => draft.copy.remove(found),
      }
    } catch {
      // When the work was given up, the failure says nothing about the copy, so it is neither put
      // aside nor reported.
      if (signal.aborted) return null
      draft.aside.add(found)
      set({ error: notRestored(['device recovery'], baseline.path) })
      return null
    }
  }

  // Carries the earlier arrangement over as a step on top of the plain board, so undo leads back
  // to the board as it is. If R1 was moved from 110 to 115 and C1 now stands at 131 in the saved
  // board, the step has R1 at 115 and C1 at 131.
  async function goOn(files: ProjectDetail['files'], signal: AbortSignal): Promise<void> {
    const earlier = await earlierLayout(signal)
    const { history } = draft.state.getState()
    if (!history || signal.aborted) return
    if (!earlier) return offerSaved(history, files, signal)
    const session = copySession(history.present)
    if (!carryOver(earlier.layout, session)) return void earlier.end()
    draft.state.setState({ history: commitPlacement(history, session) })
    set({ notice: CARRIED_OVER })
    // The earlier copy may go only after the new one is written. In the other order, a crash in
    // between would lose the arrangement.
    if (await draft.copy.flush()) await earlier.end()
  }

  /** The last layout that was saved of the board in an earlier revision waits as a step that can be redone. */
  async function offerSaved(history: PlacementHistory, files: ProjectDetail['files'], signal: AbortSignal) {
    // Finds paths that differ from this draft's path only where the digest stands. With the digest
    // AAAA, `x-AAAA.json` gives `x-` and `.json`: `x-BBBB.json` fits, while `x-BBBB-2.json` is too
    // long.
    const [before = '', after = ''] = draftPath.split(baseline.sha256)
    const [last] = files
      .filter(({ path }) => path.startsWith(before) && path.endsWith(after) && path.length === draftPath.length)
      .toSorted((one, other) => Date.parse(other.mtime) - Date.parse(one.mtime))
    // Steps that can be redone already are not pushed out by this offer.
    if (!last || history.future.length > 0) return
    const session = copySession(history.present)
    const reading = core.readFile(projectId, last.path).then((text) => opened(withoutDraft(text), last.path, signal))
    const layout = await reading.catch(() => null) // nobody has asked for it
    if (!layout || signal.aborted || !carryOver(layout, session)) return
    // Present state and revision stay the same, so the draft still counts as unchanged until the
    // user redoes the step.
    draft.state.setState({ history: { ...history, future: [session] } })
    set({ notice: EARLIER_LAYOUT })
  }

  /** Opens a file of the project, or one from outside under its name. */
  const load = (path: string, file?: File): Promise<void> =>
    perform('Opening board…', async (signal) => {
      const isDraft = path === draftPath && !file
      // The size is checked before a project file is read. A file that the project does not list
      // counts as 0 and passes.
      const size = file?.size ?? view.getState().project?.files.find((entry) => entry.path === path)?.size ?? 0
      if (size > MAX_PLACEMENT_BYTES) throw new Error(TOO_LARGE)
      const bytes = file ?? (await core.readFileBlob(projectId, path))
      let text = fileText(await bytes.arrayBuffer())
      // Outside the canvas layout a file is not held to the baseline, so other boards can be
      // opened. In the canvas layout JSON is decoded against the baseline, and a board from
      // outside needs the digest of the baseline, which a renamed copy of it has.
      if (!canvas || (path === baseline.path && !file)) text = withoutDraft(text)
      else if (isJson(text)) text = decodePlacementDraft(text, baseline)
      else if ((await sha256Blob(bytes)) !== baseline.sha256) throw new Error(ANOTHER_BOARD)
      const session = await opened(text, fileNameOf(path), signal)
      const digest = await sha256Blob(bytes)
      // Nothing below waits any more. So a load that was given up leaves the draft untouched, and
      // one that gets past this line is carried out completely.
      signal.throwIfAborted()

      if (isDraft) draft.knownFiles.add(digest)
      const { history } = draft.state.getState()
      const next = history ? commitPlacement(history, session) : placementHistory(session)
      set({ selection: [], preview: null, analysis: EMPTY_ANALYSIS, source: path, net: 'off' })
      // A loaded draft file counts as saved: at revision 3 the load makes revision 4, and
      // `savedRevision` becomes 4 too. Revisions start at 0, so -1 matches none and other files
      // count as unsaved.
      draft.state.setState({ history: next, savedRevision: isDraft ? next.revision : -1 })
      fit()
      set({ notice: isDraft ? RESTORED : 'Working in a draft. Your source board is unchanged.' })
    })

  return {
    /** Opens what the user had last: the copy on this device, the saved draft or the board itself. */
    restore: ({ files }: ProjectDetail): Promise<void> =>
      perform('Restoring placement…', async (signal) => {
        const parse = async (text: string, name: string) => {
          const isBoard = name === fileNameOf(baseline.path)
          return opened(isBoard ? text : decodePlacementDraft(text, baseline), name, signal)
        }
        seenLayout = fileVersion(files, draftPath)
        const isSaved = seenLayout !== ''
        const saved = isSaved ? await savedLayout(core, baseline) : null
        // Started once and awaited twice, for the recovery and again below to decide what becomes
        // of the copy.
        const finding = draft.copy.find(saved)
        const restored = await restorePlacement({
          recovery: async () => {
            const copy = await finding
            return copy?.isCurrent ? copiedText(copy.value) : null
          },
          paths: isSaved ? [draftPath, baseline.path] : [baseline.path],
          read: (path) => (path === baseline.path ? readBoard() : core.readFile(projectId, path)),
          parse,
          signal,
        })
        if (!restored) return
        const { session, source, skipped } = restored
        const isRecovered = source === DEVICE_PLACEMENT_RECOVERY
        const copy = await finding.catch(() => null)
        const older: PlacementSession[] = []
        // A copy that is not current is never shown in place of the saved state. If it can be
        // opened it waits as a redo step, otherwise it is named among what was skipped.
        if (copy && !copy.isCurrent) {
          const opening = copiedText(copy.value).then((text) => parse(text, DEVICE_PLACEMENT_RECOVERY))
          await opening.then(
            (layout) => older.push(layout),
            () => skipped.push('device recovery'),
          )
          signal.throwIfAborted()
        }
        if (copy && isRecovered) draft.copy.takeOver(copy)
        else if (copy) draft.aside.add(copy)
        // Only a layout that was taken into account becomes known. One that could not be restored
        // stays unknown.
        if (isRecovered || source === draftPath) draft.knownFiles.add(saved)
        const restoredFrom = isRecovered ? RECOVERED : source === draftPath ? RESTORED : ''
        const notices = [skipped.length > 0 ? '' : restoredFrom, older.length > 0 ? OTHER_EDITS : ''].filter(Boolean)
        set({
          source,
          error: skipped.length > 0 ? notRestored(skipped, source) : null,
          notice: notices.join(' ') || null,
        })
        // The older edits wait as a step that can be redone: nothing saved is replaced unasked.
        const history = { ...placementHistory(session), future: older }
        // Recovered edits were never saved, so at revision 0 they must count as changed.
        // Everything else starts unchanged.
        draft.state.setState({ history, savedRevision: isRecovered ? -1 : 0 })
        fit()
        // Any other source already belongs to this revision of the board, so there is nothing to
        // carry over.
        if (source === baseline.path) await goOn(files, signal)
      }),

    load,

    /** Another window has saved a layout: as long as nothing is changed here, this one shows the same. */
    async follow({ files }: ProjectDetail): Promise<void> {
      // Asked before and after the wait below, because the user may begin an edit while the saved
      // layout is being read.
      const isIdle = () => !isDirty(view.getState()) && !isBlocked(view.getState())
      const version = fileVersion(files, draftPath)
      if (version === seenLayout || !isIdle()) return
      const before = seenLayout
      // Set before the wait, so that another call with the same version returns at once instead of
      // loading it twice.
      seenLayout = version
      const saved = await savedLayout(core, baseline).catch(() => undefined)
      if (saved === undefined) seenLayout = before // nobody could look: the next change of the project leads here again
      else if (!draft.knownFiles.has(saved) && isIdle()) await load(draftPath)
    },
  }
}

const notRestored = (skipped: readonly string[], source: string) =>
  `Could not restore ${skipped.join(', ')}. Opened ${source} instead.`

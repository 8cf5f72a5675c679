/*
 * Gives four different editors the same small face, so that one test can change, save and recover
 * work in any of them. Each entry opens its editor on a project, waits until it has loaded, and
 * maps one number of its state to `change` and `shown`. `openEditor` picks the entry by name and
 * can first make the client's writes fail.
 */
import { placementCore } from '../apps/desktop/data/accessors/placement.ts'
import { CoreClient } from '../apps/desktop/data/connection/client.ts'
import { sha256Blob } from '../apps/desktop/data/inspections/digests.ts'
import { createArtworkWorkspace } from '../apps/desktop/ui/artwork/workspace/create-workspace.ts'
import { createEnclosureDesigner } from '../apps/desktop/ui/enclosure/design/designer.ts'
import { runPlacementJob } from '../apps/desktop/ui/placement/geometry/moves/run-job.ts'
import { createPlacementController } from '../apps/desktop/ui/placement/workspace/create-controller.ts'
import type { RunJob } from '../apps/desktop/ui/placement/workspace/desk.ts'
import { KeptDraft } from '../apps/desktop/ui/projects/sketches/kept-draft.ts'
import { sceneTools } from '../apps/desktop/ui/projects/sketches/scene-tools.ts'
import { SCENE_TYPE, sketchRecoveryKey } from '../apps/desktop/ui/projects/sketches/sketch-files.ts'
import type { TestCore } from './core-process.ts'

/** Something that is edited, reduced to one number. */
interface OpenEditor {
  change: (value: number) => unknown
  shown: () => number | undefined
  save: () => Promise<unknown>
  /** Takes up the unsaved work that is offered, in place of what was saved since. */
  takeUp: () => Promise<unknown>
}

type Editor = (client: CoreClient, projectId: string) => Promise<OpenEditor>

interface Store<State> {
  getState: () => State
  subscribe: (listener: () => void) => () => void
}

/** Vitest's own functions work in its window only. */
const until = <State>({ getState, subscribe }: Store<State>, isReached: (state: State) => boolean) =>
  new Promise<void>((resolve) => {
    const look = () => {
      if (!isReached(getState())) return
      stop()
      resolve()
    }
    const stop = subscribe(look)
    // The state may be reached already, and then no further change might come to wake the
    // listener. There is no time limit here: a state that is never reached leaves the promise
    // pending until the test times out.
    look()
  })

const path = 'board.kicad_pcb'

const placement: Editor = async (client, projectId) => {
  // The digest of the file as it is saved now tells the controller which version the draft starts
  // from.
  const sha256 = await sha256Blob(await client.readFileBlob(projectId, path))
  // The job runs right here on a deep copy, so it can't alter objects that the controller still
  // holds.
  const run: RunJob = async (job) => runPlacementJob(structuredClone(job))
  const core = placementCore(client, () => {})
  const baseline = { projectId, path, sha256 }
  const draft = createPlacementController({ core, baseline, canvas: true, run, examples: async () => [] })
  const state = draft.view.getState
  draft.open()
  draft.setProject(await client.getProject(projectId))
  // Not being busy isn't enough, as `shown` and `change` need the parts that come with the
  // history.
  await until(draft.view, ({ busy, history }) => !busy && history !== null)
  return {
    change: (x) => draft.change(({ parts }) => void Object.assign(parts[0]!, { x })),
    shown: () => state().history?.present.parts[0]?.x,
    save: draft.save,
    // The placement editor offers its unsaved work as a step to redo.
    takeUp: async () => draft.redo(),
  }
}

const enclosure: Editor = async (core, projectId) => {
  const designer = createEnclosureDesigner({ core, projectId })
  const state = designer.view.getState
  designer.open()
  await until(designer.view, ({ busy, design }) => !busy && design !== null)
  return {
    change: (height) => designer.space('height', height),
    shown: () => state().design?.space.height,
    // Goes through `run`, with the text for the time it takes, instead of calling `designer.save`
    // directly.
    save: () => designer.run('Saving…', designer.save),
    takeUp: async () => designer.restoreDraft(),
  }
}

const artwork: Editor = async (core, projectId) => {
  // No tool runs here: whatever is asked for counts as done, with a null result.
  const runTool = async () => ({ status: 'done', result: null }) as const
  const workspace = createArtworkWorkspace({ core, projectId, runTool, refreshProject() {} })
  const state = workspace.view.getState
  // Artwork saves its draft by itself, so `save` below only waits for this state too.
  const rest = () => until(workspace.view, ({ hydrated, draftSaving }) => hydrated && !draftSaving)
  workspace.open()
  await rest()
  return {
    // Despite the name, the value counts thousandths: 400 sets a threshold of 0.4, which `shown`
    // turns back into 400.
    change: (percent) => workspace.set({ threshold: percent / 1000 }),
    shown: () => state().threshold * 1000,
    save: rest,
    takeUp: async () => {
      workspace.retryDraftSave()
      await rest()
    },
  }
}

const sketch: Editor = async ({ baseUrl }, projectId) => {
  // The memory is new each time, so a draft from an earlier opening can't come from there.
  const draft = new KeptDraft({
    memory: new Map(),
    loadTools: async () => sceneTools,
    currentKey: () => sketchRecoveryKey(baseUrl, projectId, null),
    onStatus() {},
  })
  // Recovery happens while opening, which is why `takeUp` has nothing left to do.
  await draft.recover()
  return {
    async change(x) {
      const elements = [{ type: 'ellipse', id: 'lens', x, y: 0, width: 10, height: 10 }]
      const scene = { type: 'excalidraw', version: 2, elements, appState: {}, files: {} }
      // The scene passes through the same loader as a file would, so the draft gets elements in
      // the form that the loader gives them.
      draft.changed(await sceneTools.loadScene(new Blob([JSON.stringify(scene)], { type: SCENE_TYPE })))
    },
    shown: () => draft.scene?.elements[0]?.x,
    save: () => draft.complete(),
    takeUp: async () => {},
  }
}

const editors = { placement, enclosure, artwork, sketch }

/** Opens a project in an editor. When the window is cut off, the core service takes nothing from it. */
export async function openEditor(name: keyof typeof editors, core: TestCore, projectId: string, isCutOff: boolean) {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  // Replaced on this client only, before the editor gets it. Reading still works, so the editor
  // can open, and other clients can go on writing. The sketch editor uses nothing but the client's
  // base URL, so for it the cut changes nothing.
  if (isCutOff) client.writeFile = () => Promise.reject(new Error('The core service is gone.'))
  return editors[name](client, projectId)
}

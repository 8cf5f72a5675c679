/*
 * Opens artwork workspaces on a running core service and draws a picture to use in them. `open`
 * first forgets the page's session for the project and then goes the way of `reopen`, which builds
 * a workspace, gives it the project, opens it and waits until it rests. Both resolve to a
 * workspace that has finished loading.
 */
import { vi } from 'vitest'
import { runTool } from '../apps/desktop/data/connection/run-tool.ts'
import { CoreClient } from '../apps/desktop/data/connection/client.ts'
import { artworkSessions } from '../apps/desktop/ui/artwork/workspace/artwork-sessions.ts'
import { INITIAL_STATE } from '../apps/desktop/ui/artwork/workspace/artwork-state.ts'
import { createArtworkWorkspace } from '../apps/desktop/ui/artwork/workspace/create-workspace.ts'
import type { ArtworkOptions } from '../apps/desktop/ui/artwork/workspace/desk.ts'
import type { TestCore } from './core-process.ts'

const PROJECT = { ...INITIAL_STATE.project, isSingleBoard: true }

/** A window in which artwork is opened, as if it were the first of its page. For tests that run in the browser. */
export function artworkWindow(core: TestCore, options: Partial<ArtworkOptions> = {}) {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  async function open(projectId: string | null) {
    // Without this, a session left by an earlier test with the same project would be taken up
    // again.
    artworkSessions.remove(core.url, projectId)
    return reopen(projectId)
  }
  /** With what the page remembers of it. */
  async function reopen(projectId: string | null) {
    // The test's options are spread last, so they replace any of these defaults.
    const workspace = createArtworkWorkspace({
      core: client,
      projectId,
      refreshProject: () => {},
      runTool: async (name, args) => ({ status: 'done', result: await runTool(client, name, args, 'stopped') }),
      ...options,
    })
    workspace.setProject(PROJECT)
    const close = workspace.open()
    const state = workspace.view.getState
    // All four flags have to be down in the same look, and the state is read afresh each time. It
    // rejects if that takes longer than Vitest's wait allows.
    const rest = () =>
      vi.waitUntil(() => {
        const { loading, converting, draftSaving, busy } = state()
        return !loading && !converting && !draftSaving && !busy
      })
    await rest()
    const hearOfDraft = (draftVersion: string) => workspace.setProject({ ...PROJECT, draftVersion })
    return { ...workspace, close, state, rest, hearOfDraft }
  }
  return { client, open, reopen }
}

/** A black square on white. */
export async function squarePicture(name = 'logo.png', size = 64): Promise<File> {
  const canvas = new OffscreenCanvas(size, size)
  const context = canvas.getContext('2d')!
  context.fillStyle = 'white'
  context.fillRect(0, 0, size, size)
  context.fillStyle = 'black'
  // With a size of 64 the square covers 16 to 48 on both axes, which leaves a white margin of 16
  // all round.
  context.fillRect(size / 4, size / 4, size / 2, size / 2)
  // The bytes are PNG whatever the name says.
  return new File([await canvas.convertToBlob()], name)
}

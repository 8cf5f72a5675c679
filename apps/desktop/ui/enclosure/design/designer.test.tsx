/*
 * Drives the designer without any screens against a running core service. The tests make a project
 * with one PCB, open one or more designers on it, call their operations and compare the state
 * afterwards. Several designers on one project play people who work on it at once, and they share
 * the browser's local storage, through which unsaved drafts pass from one to the next. Operations
 * go through `run`, which puts a failure into `error` instead of throwing it, so the tests look at
 * `error` rather than catch.
 */
import { expect, vi } from 'vitest'
import type { TestCore } from '../../../../../tests/core-process.ts'
import { PLACEMENT_BOARD } from '../../../../../tests/placement-board.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { enclosureRecoveryKey } from '../recovery/recovery-copy.ts'
import { build, makePreview } from './case-actions.ts'
import { createEnclosureDesigner } from './designer.ts'
import { ProjectFiles } from './project-files.ts'

async function boardToEnclose({ url, token }: TestCore) {
  const client = new CoreClient({ baseUrl: url, token })
  const { id } = await client.createProject('Timer')
  await client.writeFile(id, 'board.kicad_pcb', PLACEMENT_BOARD)
  return { client, id }
}

/**
 * `open` sets `busy` before it returns, and the end of loading sets off the fit check in the same
 * step in which `busy` is emptied. So there is no moment between the two at which this wait could
 * end too early.
 */
async function opened(core: CoreClient, projectId: string) {
  const designer = createEnclosureDesigner({ core, projectId })
  const close = designer.open()
  const state = designer.view.getState
  await vi.waitUntil(() => !state().busy && state().fitState !== 'Checking fit…')
  return { ...designer, state, close }
}

test('a design is checked, shown, built and saved, and nobody saves over another’s', async ({ core }) => {
  const { client, id } = await boardToEnclose(core)
  const designer = await opened(client, id)
  const other = await opened(client, id)
  const { state } = designer
  expect(state()).toMatchObject({ error: '', dirty: false, revision: null, fitState: 'Fit checked automatically' })

  // The report goes at once, with the preview and the old check; the next check starts only after
  // its delay.
  designer.space('height', 31)
  expect(state()).toMatchObject({ dirty: true, layoutChoice: 'keep', report: null })
  // Nothing was saved yet, so the default design that was loaded counts as the saved one. Undo
  // comes back to the same content, and the design is no longer dirty.
  designer.restoreHistory()
  expect(state()).toMatchObject({ dirty: false, notice: 'Undid: Interior dimensions' })
  designer.restoreHistory(true)

  // The layout choice isn't part of the design, so the history alone couldn't bring it back.
  // `takeLayout` notes 'ports' for the design it puts in: undo returns to 'ports', redo to 'keep'.
  designer.set({ layoutChoice: 'ports' })
  designer.takeLayout({ ...state().design!, confirmed: true }, 'Auto arrange boards')
  expect(state().layoutChoice).toBe('keep')
  designer.restoreHistory()
  expect(state().layoutChoice).toBe('ports')
  designer.restoreHistory(true)
  expect(state().layoutChoice).toBe('keep')

  await designer.run('Preparing preview…', () => makePreview(designer, 'keep', true))
  expect(state()).toMatchObject({ error: '', step: 'Review', preview: { verificationPending: false }, archive: null })
  // Applying saves the design too, as `dirty` shows. From here on `other` holds an outdated
  // revision, null, on which its own save is refused.
  await designer.run('Applying enclosure…', () => build(designer))
  expect(state()).toMatchObject({ error: '', archive: 'exports/enclosure.zip', dirty: false })

  // The save sends 49 and is refused. The saved height, 31, is loaded, and the draft that waits
  // has 50, the value at the time of the refusal, not the one that was sent.
  other.space('height', 49)
  const saving = other.run('Saving settings…', other.save)
  other.space('height', 50) // a field may be left only now
  await saving
  expect(other.state()).toMatchObject({
    error: expect.stringContaining('saved elsewhere') as string,
    design: { space: { height: 31 } },
    pendingRecovery: { design: { space: { height: 50 } } },
  })
  // Loading has also brought the current revision, so the restored draft can now be saved over it.
  other.restoreDraft()
  expect(other.state().error).toBe('')
  await other.run('Saving settings…', other.save)
  expect(other.state()).toMatchObject({ error: '', dirty: false, savedDesign: { space: { height: 50 } } })
  other.close()
  designer.close()
})

test('what wasn’t saved comes back, or waits when others have saved meanwhile', async ({ core }) => {
  const { client, id } = await boardToEnclose(core)
  const first = await opened(client, id)
  first.space('height', 33)
  // Closing writes out the copy that is still to be kept, so the next designer finds height 33.
  first.close()

  const second = await opened(client, id)
  expect(second.state()).toMatchObject({ dirty: true, design: { space: { height: 33 } }, pendingRecovery: null })
  second.close()

  const saving = await opened(client, id)
  // The draft is restored here as well, so this design has height 33, by which the end of the test
  // recognises it.
  const { design } = saving.state()
  saving.space('height', 44)
  await saving.run('Saving settings…', saving.save)
  saving.close()

  const { path } = await client.getProject(id)
  // Puts back a draft that was based on no saved design at all, though the project has one by now,
  // with height 44. Such a draft must wait for the user instead of replacing what others saved.
  const older = async () => {
    const text = JSON.stringify({ version: 1, design, baseRevision: null, savedAt: 1 })
    localStorage.setItem(enclosureRecoveryKey(client.baseUrl, id, path), text) // as earlier versions did
    return opened(client, id)
  }
  const waiting = await older()
  expect(waiting.state()).toMatchObject({ design: { space: { height: 44 } }, pendingRecovery: { baseRevision: null } })
  await waiting.useSavedVersion()
  waiting.close()
  expect((await opened(client, id)).state()).toMatchObject({ pendingRecovery: null, dirty: false })

  const last = await older()
  last.restoreDraft()
  // A draft from another revision comes back unconfirmed.
  expect(last.state()).toMatchObject({ design: { space: { height: 33 }, confirmed: false }, dirty: true })
  last.close()
})

test('the preview of a board that is saved elsewhere goes, and one that couldn’t be read is read again', async ({
  core,
}) => {
  const { client, id } = await boardToEnclose(core)
  const designer = await opened(client, id)
  const { state, view } = designer
  const files = new ProjectFiles(designer)
  const follow = async (readAt: number) => files.follow(await client.getProject(id), readAt)
  await follow(1)
  await designer.run('Preparing preview…', () => makePreview(designer, 'keep', true))
  await designer.run('Applying enclosure…', () => build(designer))
  await client.writeFile(id, 'board.kicad_pcb', PLACEMENT_BOARD) // saved without a change
  await follow(2)
  expect(state()).toMatchObject({ preview: {}, archive: 'exports/enclosure.zip' })

  const { pcbRevision } = state().board!
  // One more line break is enough for another revision of the PCB, and the preview and the built
  // file no longer hold.
  await client.writeFile(id, 'board.kicad_pcb', `${PLACEMENT_BOARD}\n`)
  await follow(3)
  expect(state()).toMatchObject({
    preview: null,
    archive: null,
    notice: 'The design changed. Preview again before applying.',
  })
  expect(state().board!.pcbRevision).not.toBe(pcbRevision)

  const other = await opened(client, id)
  other.space('height', 41)
  await other.run('Saving settings…', other.save)
  // Unsaved work isn't replaced by what is saved elsewhere: 55 stays, not 41. Once it is undone,
  // the next design that is saved elsewhere, with 42, is taken.
  designer.space('height', 55)
  await follow(4)
  expect(state()).toMatchObject({ design: { space: { height: 55 } }, dirty: true })
  designer.restoreHistory()
  other.space('height', 42)
  await other.run('Saving settings…', other.save)
  other.close()
  await follow(5)
  expect(state()).toMatchObject({ design: { space: { height: 42 } }, dirty: false })

  // The state as a failed loading leaves it: no design, and an error.
  view.setState({ design: null, error: 'Could not connect.' })
  await follow(6)
  expect(state()).toMatchObject({ design: { version: 1 }, error: '' })
  designer.close()
})

/*
 * Drives the artwork workspace as a user would, against a running core service. Each further
 * artworkWindow on the same core plays another window, while reopen comes back within the same
 * one. Two things are kept apart throughout: the draft, which follows edits by itself, and the
 * saved artwork record, which is written by saveDraft and is what isDraftSaved compares with. Most
 * tests edit, wait with rest until the work has settled, and then look at the state, at the
 * project's files, or at what a newly opened window finds.
 */
import { BOARD_ARTWORK_PATH } from '@orvenix/model/board-artwork'
import { expect, vi } from 'vitest'
import { artworkWindow, squarePicture } from '../../../../../tests/artwork-window.ts'
import type { TestCore } from '../../../../../tests/core-process.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { runTool } from '../../../data/connection/run-tool.ts'
import { acceptedResult } from '../../../data/inspections/tool-reply.ts'
import { createDeviceDatabase } from '../../kit/device-db.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { isDraftSaved } from './artwork-state.ts'

const DRAFT_PATH = 'board-art/draft.json'

/** A project with a picture in its artwork, open in a window. */
async function badge(core: TestCore) {
  const here = artworkWindow(core)
  const { id } = await here.client.createProject('Badge')
  const artwork = await here.open(id)
  await artwork.onFile(await squarePicture())
  // The draft of the new picture has to be written before a test begins, or its write would be
  // counted among those that the test watches.
  await artwork.rest()
  return { ...here, id, artwork }
}

test('a draft comes back as it was, and a burst of edits is written once', async ({ core }) => {
  const { client, id, artwork } = await badge(core)
  const write = vi.spyOn(client, 'writeFile')
  artwork.chooseOutline('circle')
  // These 41 steps, the outline before them and the zoom after them must end in a single write,
  // with the last threshold, 0.6.
  for (let percent = 20; percent <= 60; percent++) artwork.set({ threshold: percent / 100 })
  artwork.zoomIn()
  await artwork.rest()
  expect(write).toHaveBeenCalledOnce()
  expect(artwork.state().saveStatus).toBe('Draft saved in project')
  artwork.close()

  const later = artworkWindow(core)
  // Despite its name, this watches writes: merely opening a draft must not write it back.
  const read = vi.spyOn(later.client, 'writeFile')
  const { state, removeImage, rest } = await later.open(id)
  // A width of 50 and a zoom of 1.25 differ from the initial 80 and 1, so they show that kept
  // values were restored and not defaults.
  expect(state()).toMatchObject({ sourceName: 'logo.png', outline: 'circle', widthMm: 50, threshold: 0.6, zoom: 1.25 })
  expect(state().marks).toBe(artwork.state().marks)
  expect(read).not.toHaveBeenCalled()

  // Taking the image away is an edit like others: the draft file stays, but names no source.
  removeImage()
  await rest()
  expect(await later.client.readJson(id, DRAFT_PATH)).toMatchObject({ source: null, sourceName: null })
})

test('edits outlive a page that ends before they are saved, also without a core service', async ({ core }) => {
  const { client, id, artwork } = await badge(core)
  // From here on, nothing that this window changes reaches the project. What other windows find of
  // it must have been kept on the device.
  vi.spyOn(client, 'writeFile').mockRejectedValue(new Error('The core service is gone.'))
  artwork.toggleLayer('mask')
  // There is deliberately no rest before this, as the page may end right after an edit.
  const second = await artworkWindow(core).open(id)
  expect(second.state().layers).toEqual(['silk', 'mask'])

  artwork.set({ invert: true })
  await artwork.onFile(await squarePicture('other.png', 32))
  await artwork.rest()
  expect(artwork.state()).toMatchObject({ draftSaveError: 'The core service is gone.', saveStatus: 'Draft not saved' })
  // This window has a client of its own whose writes work, so it takes over the edits but not the
  // error.
  const third = await artworkWindow(core).open(id)
  expect(third.state()).toMatchObject({
    sourceName: 'other.png',
    gray: { width: 32 },
    invert: true,
    draftSaveError: null,
  })
})

test('a draft that another window has saved is replaced only when the user says so', async ({ core }) => {
  const { client, id, artwork } = await badge(core)
  const other = await artworkWindow(core).open(id)
  // The first window still builds on the draft from before this change, which makes its next write
  // a conflict.
  other.set({ style: 'poster' })
  await other.rest()
  const theirs = await client.readFile(id, DRAFT_PATH)

  // Tried twice, because one refusal must not count as consent: a further edit is refused as well,
  // and the file stays as the other window wrote it.
  for (const threshold of [0.3, 0.4]) {
    artwork.set({ threshold })
    await artwork.rest()
    expect(artwork.state().draftSaveError).toMatch(/^Another window has saved a draft/)
    expect(await client.readFile(id, DRAFT_PATH)).toBe(theirs)
  }
  // A new window shows the project's draft, with the default threshold, and not the edits that
  // were refused.
  expect((await artworkWindow(core).open(id)).state()).toMatchObject({ style: 'poster', threshold: 0.5 })

  // This is the user's word to replace the other draft. It writes the newest edit, 0.4, not the
  // one that was refused first.
  artwork.retryDraftSave()
  await artwork.rest()
  expect(artwork.state().draftSaveError).toBeNull()
  expect(await client.readJson(id, DRAFT_PATH)).toMatchObject({ options: { threshold: 0.4 } })
})

test('changes that are older than the saved draft wait, until the artwork is saved without them', async ({ core }) => {
  const { client, id, artwork } = await badge(core)
  artwork.close()
  // Opens the store in which the workspace keeps its copies on the device, to plant one by hand.
  // The name and the store must match those of the workspace, or the copy would not be found.
  const copies = createDeviceDatabase({
    name: 'orvenix-board-art',
    store: 'drafts',
    messages: { unavailable: '', busy: '', interrupted: '' },
  })
  const value = await client.readFileBlob(id, DRAFT_PATH)
  // The copy says that it was begun beside a draft other than the one the project has now, so its
  // changes count as older ones.
  await copies.write(`this:${id}:unsaved`, { begunBeside: ['an earlier one'], keptAt: 1, value })

  const { state, rest, saveDraft } = await artworkWindow(core).open(id)
  // Older changes are only announced. They are neither applied nor treated as a failed save.
  expect(state()).toMatchObject({ hasOlderChanges: true, draftSaveError: null })
  await saveDraft()
  await rest()
  expect(state()).toMatchObject({ hasOlderChanges: false, error: null })
  // A new window finds no older changes either, so saving has settled the matter on the device and
  // not just in the window.
  expect((await artworkWindow(core).open(id)).state().hasOlderChanges).toBe(false)
})

test('a window in which nothing is changed follows the draft of another one', async ({ core }) => {
  const { id, artwork } = await badge(core)
  const idle = await artworkWindow(core).open(id)
  artwork.set({ style: 'poster' })
  await artwork.rest()
  // Plays the news that the draft was written again. It is not awaited, so the test polls until
  // the change has arrived.
  idle.hearOfDraft('another')
  await vi.waitUntil(() => idle.state().style === 'poster')
  await idle.rest()

  artwork.removeImage()
  await artwork.rest()
  idle.hearOfDraft('one more')
  await vi.waitUntil(() => idle.state().gray === null)
  await idle.rest()
  // After following the other window, this one must build on that draft: its own edit is saved
  // without a conflict and keeps the poster style.
  idle.set({ invert: true })
  await idle.rest()
  expect(idle.state()).toMatchObject({ style: 'poster', draftSaveError: null, error: null })
})

test('saved artwork is found again, and nobody saves over what others have saved without knowing it', async ({
  core,
}) => {
  const { client, id, artwork } = await badge(core)
  // Opened before the first save, so this window knows of no saved artwork when it saves later.
  const other = await artworkWindow(core).open(id)
  await artwork.saveDraft()
  expect(artwork.state()).toMatchObject({ error: null, note: { title: 'Artwork saved' } })
  expect(isDraftSaved(artwork.state())).toBe(true)
  const saved = await client.readFile(id, BOARD_ARTWORK_PATH)

  expect(isDraftSaved((await artworkWindow(core).open(id)).state())).toBe(true)

  other.chooseColor('black')
  await other.rest()
  // Refused, because a record has appeared that this window has not seen. The message tells the
  // user, and the file stays untouched.
  await other.saveDraft()
  expect(other.state().error).toMatch(/^Saved artwork changed elsewhere\./)
  expect(isDraftSaved(other.state())).toBe(false)
  expect(await client.readFile(id, BOARD_ARTWORK_PATH)).toBe(saved)
  // Saving once more after that message counts as consent, and now the record is replaced. A
  // draft, by contrast, needs its own retry.
  await other.saveDraft()
  expect(await client.readJson(id, BOARD_ARTWORK_PATH)).toMatchObject({ settings: { color: 'black' } })

  // The copy gets just the record and its picture, without a draft file, so the artwork has to be
  // restored from the record alone. The owner is rewritten to the new project. The colour is green
  // because the record was read before the other window saved black.
  const copy = await client.createProject('Copy')
  const record = JSON.parse(saved) as { source: { path: string } }
  const { source } = record
  await client.writeFile(copy.id, source.path, await client.readFileBlob(id, source.path))
  await client.writeFile(
    copy.id,
    BOARD_ARTWORK_PATH,
    JSON.stringify({ ...record, owner: { projectId: copy.id, board: 'root' } }),
  )
  const restored = await artworkWindow(core).open(copy.id)
  expect(restored.state()).toMatchObject({ color: 'green', saveStatus: 'Draft saved in project' })
  expect(isDraftSaved(restored.state())).toBe(true)
})

test('a broken picture ends in a sentence, and the artwork stays', async ({ core }) => {
  const { artwork } = await badge(core)
  const { sourceImage, picture } = artwork.state()
  // The promise is fulfilled even so: the failure is found in the state, beside the image and the
  // preview from before.
  await artwork.onFile(new File(['no picture'], 'photo.jpg'))
  expect(artwork.state()).toMatchObject({
    error: 'We couldn’t read this image. Try another image or export it again as PNG.',
    loading: false,
    sourceImage,
    picture,
  })
  // A kind of file that is not supported gets another sentence than a picture that cannot be read.
  await artwork.onFile(new File(['BM'], 'logo.bmp'))
  expect(artwork.state().error).toBe('Choose a PNG, JPG, WebP, or GIF image.')
})

test('a board made of artwork is one for every other view, and a refusal is told', async ({ core }) => {
  // The store is shared by the tests of this file, so it is replaced as a whole to drop what
  // earlier ones left.
  useUiStore.setState(useUiStore.getInitialState(), true)
  const { client, artwork } = await badge(core)
  await artwork.newProject()
  expect(artwork.state().error).toBeNull()
  const { activeProjectId: made, boardTab } = useUiStore.getState()
  expect(boardTab).toBe('art')
  const { name, files } = await client.getProject(made!)
  expect(name).toBe('Art logo.png')
  expect(files.map(({ path }) => path)).toEqual(
    expect.arrayContaining([
      'board-art/artwork.zip',
      'board-art/draft.json',
      'board-art/preview.svg',
      'board.kicad_pcb',
      'sketches/logo.png',
    ]),
  )
  // Runs a tool on the new board from outside the artwork, to show that the project works like any
  // other board.
  acceptedResult(await runTool(client, 'render_pcb_svg', { projectId: made }, 'stopped'), 'refused')
  expect(await client.readFile(made!, 'renders/pcb.svg')).toContain('<svg')

  await artwork.newProject()
  expect(artwork.state().note).toMatchObject({ title: 'Art project created', persistent: true })

  // The call itself ends as done, and the refusal is only within its result. Its text must reach
  // the user, and no note may claim success.
  const refusing = artworkWindow(core, {
    runTool: async () => ({ status: 'done', result: { isError: true, text: 'There is no room for a board.' } }),
  })
  const { newProject, state } = await refusing.open(made)
  await newProject()
  expect(state()).toMatchObject({ error: 'There is no room for a board.', note: null })
})

test('artwork without a project gets one when it is saved', async ({ core }) => {
  useUiStore.setState(useUiStore.getInitialState(), true)
  const { client, open, reopen } = artworkWindow(core)
  const { onFile, rest, saveDraft, state, close } = await open(null)
  await onFile(await squarePicture())
  await rest()
  expect(state().saveStatus).toBe('Unassigned draft saved on this device')
  // Only the first write fails. By then the project has been made, since a write needs one to go
  // to.
  const write = vi.spyOn(client, 'writeFile').mockRejectedValueOnce(new Error('No space is left on the disk.'))
  await saveDraft()
  expect(state().error).toBe('No space is left on the disk.')
  write.mockRestore()
  await saveDraft()
  close()

  const { activeProjectId: owner } = useUiStore.getState()
  const names = (await client.listProjects()).map(({ name }) => name)
  // The second attempt must use the project of the first, instead of leaving an empty one behind.
  expect(names.filter((name) => name === 'Artwork draft')).toHaveLength(1)
  expect(isDraftSaved((await reopen(owner)).state())).toBe(true)
  // The picture is still found where there is no project, too.
  expect((await open(null)).state().sourceName).toBe('logo.png')
})

test('artwork that is saved beside a chat says where, and goes there again', async ({ core }) => {
  useUiStore.setState({ ...useUiStore.getInitialState(), activeThreadId: 'chat' }, true)
  const { client, open, reopen } = artworkWindow(core)
  const { length: before } = await client.listProjects()
  const first = await open(null)
  await first.onFile(await squarePicture())
  await first.rest()
  await first.saveDraft()
  expect(first.state().note).toMatchObject({
    title: 'Artwork saved',
    message: expect.stringContaining('Artwork draft'),
  })
  first.close()
  // Comes back to the same place without a project, which must remember where its artwork was
  // saved.
  const second = await reopen(null)
  second.set({ invert: true })
  await second.rest()
  // The project's name cannot be looked up now. That may cost the note its detail, but must not
  // make the save fail.
  const nameless = vi.spyOn(client, 'getProject').mockRejectedValue(new Error('The computer is busy.'))
  await second.saveDraft()
  nameless.mockRestore()
  expect(second.state()).toMatchObject({ error: null, note: { title: 'Artwork saved' } })
  // Two saves have made one project.
  expect(await client.listProjects()).toHaveLength(before + 1)
})

test('whoever comes back to the artwork sees what another window has made of it meanwhile', async ({ core }) => {
  const { reopen, id, artwork } = await badge(core)
  artwork.set({ threshold: 0.4 })
  await artwork.rest()
  artwork.close()
  const there = await artworkWindow(core).open(id)
  there.set({ threshold: 0.8 })
  await there.rest()
  there.close()
  // The window remembers 0.4 from before it was closed. The newer draft has to win over that
  // memory, and the difference must not be taken for a conflict.
  const again = await reopen(id)
  await again.rest()
  expect(again.state()).toMatchObject({ threshold: 0.8, draftSaveError: null })
})

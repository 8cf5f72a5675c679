/*
 * Runs createPlacementWorkingCopy against a live core, and placementWorkingFiles on bare file
 * entries. The helper exported sets up a project whose saved and exported boards differ, plus an
 * order that names both by digest. The first test follows a copy through to its end. The second
 * changes the source between the two reads and looks at what is left behind, and its steps build
 * on each other, since every edit stays in the source project.
 */
import { expect } from 'vitest'
import { boardProject, digest } from '../../../../../tests/board-project.ts'
import type { TestCore } from '../../../../../tests/core-process.ts'
import { test } from '../../../../../tests/running-core.ts'
import { placementCore } from '../../../data/accessors/placement.ts'
import { createPlacementWorkingCopy, type PlacementCopyError, placementWorkingFiles } from './working-copy.ts'

const SAVED = '(kicad_pcb (version 20241229) (net 1 "saved"))'
const EXPORTED = '(kicad_pcb (version 20241229) (net 1 "exported"))'
/**
 * Lies in a folder that copies leave out, so this board can reach the copy only by replacing
 * board.kicad_pcb.
 */
const EXPORT_PATH = 'placement/board-1-unrouted.kicad_pcb'

async function exported(core: TestCore) {
  const project = await boardProject(core, {
    'board.kicad_pcb': SAVED,
    'board.kicad_sch': '(kicad_sch)',
    'lib/part.kicad_mod': '(footprint)',
    'renders/pcb.svg': '<svg/>',
    'board.kicad_prl': '{}',
    [EXPORT_PATH]: EXPORTED,
  })
  const order = {
    source: { projectId: project.id, path: 'board.kicad_pcb', sha256: digest(SAVED) },
    candidate: { path: EXPORT_PATH, sha256: digest(EXPORTED), revision: 3, widthMm: 40, heightMm: 30 },
    name: ' Timer copy ',
  }
  return { ...project, order }
}

test('a working copy has the design, with the exported board in place of the saved one', async ({ core }) => {
  const { client, id, order } = await exported(core)
  const progress: string[] = []
  const onProgress = (done: number, total: number) => progress.push(`${done}/${total}`)
  const copy = await createPlacementWorkingCopy(client, { ...order, onProgress })

  const { name, files, manifest } = await client.getProject(copy.id)
  expect(name).toBe('Timer copy')
  expect(manifest.board).toMatchObject({ widthMm: 40, heightMm: 30 })
  const paths = ['board.kicad_pcb', 'board.kicad_sch', 'lib/part.kicad_mod']
  expect(files.map(({ path }) => path).toSorted()).toEqual([...paths, 'orvenix.json', 'placement/working-copy.json'])
  // Six files were written to the project, but the render, the .kicad_prl file and the export are
  // left out before counting.
  expect(progress).toEqual(['1/3', '2/3', '3/3'])
  expect(await client.readFile(copy.id, 'board.kicad_pcb')).toBe(EXPORTED)
  expect(await client.readFile(id, 'board.kicad_pcb')).toBe(SAVED)
  // The record has the digest of the saved board although the copy now holds the exported one:
  // files are hashed as they are read from the source, before the board is replaced.
  expect(await client.readJson(copy.id, 'placement/working-copy.json')).toMatchObject({
    original: order.source,
    candidate: order.candidate,
    sourceFiles: expect.arrayContaining([{ path: 'board.kicad_pcb', sha256: digest(SAVED) }]),
  })
})

test('a copy that others have crossed is kept, and named in the failure', async ({ core }) => {
  const { client, write, order } = await exported(core)
  const save = async (path: string, text: string) => write({ [path]: text })
  /** Somebody saves the file as soon as the first one has been copied. */
  const copyWhile = (path: string, text: string) => {
    // Makes the interference happen once, after the first file is written to the copy; later
    // writes pass straight through.
    let isCrossed = false
    const busy = {
      ...placementCore(client, () => {}),
      async writeFile(...written: Parameters<typeof client.writeFile>) {
        await client.writeFile(...written)
        if (!isCrossed) await save(path, text)
        isCrossed = true
      },
    }
    // Hands the error back as a value, so that its message and project id can be examined.
    return createPlacementWorkingCopy(busy, order).catch((error: unknown) => error)
  }
  // The new file was not in the list read at the start, so all copied digests still match and only
  // the closing comparison of paths notices it.
  const failure = (await copyWhile('lib/new.kicad_mod', '(footprint)')) as PlacementCopyError
  expect(failure.message).toBe(
    `The source file set changed while copying. The partial copy was not activated. Working copy ${failure.projectId} was kept for inspection; the original is unchanged.`,
  )
  expect((await client.getProject(failure.projectId!)).name).toMatch(/^Timer copy.* \(incomplete\)$/)
  // This message comes from the second reading. It relies on the board being the first file
  // copied: were it read after the edit, copyFiles would already have stopped with another
  // message.
  expect(await copyWhile('board.kicad_pcb', '(kicad_pcb (edited))')).toMatchObject({
    message: expect.stringMatching(/^Source changed while copying: board\.kicad_pcb\./),
  })

  // The source board is still the edited one here, so its digest is refused before a project is
  // created. Hence there is no projectId, and the number of projects stays the same.
  const projects = await client.listProjects()
  await expect(createPlacementWorkingCopy(client, order)).rejects.toMatchObject({
    message: 'The original PCB changed. Reopen Placement before creating a working copy.',
    projectId: undefined,
  })
  expect(await client.listProjects()).toHaveLength(projects.length)
})

test('what is made from a design, or belongs to its folder, is not copied', () => {
  // Folder names count only as whole path segments: docs/exports.md stays, while sub/exports/a.zip
  // goes.
  const kept = ['a.kicad_pcb', 'docs/exports.md', 'orvenix.json5', 'sub/board.kicad_pcb']
  const left = ['.git/x', 'sub/exports/a.zip', 'placement/a', 'orvenix.json', 'sub/.DS_Store', 'a.KICAD_PRL', '~a.lck']
  const entries = [...kept, ...left].map((path) => ({ path, size: 1, mtime: '' }))
  expect(placementWorkingFiles(entries).map(({ path }) => path)).toEqual(kept)
})

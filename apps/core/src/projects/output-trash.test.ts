import { createHash, randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { expect } from 'vitest'
import { test } from '../../../../tests/served-routes.ts'

test('outputs go to the trash with their receipts and come back, but never over a newer file', async ({ app }) => {
  const project = await app.core.projects.create({ name: 'Timer' })
  const save = (files: Record<string, string>) =>
    project.change(async (writer) => {
      for (const [path, text] of Object.entries(files)) await writer.write(path, text)
    })
  const listed = async () => (await project.files()).map(({ path }) => path)
  const post = (path: string, json: object) =>
    app.read(`/projects/${project.id}/output-trash${path}`, { method: 'POST', json })
  await save({ 'board.kicad_pcb': '(kicad_pcb)', 'exports/bom.csv': 'R1', 'exports/bom.csv.revision.json': '{}' })
  await save({ 'renders/pcb.svg': '<svg/>' })

  const paths = ['exports/bom.csv', 'renders/pcb.svg', 'board.kicad_pcb', 'exports/bom.csv.revision.json']
  const { files } = await post('/review', { paths })
  expect(files.map(({ eligible }: { eligible: boolean }) => eligible)).toEqual([true, true, false, false])
  expect(files[1].reason).toContain('stay empty until it is restored')
  await save({ 'renders/pcb.svg': '<svg>new</svg>' })
  const moves = files.slice(0, 2).map(({ path, token }: { path: string; token: string }) => ({ path, token }))
  const work = app.core.jobs.start('export_zip', project.id, ({ signal }) => once(signal, 'abort'))
  expect(await post('', { files: moves })).toMatchObject({
    results: [{ ok: false, reason: expect.stringContaining('running task') }, { ok: false }],
  })
  app.core.jobs.cancel((await work).id)
  const { results } = await post('', { files: moves })
  expect(results).toMatchObject([
    { ok: true, reason: 'Moved to Output Trash.' },
    { ok: false, reason: 'The file has changed.' },
  ])
  expect(await listed()).toEqual(['board.kicad_pcb', 'orvenix.json', 'renders/pcb.svg'])
  await save({ '.orvenix/trash/cut/output': 'R2', '.orvenix/trash/cut/entry.json': '{"id"' }) // hides no other
  expect(await app.read(`/projects/${project.id}/output-trash`)).toMatchObject({ files: [{ path: paths[0], size: 2 }] })

  const restore = () => post('/restore', { ids: [results[0].id] })
  await save({ 'exports/bom.csv': 'newer' })
  expect(await restore()).toMatchObject({ results: [{ ok: false }] })
  await project.change((writer) => writer.remove('exports/bom.csv'))
  expect(await restore()).toMatchObject({ results: [{ ok: true, path: 'exports/bom.csv' }] })
  expect(await listed()).toContain('exports/bom.csv.revision.json')
  expect(String(await project.read('exports/bom.csv'))).toBe('R1')
  expect(await app.read(`/projects/${project.id}/output-trash`)).toEqual({ files: [] })
})

test('an output whose way to the trash was interrupted comes back with its receipt', async ({ app }) => {
  const project = await app.core.projects.create({ name: 'Timer' })
  const receipt = JSON.stringify({ artifactSha256: createHash('sha256').update('R1').digest('hex') })
  const id = randomUUID()
  const entry = { id, path: 'exports/bom.csv', size: 2, trashedAt: '2027-01-01T12:00:00.000Z' }
  await project.change(async (writer) => {
    await writer.write(`.orvenix/trash/${id}/entry.json`, JSON.stringify(entry))
    await writer.write(`.orvenix/trash/${id}/output`, 'R1')
    await writer.write('exports/bom.csv.revision.json', receipt)
  })
  await app.read(`/projects/${project.id}/output-trash/restore`, { method: 'POST', json: { ids: [id] } })
  expect(String(await project.read('exports/bom.csv'))).toBe('R1')
  expect(String(await project.read('exports/bom.csv.revision.json'))).toBe(receipt)
})

test('an output whose name leaves no room for a receipt goes and comes back, too', async ({ app }) => {
  const project = await app.core.projects.create({ name: 'Timer' })
  const path = `exports/${'a'.repeat(250)}.csv`
  await project.change((writer) => writer.write(path, 'R1'))
  const post = (to: string, json: object) =>
    app.read(`/projects/${project.id}/output-trash${to}`, { method: 'POST', json })
  const { files } = await post('/review', { paths: [path] })
  const { results } = await post('', { files: [{ path, token: files[0].token }] })
  expect(await project.find(path)).toBeUndefined()
  expect(await post('/restore', { ids: [results[0].id] })).toMatchObject({ results: [{ ok: true }] })
  expect(String(await project.read(path))).toBe('R1')
})

/*
 * Runs the cloud's shopping lists and stock through the client of a served app whose cloud is a
 * folder in its home. The list tests create a project and sign an account in before they touch its
 * list, since calls without an account are refused as `signedOut` describes. Two of them also
 * rewrite a file on disk, the project's manifest or the saved list, to see what the next call
 * makes of it.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect } from 'vitest'
import { type TestApp, testWith } from '../../../../tests/served-routes.ts'
import { toolAnswer } from '../../../../tests/tool-answer.ts'

const test = testWith({ authMode: 'tallvine' })

/**
 * `begin` drops the account of before and gives the code that `approve` asks for, so a second call
 * switches from one account to another.
 */
async function signIn({ core: { signIn: session } }: TestApp, subject = 'acc_mira') {
  session.approve(session.begin().pending?.userCode ?? '', subject)
}

const signedOut = { status: 401, code: 'cloud_signed_out' }

test('two people change one list, and neither takes back what the other has saved', async ({ app }) => {
  const { client } = app
  const { id } = await client.createProject('Lamp')
  await expect(client.shoppingList(id)).rejects.toMatchObject(signedOut)
  await signIn(app)
  const items = async () => (await client.shoppingList(id)).cart?.items
  expect(await client.shoppingList(id)).toEqual({ cart: null })
  await client.createShoppingList(id)
  // The list was saved with the name "Lamp"; reading it puts the manifest's present name in its
  // place.
  await client.updateProject(id, { name: 'Night lamp' })
  expect(await client.shoppingList(id)).toMatchObject({ cart: { name: 'Night lamp', items: [], repos: [] } })

  // Each addition writes the whole list anew, so both survive only if neither starts from an
  // outdated copy. Which one comes first is open, so the checks below name no `mpn`.
  await Promise.all(['LM358', 'NE555'].map((mpn) => client.addShoppingItems(id, [{ mpn, quantity: 2 }])))
  const [first] = (await items()) ?? []
  const item = first?.id ?? ''
  expect(await items()).toMatchObject([{ status: 'needed', destinationId: 'builtin:jlcpcb' }, { quantity: 2 }])

  // Without `seen` nothing is compared, so this goes through and makes what the next two changes
  // have seen outdated.
  await client.updateShoppingItem(id, item, { notes: 'Ask Jonas', quantity: 5 })
  const change = (patch: object) => client.updateShoppingItem(id, item, patch)
  // The notes are "Ask Jonas" by now, neither the seen "" nor the wanted "Bought", so the change
  // is refused.
  await expect(change({ notes: 'Bought', seen: { notes: '' } })).rejects.toMatchObject({ status: 412 })
  // The quantity was seen as 2 and is 5, but 5 is also what is wanted, so nobody's change would be
  // lost.
  await change({ quantity: 5, status: 'ordered', seen: { quantity: 2, status: 'needed' } })
  expect((await items())?.[0]).toMatchObject({ notes: 'Ask Jonas', quantity: 5, status: 'ordered' })
  const asked = { projectId: id, items: [{ itemId: item, notes: 'Bought' }] }
  const replaced = { notes: 'Ask Jonas' } // of which an agent may not know
  expect(await toolAnswer(client, 'shopping_list_update', asked)).toMatchObject({ json: { items: [{ replaced }] } })
  await client.removeShoppingItem(id, item)
  expect(await items()).toMatchObject([{ quantity: 2 }])
  await expect(client.removeShoppingItem(id, item)).rejects.toMatchObject({ status: 404 })

  // Lists lie in a folder for each organisation, so the same project has none here yet.
  await client.patchSettings({ cloudOrgId: 'org_garden' })
  expect(await client.shoppingList(id)).toEqual({ cart: null })
  await client.createShoppingList(id)
  // Both accounts belong to this organisation, so Jonas finds the list that Mira has begun.
  await signIn(app, 'acc_jonas')
  expect((await client.shoppingList(id)).cart).not.toBeNull()
})

test('an older copy of the design takes nothing off the list that a newer one has brought there', async ({ app }) => {
  const { client, core } = app
  const { id } = await client.createProject('Lamp')
  await signIn(app)
  const manifest = join(core.projects.get(id).folder, 'orvenix.json')
  const syncWith = async (...refs: string[]) => {
    const parts = refs.map(
      (ref) =>
        `(symbol (lib_id "R") (at 50 50 0) (unit 1) (uuid "${ref}") (property "Reference" "${ref}") (property "Value" "of ${ref}"))`,
    )
    await client.writeFile(
      id,
      'board.kicad_sch',
      `(kicad_sch (version 20241229) (lib_symbols (symbol "R")) ${parts.join(' ')})`,
    )
    await client.syncShoppingBom(id)
    return (await client.shoppingList(id)).cart?.items.flatMap(({ refs: [ref] = [] }) => ref ?? [])
  }
  await syncWith('R1')
  // The manifest notes which items a sync has brought; this copy was saved before R2 came.
  const older = await readFile(manifest)
  expect(await syncWith('R1', 'R2')).toEqual(['R1', 'R2'])
  const newer = await readFile(manifest)
  await writeFile(manifest, older)
  // R2 is missing from the design, but this manifest doesn't know that it was ever taken in, so it
  // stays.
  expect(await syncWith('R1')).toEqual(['R1', 'R2'])
  await writeFile(manifest, newer)
  // The same design again, but now R2 is noted, so its absence means that it was taken out.
  expect(await syncWith('R1')).toEqual(['R1'])
})

test('a damaged list is named and left as it is', async ({ app }) => {
  const { client, core } = app
  const { id } = await client.createProject('Lamp')
  await signIn(app)
  await client.createShoppingList(id)
  const file = join(core.home, 'cloud/organisations/acc_mira/shopping-lists', `${id}.json`)
  // JSON that breaks off: reading it fails before the edit gets to write, so the file keeps its
  // content.
  await writeFile(file, '{"name":')
  await expect(client.addShoppingItems(id, [{ quantity: 1 }])).rejects.toThrow(`${id}.json can't be read`)
  expect(await readFile(file, 'utf8')).toBe('{"name":')
})

test('the stock is found by any of its words, counts along and has small photos', async ({ app }) => {
  const { client } = app
  await expect(client.searchInventory()).rejects.toMatchObject(signedOut)
  await signIn(app)
  const picture = sharp({ create: { width: 900, height: 600, channels: 3, background: 'red' } })
  const data = new Blob([new Uint8Array(await picture.jpeg().toBuffer())])
  await client.createInventoryItem({ name: 'M3 screws', quantity: 2, tags: ['lab'] }, { data, filename: 'a.jpg' })
  await client.createInventoryItem({ name: 'Op amp', mpn: 'LM358' })
  const [screws] = (await client.searchInventory('LAB screw')).items
  const thumbnail = Buffer.from(screws?.images[0]?.url.split(',')[1] ?? '', 'base64')
  // 900 × 600 shrunk by 3.75 gives 240 × 160, so the proportions are kept.
  expect(await sharp(thumbnail).metadata()).toMatchObject({ format: 'webp', width: 240, height: 160 })
  expect((await client.searchInventory('lm358')).items).toMatchObject([{ quantity: 0, tags: [], images: [] }])

  const adjust = (delta: number) => client.adjustInventory(screws?.id ?? '', delta)
  // 2 - 1 - 1 + 3 = 3 in whatever order they run, and none of the orders falls below 0 on the way.
  await Promise.all([adjust(-1), adjust(-1), adjust(3)])
  // 3 - 4 would be below zero.
  await expect(adjust(-4)).rejects.toMatchObject({ status: 409 })
  const broken = { data: new Blob(['no picture']), filename: 'a.heic' }
  await expect(client.createInventoryItem({ name: 'Nuts' }, broken)).rejects.toThrow('JPEG')
  // "Nuts" isn't among them: an item whose picture is refused isn't kept either.
  expect((await client.searchInventory()).items.map(({ name, quantity }) => `${quantity} ${name}`)).toEqual([
    '3 M3 screws',
    '0 Op amp',
  ])
})

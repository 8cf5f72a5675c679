/*
 * Runs the connection tools against small generated boards, from the first suggestion to the
 * removal of a link. The helper sets up two boards whose connectors J1 and J7 carry the same three
 * nets, and hands back short ways to call tools, write files and read the state of the links. The
 * tests then rewrite a board, the assembly or the file of links and look at what the tools make of
 * it.
 */
import { lstat, mkdir, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { PartLinkList, PartLinkSuggestions, ProjectBoardList, RevisionComparison } from '@orvenix/model/board-workspace'
import { PartLink, PART_LINKS_PATH as LINKS, type PartLinksFile } from '@orvenix/model/part-links'
import { expect } from 'vitest'
import { assemblyOf } from '../../../../../tests/board-project.ts'
import { connectorBoard } from '../../../../../tests/connector-board.ts'
import { test } from '../../../../../tests/served-routes.ts'
import type { CoreClient } from '../../../../desktop/data/connection/client.ts'
import { pcbToolJson } from '../../../../desktop/data/inspections/tool-reply.ts'

const BUS = ['GND', 'SDA', 'SCL']
const main = { boardPath: 'board.kicad_pcb', ref: 'J1' }
const sensor = { boardPath: 'sensor/board.kicad_pcb', ref: 'J7' }
/**
 * Straight through: pin 1 meets pin 1, 2 meets 2 and 3 meets 3.
 */
const PINS = [1, 2, 3].map((pin) => ({ a: `${pin}`, b: `${pin}` }))

async function project(client: CoreClient) {
  const { id } = await client.createProject('Weather')
  // A call that a tool refuses rejects, which the tests below rely on for their error messages.
  const call = async (tool: string, args: object = {}) =>
    pcbToolJson(await client.callTool(tool, { projectId: id, ...args }))
  const write = (path: string, content: string) => client.writeFile(id, path, content)
  // J2 shares only GND with the other board, and R1 there shares SDA but isn't a connector.
  // Neither may turn up among the suggestions.
  await write(main.boardPath, connectorBoard({ ref: 'J1', nets: BUS }, { ref: 'J2', nets: ['GND', 'LED'] }))
  await write(sensor.boardPath, connectorBoard({ ref: 'J7', nets: BUS }, { ref: 'R1', nets: ['SDA'] }))
  const state = async () => {
    const { links } = PartLinkList.parse(await call('connection_list'))
    // One row for each link: its state, then how its pins compare, then the reasons for looking
    // again.
    return links.map((link) => [link.state, link.check.status, ...link.reasons])
  }
  return { id, call, write, state }
}

test('a wrong connection of a product is told, and leaves its boards and the other connections alone', async ({
  app: { client },
}) => {
  const { id, call, write } = await project(client)
  const ends = { a: { instanceId: 'sensor-1', connector: 'J7' }, b: { instanceId: 'sensor-1', connector: 'J8' } }
  // The second connection leads to display-1, which the assembly doesn't have. It is the one at
  // index 1 that the problem below must name.
  const connections = [
    { id: 'one', name: 'Loop', ...ends },
    { id: 'two', name: 'Lost', ...ends, b: { instanceId: 'display-1', connector: 'J1' } },
  ]
  await write('tallvine.assembly.json', JSON.stringify({ ...assemblyOf('sensor'), connections }))
  const { sources, assembly } = await client.inspectBoardSources(id)
  // The board stays available and the first connection survives, even though the board has no J8.
  expect([sources.map(({ status }) => status), assembly?.connections.length]).toEqual([['available'], 1])
  expect(PartLinkList.parse(await call('connection_list')).problems).toEqual([
    expect.stringMatching(/tallvine.assembly.json .*connections\[1\]/s),
  ])
})

test('the map of a product shows what its tools have connected, once', async ({ app: { client } }) => {
  const { id, call, write } = await project(client)
  // J2 has only GND here, which is no hindrance, since connection_add doesn't compare nets.
  const base = { boardPath: 'base/board.kicad_pcb', ref: 'J2' }
  await write(base.boardPath, connectorBoard({ ref: base.ref, nets: ['GND'] }))
  const product = assemblyOf('base', 'sensor')
  await write('tallvine.assembly.json', JSON.stringify(product))
  await call('connection_add', { a: base, b: sensor })
  const shown = async () => (await client.inspectBoardSources(id)).assembly?.connections
  const connections = await shown()
  expect(connections).toMatchObject([{ name: 'J2 – J7', a: { connector: 'J2' }, b: { connector: 'J7' } }])
  // Now the same connection stands in the assembly as well as in the saved links, and must still
  // be shown just once.
  await write('tallvine.assembly.json', JSON.stringify({ ...product, connections }))
  expect(await shown()).toEqual(connections)
})

test('a connection asks to be looked at again when one of its parts has changed', async ({ app: { client } }) => {
  const { call, write, state } = await project(client)
  // GND is on both connectors too, but isn't counted among the shared names.
  expect(
    PartLinkSuggestions.parse(await call('connection_suggest', { boardA: main.boardPath, boardB: sensor.boardPath })),
  ).toEqual({
    suggestions: [{ a: main, b: sensor, sharedNets: [{ net: 'SDA' }, { net: 'SCL' }] }],
  })
  const { id } = PartLink.parse((await call('connection_add', { a: main, b: sensor, pins: PINS })).link)
  expect(await state()).toEqual([['current', 'agree']])

  // The nets move up by one behind GND: pin 2 goes from SDA to SCL and pin 3 from SCL to +5V. The
  // new x makes the connector move as well, so three reasons are due.
  await write(sensor.boardPath, connectorBoard({ ref: 'J7', nets: ['GND', 'SCL', '+5V'], x: 12 }))
  expect(await state()).toEqual([
    [
      'needs-review',
      'review',
      'Pin 2 of J7 is on SCL, no longer on SDA',
      'Pin 3 of J7 is on +5V, no longer on SCL',
      'J7 has moved',
    ],
  ])
  const revisions = { pcbPath: sensor.boardPath, from: 'file:board.kicad_pcb', to: 'worktree' }
  const { impacts } = RevisionComparison.parse(await call('board_revision_compare', revisions))
  // The change is on the sensor's side, so the peer to look at is J1 on the main board.
  expect(impacts).toEqual([{ linkId: id, changedRef: 'J7', peer: main }])

  // GND on pin 1 of J1 now meets +5V on pin 3 of J7. Setting pins leaves the baseline alone, so
  // the three reasons still stand.
  await call('connection_set_pins', { id, pins: [{ a: '1', b: '3' }] })
  // Only one of the three changes is given as seen, and the first of the others stops the review.
  await expect(call('connection_review', { id, reasons: ['J7 has moved'] })).rejects.toThrow('meanwhile: Pin 2 of J7')
  await call('connection_review', { id })
  // A review without reasons accepts all changes. It settles the state but not the pins: the link
  // is current, and its nets still conflict.
  expect(await state()).toEqual([['current', 'conflict']])

  await write(sensor.boardPath, connectorBoard({ ref: 'J8', nets: BUS }))
  // A part that is gone makes the link "missing" instead of merely due for a review, and it can't
  // be reviewed until the part is back.
  expect(await state()).toEqual([['missing', 'review', 'J7 is no longer on its board']])
  await expect(call('connection_review', { id })).rejects.toThrow('J7 is not on sensor/board.kicad_pcb.')
  await write(sensor.boardPath, 'damaged')
  expect(await state()).toEqual([['missing', 'review', 'sensor/board.kicad_pcb: This file is not a KiCad board']])
  // Removing goes by the id alone, so it works while the board can't be read.
  await call('connection_remove', { id })
  expect(await state()).toEqual([])
})

test('a connection joins two parts that exist, by pins that they have, once', async ({ app: { client } }) => {
  const { call } = await project(client)
  const add = (a: object, b: object, pins: object[] = []) => call('connection_add', { a, b, pins })
  // The refusals are tried one after another on the same project. None of the first three may save
  // anything, or the valid call after them would be turned down as a duplicate.
  await expect(add(main, main)).rejects.toThrow('A part cannot connect to itself.')
  await expect(add(main, { ...sensor, ref: 'J9' })).rejects.toThrow('J9 is not on sensor/board.kicad_pcb.')
  await expect(add(main, sensor, [{ a: '1', b: '9' }])).rejects.toThrow('J7 has no pin 9.')
  await add(main, sensor)
  // Swapped ends are the same connection.
  await expect(add(sensor, main)).rejects.toThrow('J7 and J1 are connected already.')
  // The id has the form of a real one, "lnk_" and twelve hex digits, so what fails is the search
  // for it.
  await expect(call('connection_remove', { id: 'lnk_000000000000' })).rejects.toThrow('no longer exists')
})

test('what a file of connections leaves out of a part has not changed', async ({ app: { client } }) => {
  const { id, call, write, state } = await project(client)
  await call('connection_add', { a: main, b: sensor })
  const { links, ...file } = JSON.parse(await client.readFile(id, LINKS)) as PartLinksFile
  // Keeps just the pads of each baseline, as if the file had never recorded the rest. What isn't
  // recorded can't be compared, and mustn't be told as a change.
  const padsOnly = links.map(({ baseline: { a, b }, ...link }) => ({
    ...link,
    baseline: { a: { pads: a.pads }, b: { pads: b.pads } },
  }))
  await write(LINKS, JSON.stringify({ ...file, links: padsOnly }))
  // The link was saved without pins, so there is nothing to check and its status is "none".
  expect(await state()).toEqual([['current', 'none']])
})

test('what is declared elsewhere is listed until it is saved', async ({ app: { client } }) => {
  const { call, write } = await project(client)
  const source = (id: string, directory: string) => ({ id, name: `The ${id}`, location: 'project', directory })
  const assembly = {
    contract: 'tallvine.assembly.v1',
    sources: [source('main', '.'), source('sensor', 'sensor')],
    instances: ['main', 'sensor'].map((id) => ({ id, sourceId: id, name: id })),
    connections: [
      {
        id: 'cable',
        name: 'Cable',
        a: { instanceId: 'sensor', connector: 'J7' },
        b: { instanceId: 'main', connector: 'J1' },
      },
    ],
  }
  await write('tallvine.assembly.json', JSON.stringify(assembly))
  // This parses as JSON but isn't a usable design. It has to show up as a problem while the rest
  // of the list is still answered.
  await write('enclosure-design.json', '{}')
  // A board under exports/ is output, and the list of boards below must leave it out.
  await write('exports/board.kicad_pcb', connectorBoard())
  expect(ProjectBoardList.parse(await call('board_list')).boards).toEqual([
    { path: 'board.kicad_pcb', name: 'The main' },
    { path: 'sensor/board.kicad_pcb', name: 'The sensor' },
  ])
  const listed = PartLinkList.parse(await call('connection_list'))
  expect(listed.declared).toEqual([{ id: 'cable', a: sensor, b: main, source: 'assembly' }])
  expect(listed.problems).toEqual([expect.stringMatching(/^enclosure-design\.json can't be read: /)])
  // The declared cable runs from sensor to main and the saved link from main to sensor. They join
  // the same parts, so the declared one disappears from the list.
  await call('connection_add', { a: main, b: sensor })
  expect(await call('connection_list')).toMatchObject({ links: [{ a: main, b: sensor }], declared: [] })
})

/**
 * Valid JSON with the right contract, but its link has nothing except an id.
 */
const LINE = '{ "contract": "tallvine.part-links.v1", "links": [{ "id": "mine" }] }'

// Each row has a name for the state of the file, a way to bring it about, and a piece of the
// message that must tell of it.
test.for<[string, (file: string) => Promise<unknown>, string]>([
  ['damaged', (file) => writeFile(file, LINE), 'Invalid'],
  ['empty', (file) => writeFile(file, ''), 'it is empty.'],
  ['newer', (file) => writeFile(file, LINE.replace('v1', 'v2')), 'as "tallvine.part-links.v2"'],
  ['a folder', (file) => mkdir(file), 'it is a folder.'],
  ['a link that leads nowhere', (file) => symlink('gone.json', file), 'it leads to no file of this project.'],
])('a file of connections that is %s is told of, and never replaced', async ([name, make, reason], { app, skip }) => {
  skip(process.platform === 'win32' && name.startsWith('a link'), 'Windows lets only administrators make links')
  const { id, call } = await project(app.client)
  const file = join(app.core.projects.get(id).folder, LINKS)
  await make(file)
  // Unlike stat, lstat looks at the link itself, so this also works where the link leads nowhere.
  const before = await lstat(file)
  // Reading and adding must both fail: an add that took the file for an empty list would write
  // over what somebody has in it.
  for (const attempt of [call('connection_list'), call('connection_add', { a: main, b: sensor })]) {
    await expect(attempt).rejects.toThrow(`${LINKS} can't be read: `)
    await expect(attempt).rejects.toThrow(reason)
  }
  // A file put in place of the old one would normally have another inode.
  expect((await lstat(file)).ino).toBe(before.ino)
})

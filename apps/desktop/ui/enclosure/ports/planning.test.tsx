/*
 * Runs the two panels in a browser against a running core, with two sample boards whose files are
 * imported as plain text. Each test gets a designer of its own from `weatherStation`, works the
 * controls by their labels and then reads the design back. The labels are thus part of what is
 * tested: renaming one breaks the steps that look for it.
 */
import controller from '../../../../core/samples/projects/Weather station/boards/controller/board.kicad_pcb?raw'
import sensor from '../../../../core/samples/projects/Weather station/boards/sensor/board.kicad_pcb?raw'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { beforeEach, expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import type { TestCore } from '../../../../../tests/core-process.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { createEnclosureDesigner } from '../design/designer.ts'
import { selectEnclosureBoards } from '../geometry/design-boards.ts'
import { ConnectionsPanel } from './connections-panel.tsx'
import { PlanningPanel } from './planning-panel.tsx'

// Keeps what one test stored in the browser from reaching the next.
beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})

/**
 * Paths inside the project. They also appear in the options of the cable selects and as
 * `boardPath` in the design, so the tests compare against them.
 */
const CONTROLLER = 'boards/controller/board.kicad_pcb'
const SENSOR = 'boards/sensor/board.kicad_pcb'

/** The designer of a project with two boards, both of them in the case. */
async function weatherStation(core: TestCore) {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id: projectId } = await client.createProject('Weather station')
  await client.writeFile(projectId, CONTROLLER, controller)
  await client.writeFile(projectId, SENSOR, sensor)
  const designer = createEnclosureDesigner({ core: client, projectId })
  designer.open()
  const state = designer.view.getState
  // Loading goes on after `open` returns. The edit below needs a design to start from, so this
  // waits until there is one and nothing is busy.
  await expect.poll(() => state().design && !state().busy).toBe(true)
  designer.edit(selectEnclosureBoards(state().design!, [CONTROLLER, SENSOR]), 'Choose boards')
  // Choosing the boards doesn't make them ready at once. The tests pick connectors on both, so
  // they start only when two boards have been worked out.
  await expect.poll(() => state().fitBoards?.length).toBe(2)
  // `design` is a function, so that each call reads the design of that moment and not the one from
  // the set-up.
  return { ...designer, design: () => state().design as EnclosureDesign }
}

const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * `first` matters for "J1", a connector that both boards have: it opens the controller's, whose
 * path the port test expects.
 */
const open = (title: string) => page.getByText(title, { exact: true }).first().click()

test('layouts are compared with their cable before one is used, and Undo takes it back', async ({ core }) => {
  const designer = await weatherStation(core)
  await render(<PlanningPanel designer={designer} />)
  await open('Cable connections')
  await page.getByLabelText('Cable from connector').selectOptions(`${CONTROLLER} · J2`)
  await page.getByLabelText('Cable to connector').selectOptions(`${SENSOR} · J1`)
  await button('Add connection').click()
  await page.getByLabelText('Plan a clear cable route').click()
  // Taken after the cable and its route are set, so that Undo is expected to take back the layout
  // alone and keep the cable.
  const before = designer.design()
  // No size was entered, so the length and slack are the usual 100 and 10.
  expect(before.connections).toMatchObject([{ length: 100, slack: 10, routing: { diameter: 2, bendRadius: 5 } }])

  await button('Compare layouts').click()
  await expect.element(button('Use assembly space')).toBeVisible()
  // `toBe` compares identity: comparing layouts must not even put an equal copy in the design's
  // place.
  expect(designer.design()).toBe(before)
  expect(await seriousProblems()).toEqual([])
  await button('Use compact').click()
  await expect.element(button('Dismiss comparison')).not.toBeInTheDocument()
  expect(designer.view.getState()).toMatchObject({ layoutChoice: 'keep' })
  // Makes sure that the layout did change something, or the check after the restore would prove
  // nothing.
  expect(designer.design()).not.toEqual(before)
  designer.restoreHistory()
  expect(designer.design()).toEqual(before)
})

test('what is set for a port holds, and a changed size is assumed again', async ({ core }) => {
  const designer = await weatherStation(core)
  await render(<PlanningPanel designer={designer} />)
  await open('Ports & plug access')
  await open('J1')
  await page.getByLabelText('Needs outside access').click()
  await page.getByLabelText('J1 preferred wall').selectOptions('Back · −Y')
  await page.getByLabelText('Check plug body & reach').click()
  await page.getByLabelText('J1 plug dimension source').selectOptions('Measured hardware')
  await page.getByLabelText('J1 plug dimension reference').fill('Calliper')
  // "Back · −Y" in the select is the wall stored as `minY`.
  const port = { boardPath: CONTROLLER, ref: 'J1', access: 'external', wall: 'minY' }
  const measured = { kind: 'measured', reference: 'Calliper' }
  // The depth of 20 is the starting value of a plug: naming a source and a reference leaves the
  // sizes alone.
  expect(designer.design().portAccess).toMatchObject([{ ...port, plug: { depth: 20, evidence: measured } }])

  // A decimal comma has to work: "6,5" is stored as 6.5.
  await page.getByLabelText('Mating reach').fill('6,5')
  await userEvent.keyboard('{Enter}')
  // The travel of 10 is untouched, but the evidence for the whole plug falls back to an estimate
  // because one of its sizes changed.
  const estimate = { reach: 6.5, travel: 10, evidence: { kind: 'estimate' } }
  expect(designer.design().portAccess).toMatchObject([{ ...port, plug: estimate }])
  await page.getByLabelText('J1 preferred wall').selectOptions('Any wall')
  await page.getByLabelText('Check plug body & reach').click()
  // Clearing the wall and the plug leaves the entry itself in place, as the choice of outside
  // access still holds.
  expect(designer.design().portAccess).toEqual([{ boardPath: CONTROLLER, ref: 'J1', access: 'external' }])
})

test('a cable says at once whether it reaches', async ({ core }) => {
  const designer = await weatherStation(core)
  await render(<ConnectionsPanel designer={designer} />)
  const panel = page.getByRole('region', { name: 'Board connections' })
  await page.getByLabelText('From board').selectOptions('boards/controller/board')
  await page.getByLabelText('From port').selectOptions('J2')
  // With one end chosen, the form says what is still to do.
  await expect.element(panel.getByText('Choose the To board, then its connector.')).toBeVisible()
  await page.getByLabelText('To board').selectOptions('boards/sensor/board')
  await page.getByLabelText('To port').selectOptions('J1')
  await panel.getByText('Cable options').click()
  // Too short for these two boards on purpose. The preview has to warn, yet the button must still
  // add the cable.
  await page.getByLabelText('Cable length').fill('12')
  await userEvent.keyboard('{Enter}')
  await expect.element(panel.getByText(/needs at least \d+ mm of cable/)).toBeVisible()
  await button('Add connection').click()
  await expect.element(panel.getByText(/^Cable too short: at least \d+ mm/)).toBeVisible()
  // The list stands above the form, so the first "Cable options" belongs to the cable just added.
  await panel.getByText('Cable options').first().click()
  await page.getByLabelText('Cable length for J2 to J1').fill('200')
  await userEvent.keyboard('{Enter}')
  await expect.element(panel.getByText(/mm between ports · 200 mm cable/)).toBeVisible()
  expect(await seriousProblems()).toEqual([])
  await button('Remove J2 to J1 connection').click()
  // Removing the last cable leaves an empty list, not a missing one.
  expect(designer.design().connections).toEqual([])
})

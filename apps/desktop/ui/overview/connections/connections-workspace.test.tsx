/*
 * Runs the connections workspace in a real browser against a running core service, with boards and
 * links as files in a project. The tests work the page as a user would and also write files behind
 * its back, to see that it follows them. Between them they cover the way from choosing parts to a
 * saved link, joining pins on the drawings, a damaged file of links, and a service that gives no
 * answer.
 */
import type { PartLinksFile } from '@orvenix/model/part-links'
import { beforeEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { connectorBoard } from '../../../../../tests/connector-board.ts'
import type { TestCore } from '../../../../../tests/core-process.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { NoAnswerError } from '../../../data/connection/http-error.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ConnectionsWorkspace } from './connections-workspace.tsx'

// The list of steps is hidden at widths up to 960 pixels, and a hidden list isn't found by its
// role, so the window has to be wider than that.
beforeEach(() => page.viewport(1280, 800))

/**
 * The place in the list gives the pin: GND is on pin 1, SDA on 2, SCL on 3 and +3V3 on 4.
 */
const BUS = ['GND', 'SDA', 'SCL', '+3V3']
const LINKS = 'tallvine.connections.json'

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const choice = (name: string) => page.getByRole('combobox', { name, exact: true })
const steps = page.getByRole('list', { name: 'How to connect parts' })
/** How the pads are marked, the topmost last. */
const padMarks = (side: string) =>
  [...page.getByTestId(`pair-${side}-board`).element().querySelectorAll('[data-pad]')].map((pad) =>
    pad.getAttribute('data-tone'),
  )
/**
 * The current step has no tick, so its text is just the label. Without a current step this is
 * undefined.
 */
const step = () => steps.element().querySelector('[aria-current]')?.textContent

/**
 * Writes the boards before it renders, so the page finds them at its first look. The returned
 * `write` is bound to the same project, which lets a test change a file while the page is open.
 */
async function show(core: TestCore, boards: Record<string, string>) {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id } = await client.createProject('Weather station')
  const write = (path: string, content: string) => client.writeFile(id, path, content)
  for (const [path, content] of Object.entries(boards)) await write(path, content)
  useUiStore.setState({ activeProjectId: id })
  await render(
    <CoreProvider client={client}>
      <div className="zq-canvas-main" style={{ height: 700 }}>
        <ConnectionsWorkspace projectId={id} />
      </div>
    </CoreProvider>,
  )
  return { client, id, write }
}

// Follows one link through its whole life: filled in, spoilt, saved, reopened, reviewed after a
// change, cut down with its boards, and removed once its partner is gone.
test('two boards are connected pin by pin, and looked at again when one of them changes', async ({ core }) => {
  const { client, id, write } = await show(core, {
    'main.kicad_pcb': connectorBoard({ ref: 'J1', nets: BUS }, { ref: 'R1', nets: ['SDA', '+3V3'], x: 30 }),
    'sensor.kicad_pcb': connectorBoard({ ref: 'J7', nets: BUS }, { ref: 'U1', nets: ['SDA', 'SCL'], x: 30 }),
  })
  await userEvent.selectOptions(choice('Left part'), 'J1')
  await expect.element(page.getByRole('heading', { name: 'Connect to' })).toBeVisible()
  await userEvent.fill(page.getByRole('searchbox', { name: 'Find target part' }), 'j7')
  await userEvent.click(page.getByRole('listbox', { name: 'Target parts' }).getByRole('option', { name: /^J7/ }))
  // Both parts carry the same nets in the same order, so the pins are filled in without a click.
  // Nothing is saved yet, which is why the step is still the third.
  await expect.element(page.getByText('All 4 pins agree by net name')).toBeVisible()
  expect(step()).toBe('Set the pins')

  // Joins GND on pin 1 of J1 to +3V3 on pin 4 of J7, while pin 4 of J1 stays joined there too.
  await userEvent.selectOptions(choice('Pin on J7 for pin 1'), '4')
  await expect.element(page.getByText('Different power or ground nets')).toBeVisible()
  await expect.element(page.getByText('1 power conflict')).toBeVisible()
  // Pin 1 of J7 has lost its partner and its mark. Pins 2, 3 and 4 still match, and the conflict
  // is drawn last, so it lies on top of pad 4.
  await expect.poll(() => padMarks('right')).toEqual(['match', 'match', 'match', 'conflict']) // pin 4 meets two
  await userEvent.selectOptions(choice('Pin on J7 for pin 1'), '1')
  expect(await seriousProblems()).toEqual([])
  await userEvent.click(button('Save connection'))
  await expect.element(button('Saved connections (1)')).toBeVisible()
  // Polled, because the step moves on only once the page knows of the saved link.
  await expect.poll(step).toBe('Saved')

  await userEvent.click(button('Close'))
  await expect.element(choice('Left part')).toHaveValue('')
  // The id of the link is read from the saved file, as the page doesn't show it.
  const file = JSON.parse(await client.readFile(id, LINKS)) as PartLinksFile
  useUiStore.getState().setPartLinkFocus({ projectId: id, linkId: file.links[0]?.id ?? '' }) // as the history does
  await expect.element(choice('Left part')).toHaveValue('J1')

  // SDA and SCL trade places on J7. Pins 2 and 3 now differ in name from their partners while 1
  // and 4 still agree, hence two different names below.
  await write('sensor.kicad_pcb', connectorBoard({ ref: 'J7', nets: ['GND', 'SCL', 'SDA', '+3V3'] }))
  await expect.element(page.getByText(/^Needs review: Pin 2 of J7 is on SCL, no longer on SDA/)).toBeVisible()
  await expect.element(page.getByText('2 with different names')).toBeVisible()
  await userEvent.click(button('Mark reviewed'))
  await expect.element(button('Mark reviewed')).not.toBeInTheDocument()

  // Pins that either part has lost don't keep the others from being saved.
  await write('main.kicad_pcb', connectorBoard({ ref: 'J1', nets: BUS.slice(0, 3) }))
  // J1 is left with pins 1 to 3 and J7 with 1 and 2, but the saved link still has four pairs. Pin
  // 3 has lost its partner, and pin 4 is gone from both parts.
  await write('sensor.kicad_pcb', connectorBoard({ ref: 'J7', nets: BUS.slice(0, 2) }))
  await expect.element(choice('Pin on J7 for pin 3')).toHaveDisplayValue('3 · missing')
  await userEvent.selectOptions(choice('Pin on J7 for pin 3'), 'Not connected')
  await expect.element(choice('Pin on J7 for pin 4')).not.toBeInTheDocument()
  await userEvent.click(button('Save pins'))
  // Pins 1 and 2 are still joined, and the 3 is what J1 has left.
  await expect.element(page.getByText(/^2 of 3 pins mapped/)).toBeVisible()
  await expect.element(button('Save pins')).not.toBeInTheDocument()

  // The board is still there but has J8 in place of J7. The link isn't dropped by itself; it stays
  // on show with its reason until it is removed.
  await write('sensor.kicad_pcb', connectorBoard({ ref: 'J8', nets: BUS }))
  await expect.element(page.getByText('J7 is no longer on its board')).toBeVisible()
  await userEvent.click(button('Remove link'))
  await expect.element(button('Saved connections (0)')).toBeVisible()
})

// The two parts have no net name in common, so nothing is filled in and each joined pin comes from
// an action in the test.
test('pins are joined with clicks on the drawings, and Escape takes back what was chosen', async ({ core }) => {
  await show(core, {
    'main.kicad_pcb': connectorBoard({ ref: 'J1', nets: ['A', 'B'] }),
    'sensor.kicad_pcb': connectorBoard({ ref: 'J7', nets: ['X', 'Y'] }),
  })
  const drawing = (side: string) =>
    page.getByTestId(`pair-${side}-board`).getByRole('group', { name: /^Drawing canvas/ })
  /** Each pad is a millimetre from the next, and there is nothing else on the board. */
  const clickPad = async (side: string, pin: number) => {
    // Two pads a millimetre apart lie half a millimetre either side of the middle. If the drawing
    // is 400 pixels wide and its view box 10 wide, a millimetre is 40 pixels, so pin 1 is at 200 -
    // 20 = 180 and pin 2 at 220.
    const host = drawing(side).element()
    const { width, height } = host.getBoundingClientRect()
    const [, , boxWidth = 1] = host.querySelector('svg')?.getAttribute('viewBox')?.split(' ').map(Number) ?? []
    await userEvent.click(host, { position: { x: width / 2 + ((pin - 1.5) * width) / boxWidth, y: height / 2 } })
  }
  // The positions are worked out from the view box, so both drawings have to be finished before
  // the first click.
  await expect.element(drawing('left')).toHaveAttribute('aria-busy', 'false')
  await expect.element(drawing('right')).toHaveAttribute('aria-busy', 'false')
  // While no part is chosen, a click on a pad chooses its part. The same click joins pins only
  // once both parts are set.
  await clickPad('left', 1)
  await expect.element(choice('Left part')).toHaveValue('J1')
  await clickPad('right', 1)
  await expect.element(choice('Right part')).toHaveValue('J7')

  await clickPad('left', 1)
  await clickPad('right', 2)
  await expect.element(choice('Pin on J7 for pin 1')).toHaveValue('2')
  // No click on the left is needed here: joining pin 1 has made pin 2 the one that waits.
  await clickPad('right', 1)
  await expect.element(choice('Pin on J7 for pin 2')).toHaveValue('1')

  await userEvent.selectOptions(choice('Pin on J7 for pin 1'), '1')
  await userEvent.selectOptions(choice('Pin on J7 for pin 1'), '2')
  await expect.element(choice('Pin on J7 for pin 1')).toHaveValue('2')
  // A to Y and B to X both differ in name. The waiting pin has a mark of its own, which is
  // filtered out.
  await expect.poll(() => padMarks('right').filter((tone) => tone !== 'active')).toEqual(['differs', 'differs'])

  // The pin that waits goes first, then the parts. What was joined comes back with them.
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => padMarks('right')).not.toContain('active')
  await userEvent.keyboard('{Escape}')
  await expect.element(choice('Left part')).toHaveValue('')
  await expect.element(choice('Right part')).toHaveValue('')
  await userEvent.selectOptions(choice('Left part'), 'J1')
  const search = page.getByRole('searchbox', { name: 'Find target part' })
  // Escape in a field with text empties the field and goes no further. J1 stays chosen, so J7 can
  // be picked right after.
  await userEvent.fill(search, 'j')
  await userEvent.keyboard('{Escape}')
  await expect.element(search).toHaveValue('')
  await userEvent.selectOptions(choice('Right part'), 'J7')
  await expect.element(choice('Pin on J7 for pin 1')).toHaveValue('2')
  // No link is saved and no names match, so without the edits pin 1 is empty again.
  await userEvent.click(button('Discard changes'))
  await expect.element(choice('Pin on J7 for pin 1')).toHaveValue('')
})

test('a damaged file of connections is explained, and the connections come back with its repair', async ({ core }) => {
  const boards = { 'a.kicad_pcb': connectorBoard(), 'b.kicad_pcb': connectorBoard() }
  // The JSON breaks off in the middle, so it can't be parsed.
  const { client, id, write } = await show(core, { ...boards, [LINKS]: '{ "links": [' })
  await expect.element(page.getByRole('alert')).toHaveTextContent(`${LINKS} can't be read:`)
  await userEvent.click(button('Ask for a repair'))
  // Asking for a repair only writes a draft message. The file must still hold the damaged text
  // afterwards.
  expect(Object.values(useUiStore.getState().drafts)).toEqual([expect.stringContaining(`Repair ${LINKS}`)])
  expect(await client.readFile(id, LINKS)).toBe('{ "links": [')

  await write(LINKS, JSON.stringify({ contract: 'tallvine.part-links.v1', links: [] }))
  await expect.element(button('Saved connections (0)')).toBeVisible()
})

// Tells two failures apart: no answer leaves the page as it is, while an answer that the file
// can't be read replaces it.
test('what is chosen stays in sight while the core service gives no answer, until the file of connections is damaged', async ({
  core,
}) => {
  const { client, write } = await show(core, {
    'a.kicad_pcb': connectorBoard({ ref: 'J1', nets: BUS }),
    'b.kicad_pcb': connectorBoard(),
  })
  await userEvent.selectOptions(choice('Left part'), 'J1')
  // Only `callTool` is made to fail. Writing files still works, and the write below is what makes
  // the page ask again.
  const tools = vi.spyOn(client, 'callTool').mockRejectedValue(new NoAnswerError('Could not connect.'))
  await write(LINKS, JSON.stringify({ contract: 'tallvine.part-links.v1', links: [] }))
  await expect.element(page.getByText('Could not read this board.').first()).toBeVisible()
  await expect.element(choice('Left part')).toHaveValue('J1')

  // The service has to answer again first, or the page would never learn that the file is damaged.
  tools.mockRestore()
  await write(LINKS, '{ "links": [')
  await expect.element(page.getByRole('alert')).toHaveTextContent(`${LINKS} can't be read:`)
})

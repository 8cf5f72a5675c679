/*
 * Runs the whole parts panel in a browser against a simulated core service. The variables below
 * are that service's state: beforeEach resets them, the handler in open reads them at each
 * request, and a test changes them midway to stage a full disk, a repaired file or a new revision.
 * Saving writes back into file, so a test can compare what the page shows with what was stored.
 * Each test calls open first, which renders the panel and waits for the list.
 */
import type { ProjectBomSnapshot } from '@orvenix/model/bill-of-materials'
import type { ProjectPartLine } from '@orvenix/model/offboard-parts'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ProjectBomPanel } from './project-bom-panel.tsx'

const SERVO: ProjectPartLine = { id: 'a', catalogId: 'sg90-servo', ref: 'M1', name: 'Servo', kind: 'motor', qty: 1 }
/**
 * Two resistors on one line, named by the first reference: its row is found as R1.
 */
const RESISTORS = { source: 'schematic', kind: 'pcb', refs: ['R1', 'R2'], name: '10k', footprint: 'R_0603', qty: 2 }

/**
 * Kept as text, not as an object, so that a test can make it something other than JSON.
 */
let file: string
let mounted: ProjectBomSnapshot['lines']
let complete: boolean
let revision: string
/**
 * What the export tool answers, whether success or refusal.
 */
let exported: unknown
/** While set, the file can't be written. */
let disk: 'full' | null
let saved: () => (string | number)[][]

beforeEach(() => {
  // The second argument replaces the store's state instead of merging, so nothing set by an
  // earlier test remains.
  useUiStore.setState(useUiStore.getInitialState(), true)
  useUiStore.getState().setActiveProject('p')
  file = JSON.stringify({ schema: 1, parts: [SERVO] })
  mounted = [RESISTORS]
  complete = true
  revision = 'a'
  exported = { json: { files: ['exports/bom.csv'] } }
  disk = null
  // Parses file at each call, so that expect.poll sees a later save.
  saved = () => (JSON.parse(file) as { parts: ProjectPartLine[] }).parts.map(({ ref, qty }) => [ref, qty])
})

/** The whole list is read again only when the user asks for it. */
async function open() {
  const core = coreThat((request, body) => {
    if (request === 'POST /tools/bom_read') {
      // A damaged file adds no hardware lines but doesn't fail the reading, so the boards' parts
      // still arrive.
      const parts = file.startsWith('{') ? (JSON.parse(file) as { parts: ProjectPartLine[] }).parts : []
      const hardware = parts.map(({ id, ref, ...part }) => ({ ...part, lineId: id, source: 'offboard', refs: [ref] }))
      const coverage = [
        {
          sourceId: null,
          name: 'Lamp',
          status: complete ? 'native-schematic' : 'saved-netlist',
          multiplier: 1,
          componentCount: 2,
        },
      ]
      // One letter repeated to 64 characters gives a full-length revision; changing the letter
      // makes the next reading a different one.
      const json = { projectId: 'p', revision: revision.repeat(64), complete, manifestSha256: null, coverage }
      const contract = 'tallvine.project-bom.v1'
      const capturedAt = '2026-01-01T00:00:00.000Z'
      return { result: { json: { ...json, contract, capturedAt, lines: [...mounted, ...hardware] } } }
    }
    if (request === 'POST /tools/export_bom') return { result: exported }
    if (request === 'GET /tools/manifest') return []
    if (request.endsWith('/board-sources')) return { projectId: 'p', mode: 'single', sources: [], manifestSha256: null }
    if (request.endsWith('/exports/bom.csv')) return new Response('Reference,Quantity\nR1,2\n')
    if (request.startsWith('PUT')) {
      // Returns before file is assigned, so a refused save leaves the stored content as it was.
      if (disk === 'full') return new Response('{"error":"The disk is full."}', { status: 507 })
      file = JSON.stringify(body)
      return {}
    }
    return new Response(file)
  })
  await render(
    <div className="flex h-[600px] flex-col">
      <ProjectBomPanel />
    </div>,
    core.options,
  )
  // R1 is mounted in each of the tests, so its row tells that the first reading is over.
  await expect.element(row('R1')).toBeVisible()
  return core
}

const row = (name: string) => page.getByTestId(`bom-row-${name}`)
const button = (name: string) => page.getByRole('button', { name, exact: true })
const quantity = (ref: string) => page.getByRole('spinbutton', { name: `Quantity for ${ref}` })

test('a quantity stands in the list as it is typed, and is saved with each whole number', async () => {
  await open()
  await quantity('M1').fill('25')
  await expect.element(row('M1')).toHaveTextContent('125') // for 5 builds
  await expect.poll(saved).toEqual([['M1', 25]])
  // An empty field may stand while typing, but it is no quantity and must not reach the file.
  await quantity('M1').fill('')
  await expect.element(quantity('M1')).toHaveValue(null)
  await quantity('M1').fill('2.5')
  // Leaving the field with 2.5 in it brings back the last whole number, 25.
  await userEvent.tab()
  await expect.element(quantity('M1')).toHaveValue(25)
  // As a whole number, 7 is valid when typed; Escape must still restore 25 in the field and in the
  // file.
  await quantity('M1').fill('7')
  await userEvent.keyboard('{Escape}')
  await expect.element(quantity('M1')).toHaveValue(25)
  await expect.poll(saved).toEqual([['M1', 25]])
  // One above the upper limit. Without a valid number of builds, sourcing can't be asked about.
  await page.getByRole('spinbutton', { name: 'Build quantity' }).fill('10001')
  await expect.element(page.getByText('Enter a whole quantity from 1 to 10,000.')).toBeVisible()
  await expect.element(button('Ask about sourcing')).toBeDisabled()
})

test('hardware is added from the library, found in the list, and removed with the keyboard', async () => {
  // Makes 2,001 board lines, so that showing the new hardware line takes more than a short list
  // would.
  mounted = [RESISTORS, ...Array.from({ length: 2000 }, (_, at) => ({ ...RESISTORS, refs: [`C${at}`] }))]
  await open()
  // This search doesn't match the washer, so its line can appear only if adding it clears the
  // search.
  await page.getByRole('searchbox', { name: 'Search BOM' }).fill('C19')
  await button('Add hardware').click()
  // The list's own search field is on the page as well; the last one belongs to the library
  // dialog.
  await page.getByRole('searchbox').last().fill('washer')
  await button('Add M3 washer').click()
  await expect.element(button('M3 washer — already in BOM')).toBeDisabled()
  await expect.element(page.getByRole('searchbox').last()).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  // Closing the dialog is what releases the reveal: the focus lands in the new line's quantity,
  // ready for typing.
  await expect.element(quantity('H1')).toHaveFocus()
  await expect.element(row('H1')).toBeInViewport()
  // Tab moves from the quantity to the line's remove button. Once the line is gone, the focus must
  // go to a neighbouring row, not get lost.
  await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  await expect.element(row('H1')).not.toBeInTheDocument()
  await expect.element(row('M1')).toHaveFocus()
  await expect.poll(saved).toEqual([['M1', 1]])
})

test('what can’t be saved stays in sight until it is saved or given up', async () => {
  await open()
  disk = 'full'
  await quantity('M1').fill('9')
  const notice = page.getByRole('alert')
  await expect.element(notice).toHaveTextContent('Your last changes are not saved yet')
  await userEvent.tab()
  // Unlike a quantity that isn't valid, one that couldn't be saved stays in the field when it
  // loses the focus.
  await expect.element(quantity('M1')).toHaveValue(9)
  disk = null
  await button('Save again').click()
  await expect.element(notice).not.toBeInTheDocument()
  expect(saved()).toEqual([['M1', 9]])
})

test('a damaged file of hardware is left alone, and the boards’ parts are still listed', async () => {
  file = 'not JSON'
  await open()
  const notice = page.getByTestId('bom-parts-error')
  await expect.element(notice).toHaveTextContent('Editing is paused to protect project.parts.json.')
  await button('Add hardware').click()
  // The library can still be opened and looked through; it is adding that is blocked.
  await expect.element(button('Add M3 washer')).toBeDisabled()
  await button('Done').click()
  // Repairs the file behind the page's back; Retry has to read it anew and make the quantity
  // editable again.
  file = JSON.stringify({ schema: 1, parts: [SERVO] })
  await button('Retry').click()
  await expect.element(quantity('M1')).toHaveValue(1)
})

test('an incomplete list is exported only as it was accepted, and a refusal offers no old file', async () => {
  // Keeps the browser from starting a real download, and counts the attempts.
  const download = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {})
  complete = false
  const { requests } = await open()
  await button('Export CSV').click()
  const accept = page.getByRole('checkbox', { name: 'Export only the listed parts' })
  const start = button('Export and download CSV')
  await expect.element(start).toBeDisabled()
  await accept.click()
  // The service refuses through a normal tool result marked as an error, not through a failed
  // request.
  exported = { isError: true, text: 'The design has changed since you looked at its parts.' }
  await start.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('The design has changed')
  // After a refusal the CSV must not even be requested, since a file from an earlier export could
  // be there.
  expect(requests.filter((request) => request.endsWith('bom.csv'))).toEqual([])

  exported = {}
  // The refresh now brings another revision, and the earlier consent must not carry over to it:
  // the box has to be ticked again.
  revision = 'b'
  await button('Cancel').click()
  await button('Refresh parts').click()
  await expect.element(button('Export CSV')).toBeEnabled()
  await button('Export CSV').click()
  await expect.element(accept).not.toBeChecked()
  await accept.click()
  await start.click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  expect(download).toHaveBeenCalledOnce()
  // The spy sits on the prototype shared by all links, so it would affect later tests too.
  download.mockRestore()
})

test('the list can be read and operated by everybody', async () => {
  await open()
  // Filters and sources are unfolded first so that the check covers their content; the second
  // check is made with the library dialog open.
  await button('Filter parts').click()
  await page.getByText('Included boards and hardware').click()
  expect(await seriousProblems()).toEqual([])
  await button('Add hardware').click()
  expect(await seriousProblems()).toEqual([])
})

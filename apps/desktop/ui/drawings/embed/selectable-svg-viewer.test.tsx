import { useState } from 'react'
import { afterEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { parseSvgViewBox } from '../viewer/svg-geometry.ts'
import { SelectableSvgViewer } from './selectable-svg-viewer.tsx'

const list = page.getByRole('combobox', { name: 'Selected component across views' })
const highlight = (ref: string) => page.getByRole('img', { name: `${ref} highlighted` })
const canvas = page.getByRole('group', { name: /^Drawing canvas/ })
const status = page.getByRole('toolbar', { name: 'Selected part' }).getByRole('status')

afterEach(() => useUiStore.setState({ activeProjectId: null }))

test('a part that is clicked on the board is marked on its sheet', async ({ core }) => {
  const { client, projectId, read } = await drawnProject(core, 'render_pcb_svg', 'render_schematic_svg')
  const board = await read('renders/pcb.svg')
  const sheets = {
    first: await read('renders/schematic/page-1.svg'),
    second: await read('renders/schematic/page-2.svg'),
  }
  function Sheets() {
    const [page, setPage] = useState<1 | 2>(1)
    return (
      <SelectableSvgViewer
        svg={page === 1 ? sheets.first : sheets.second}
        selectionSource={{ projectId }}
        selectionView="schematic"
        sheetPath={`renders/schematic/page-${page}.svg`}
        onSelectionSheet={(path) => setPage(path.includes('2') ? 2 : 1)}
      />
    )
  }
  const screen = await render(
    <CoreProvider client={client}>
      <div style={{ height: 400 }}>
        <SelectableSvgViewer svg={board} selectionSource={{ projectId }} selectionView="pcb" />
      </div>
    </CoreProvider>,
  )
  await expect.element(list).toBeEnabled()

  // The plug stands here, in millimetres, and on the second sheet.
  const box = parseSvgViewBox(board)!
  const drawn = canvas.element().getBoundingClientRect()
  const position = { x: ((103.5 - box.x) / box.width) * drawn.width, y: ((84 - box.y) / box.height) * drawn.height }
  // The project has changed and is being looked through: the click counts afterwards.
  let finish = () => {}
  const looked = new Promise<void>((resolve) => {
    finish = resolve
  })
  const look = client.outputReceipts
  const looking = vi.spyOn(client, 'outputReceipts').mockImplementation(async (...files) => {
    await looked
    return look(...files)
  })
  await client.writeFile(projectId, 'renders/top.png.revision.json', '{}')
  await vi.waitFor(() => expect(looking).toHaveBeenCalled())
  await canvas.click({ position })
  finish()
  await expect.element(highlight('J1')).toBeInTheDocument()
  await expect.element(list).toHaveValue('J1')
  await expect.element(status).toHaveTextContent('J1 selected across views')

  await screen.rerender(
    <CoreProvider client={client}>
      <div style={{ height: 400 }}>
        <Sheets />
      </div>
    </CoreProvider>,
  )
  await expect.element(highlight('J1')).toBeInTheDocument()
  canvas.element().focus()
  await userEvent.keyboard('{Escape}')
  await expect.element(highlight('J1')).not.toBeInTheDocument()
  await expect.element(status).toHaveTextContent('Click a part to highlight it across views')
})

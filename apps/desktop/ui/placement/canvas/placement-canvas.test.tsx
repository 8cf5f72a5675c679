/*
 * Drives the canvas component in a browser with pointer, key and drop events and checks what it
 * tells its surroundings. Editor plays the page around it: a store holds the session and selection
 * and feeds them back, while most other callbacks are only noted in told. Events are given in
 * board millimetres and converted by at, which is right only once open has waited for the board to
 * be fitted. beforeEach puts the store back and empties told, so that no test builds on another.
 */
import { flushSync } from 'react-dom'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { spreadFingers } from '../../../../../tests/fingers.ts'
import { importBoard } from '../geometry/board/import-board.ts'
import { copySession, type PlacementSession } from '../geometry/board/session.ts'
import type { CanvasInputs } from './inputs.ts'
import { PlacementCanvas } from './placement-canvas.tsx'

/** Two millimetres wide and high, with a courtyard. */
const footprint = (ref: string, x: number, more = '') => `(footprint "Lib:Part" (layer "F.Cu") ${more} (at ${x} 10)
  (property "Reference" "${ref}")
  (fp_rect (start -1 -1) (end 1 1) (layer "F.CrtYd"))
  (pad "1" smd rect (at 0 0) (size 1 1) (layers "F.Cu")))`

/**
 * Courtyards reach 1 mm to each side, so R1 covers x from 4 to 6, R2 from 14 to 16 and J1 from 24
 * to 26. J1 is the locked one.
 */
const BOARD = `(kicad_pcb (version 20260206)
  (gr_rect (start 0 0) (end 30 20) (layer "Edge.Cuts"))
  ${footprint('R1', 5)} ${footprint('R2', 15)} ${footprint('J1', 25, 'locked')})`

const INPUTS: Omit<CanvasInputs, 'session' | 'selection'> = {
  edges: [],
  findings: [],
  net: 'selected',
  side: 'both',
  push: true,
  grid: 0.25,
  mode: 'select',
  disabled: false,
  focus: { ids: [], nonce: 0 },
  zoom: { factor: 1, nonce: 0 },
  gap: null,
  swapActive: false,
}

interface Shown {
  session: PlacementSession
  selection: readonly string[]
}

const editor = createStore<Shown>(() => ({ session: importBoard(BOARD), selection: [] }))
/** What else the canvas has told. */
let told: unknown[][]
let zoom: number

/** How the parts stand: "R1 5 10". */
const places = () => editor.getState().session.parts.map(({ ref, x, y }) => `${ref} ${x} ${y}`)
const selected = () => {
  const { session, selection } = editor.getState()
  return session.parts.filter(({ id }) => selection.includes(id)).map(({ ref }) => ref)
}

function Editor(inputs: Partial<CanvasInputs>) {
  const tell =
    (name: string) =>
    (...values: unknown[]) =>
      void told.push([name, ...values])
  // The order of the spreads counts: what a test passes overrides INPUTS, and the store's session
  // and selection override both.
  return (
    <div style={{ position: 'fixed', left: 0, top: 0, width: 664, height: 464 }}>
      <PlacementCanvas
        {...INPUTS}
        {...inputs}
        {...useStore(editor)}
        onSelection={(selection) => editor.setState({ selection })}
        onCommit={(session) => editor.setState({ session })}
        onRotate={tell('rotate')}
        onUndo={tell('undo')}
        onRedo={tell('redo')}
        onError={tell('error')}
        onResize={tell('resize')}
        onArea={tell('area')}
        onEscape={tell('escape')}
        onFile={tell('file')}
        onFootprint={tell('footprint')}
        onZoom={(percent) => void (zoom = percent)}
      />
    </div>
  )
}

const canvas = () => document.querySelector<HTMLCanvasElement>('.zq-placement-canvas')!

/** The board of 30 × 20 mm is fitted into 600 × 400 pixels, with 32 on each side. */
const SCALE = 20
/**
 * The middle of R1, (5, 10) on the board, is at (132, 232) in the window.
 */
const at = (x: number, y: number) => ({ clientX: 32 + x * SCALE, clientY: 32 + y * SCALE })

function point(type: string, x: number, y: number, more: PointerEventInit = {}) {
  const event = new PointerEvent(type, { ...at(x, y), pointerId: 1, bubbles: true, cancelable: true, ...more })
  // The canvas gets its new inputs when React renders, and that has to be done before the next
  // event, or a release could still work with the selection or layout from before the press.
  flushSync(() => canvas().dispatchEvent(event))
}

function drag([fromX, fromY]: [number, number], [toX, toY]: [number, number], more?: PointerEventInit) {
  point('pointerdown', fromX, fromY, more)
  point('pointermove', (fromX + toX) / 2, (fromY + toY) / 2, more)
  point('pointermove', toX, toY, more)
  point('pointerup', toX, toY, more)
}

async function open(inputs: Partial<CanvasInputs> = {}) {
  await render(<Editor {...inputs} />)
  // The stage fits the board in an animation frame that it requests when it appears. After two
  // frames that has run, and the scale is the one that at relies on.
  await new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))
}

beforeEach(async () => {
  // The same session object is handed out again, not a newly parsed one, so a test that changes a
  // part has to do so in a copy.
  editor.setState(editor.getInitialState(), true)
  told = []
  await page.viewport(800, 600)
})

test('parts follow the pointer by steps of the grid, push others aside, and keep their place when they are locked', async () => {
  await open()
  // In steps of 0.25, the 0.3 to the right become 0.25 and the 0.4 down become 0.5.
  drag([5, 10], [5.3, 10.4])
  expect(places()).toEqual(['R1 5.25 10.5', 'R2 15 10', 'J1 25 10'])
  expect(selected()).toEqual(['R1'])

  const clock = vi.spyOn(performance, 'now').mockReturnValue(0) // however busy the computer is, there is time to push
  drag([5.25, 10.5], [14.25, 10.5])
  clock.mockRestore()
  expect(places()[0]).toBe('R1 14.25 10.5')
  // R1 now ends at 14.25 + 1 = 15.25, and R2 needs another 1 to its own middle.
  expect(editor.getState().session.parts[1]!.x).toBeGreaterThanOrEqual(16.25)

  drag([25, 10], [20, 10])
  expect(places()[2]).toBe('J1 25 10')
})

test('a drag that Escape ends, or whose layout has changed meanwhile, moves nothing', async () => {
  await open()
  point('pointerdown', 5, 10)
  point('pointermove', 8, 10)
  await userEvent.keyboard('{Escape}')
  // The button is still down when Escape comes; this late release finds no gesture and must not
  // commit the move.
  point('pointerup', 8, 10)
  expect(places()[0]).toBe('R1 5 10')
  expect(told).toEqual([['escape']])

  point('pointerdown', 5, 10)
  point('pointermove', 8, 10)
  // Stands for a change from elsewhere during the drag. A new session object is what makes the
  // stage drop its gesture, and R1 has to stay at 5 while R2 keeps the new place.
  const others = copySession(editor.getState().session)
  others.parts[1]!.y = 15
  flushSync(() => editor.setState({ session: others }))
  point('pointerup', 8, 10)
  expect(places()).toEqual(['R1 5 10', 'R2 15 15', 'J1 25 10'])
})

test('two fingers zoom, also where the first one touches a part, and move and select nothing', async () => {
  await open()
  const { clientX: x, clientY: y } = at(5, 10)
  // The fingers start 100 pixels apart around a point 50 pixels right of R1's middle, so one of
  // them is on R1. Twice the distance is a zoom of 200 %.
  await spreadFingers({ x: x + 50, y }, 100, 200)
  expect([zoom, places(), selected()]).toEqual([200, ['R1 5 10', 'R2 15 10', 'J1 25 10'], []])
})

test('keys move parts and choose all of them', async () => {
  await open()
  // A press without a move selects R1 and gives the canvas the focus, without which the keys would
  // not reach it.
  point('pointerdown', 5, 10)
  point('pointerup', 5, 10)
  // An arrow moves by one grid step of 0.25; with Shift it is 1.25 here, five steps.
  await userEvent.keyboard('{ArrowRight}{Shift>}{ArrowDown}{/Shift}')
  expect(places()[0]).toBe('R1 5.25 11.25')
  // The arrow lifts R1 and R2 by 0.25 but leaves the locked J1, although it is selected too.
  // Turning and undoing are only told, so the places stay as they are.
  await userEvent.keyboard('{Control>}a{/Control}{ArrowUp}r{Control>}z{/Control}')
  expect(selected()).toEqual(['R1', 'R2', 'J1'])
  expect(places()).toEqual(['R1 5.25 11', 'R2 15 9.75', 'J1 25 10'])
  expect(told).toEqual([['rotate'], ['undo']])
})

test('a box selects what lies in it as a whole', async () => {
  await open()
  // The box ends at 14.5, inside R2, which begins at 14: being touched is not enough.
  drag([1, 5], [14.5, 15])
  expect(selected()).toEqual(['R1'])
  drag([12, 5], [18, 15], { shiftKey: true })
  expect(selected()).toEqual(['R1', 'R2'])
  // A box without a size is a click on the empty board, which clears the selection.
  drag([10, 2], [10, 2])
  expect(selected()).toEqual([])
})

test('the corner of the board proposes another size, within its limits', async () => {
  // Without a grid the proposed sizes are exactly where the pointer was let go.
  await open({ grid: 0 })
  drag([30, 20], [31, 19])
  // The first proposal was only noted, so the corner is still at (30, 20). Beyond the opposite
  // corner the size stops at 5 by 5.
  drag([30, 20], [-10, -10])
  expect(told).toEqual([
    ['resize', 31, 19],
    ['resize', 5, 5],
  ])
})

test('an area that is drawn has to have a size', async () => {
  await open({ mode: 'area' })
  // Drawn up and to the left, the area is still told by its upper left corner, (4, 5), and a
  // positive size, 4 by 3.
  drag([8, 8], [4, 5])
  // Wide enough with 1 mm, but only 0.2 mm tall.
  drag([8, 8], [9, 8.2])
  expect(told).toEqual([
    ['area', 4, 5, 4, 3],
    ['error', 'Draw an area at least 0.5 mm wide and tall.'],
  ])
})

test('where nothing can be edited, one can still look around', async () => {
  await open({ disabled: true })
  drag([5, 10], [8, 10])
  expect([places()[0], selected()]).toEqual(['R1 5 10', []])
  // The middle button pans even here, and must neither move R1 nor change the selection.
  drag([5, 10], [8, 12], { button: 1 })
  await userEvent.keyboard('{Control>}a{/Control}{ArrowRight}r')
  expect(selected()).toHaveLength(3)
  expect([places()[0], told]).toEqual(['R1 5 10', []])
})

test('a footprint that is dropped on a part is compared with that part', async () => {
  await open()
  const drop = async (name: string, text: string) => {
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(new File([text], name))
    canvas().dispatchEvent(new DragEvent('drop', { ...at(15, 10), dataTransfer, bubbles: true, cancelable: true }))
    // The file is read asynchronously, so the answer comes some time after the event.
    await expect.poll(() => told.length).toBeGreaterThan(0)
    // Hands over what was told and empties the list, or the next drop would stop waiting at once.
    return told.splice(0)
  }
  const [[kind, choice, target, place]] = (await drop('R_0402.kicad_mod', '(footprint "R_0402")')) as [unknown[]]
  expect([kind, target, place]).toEqual(['footprint', '1', [15, 10]])
  expect(choice).toMatchObject({ name: 'R_0402', part: { footprint: 'R_0402' } })
  expect(await drop('bad.kicad_mod', 'no')).toEqual([['error', 'Expected a KiCad S-expression.']])
  expect(await drop('board.kicad_pcb', BOARD)).toMatchObject([['file', { name: 'board.kicad_pcb' }]])
})

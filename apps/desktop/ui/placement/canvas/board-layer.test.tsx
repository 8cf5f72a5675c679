/*
 * Checks that a picture updated piece by piece matches one painted whole. One BoardLayer is kept
 * through a list of steps that change the scene or the view, and after each its pixels are
 * compared with those of a fresh layer, which has to paint everything. Each step starts from the
 * picture the last one left, so their order matters.
 */
import { expect, test } from 'vitest'
import { importBoard } from '../geometry/board/import-board.ts'
import { copySession } from '../geometry/board/session.ts'
import { BoardLayer, type BoardScene, type Frame } from './board-layer.ts'

const part = (ref: string, x: number, y: number) => `(footprint "Lib:Part" (layer "F.Cu") (at ${x} ${y} 30)
  (property "Reference" "${ref}")
  (fp_line (start -1 -1) (end 1 1) (layer "F.SilkS")) (fp_rect (start -2 -1) (end 2 1) (layer "F.CrtYd"))
  (pad "1" thru_hole oval (at -1 0) (size 1 1.5) (drill 0.5)))`

/**
 * R1, R2 and R3 stand about 2 mm apart with outlines 4 mm wide, so they overlap: repainting one
 * must bring back its neighbours too.
 */
const session = importBoard(`(kicad_pcb (gr_rect (start 0 0) (end 30 20) (layer "Edge.Cuts"))
  ${part('R1', 5, 10)} ${part('R2', 7, 10.5)} ${part('R3', 8.5, 9)} ${part('U1', 25, 10)})`)

const theme = {
  background: '#111',
  dots: '#333',
  panel: '#222',
  board: '#444',
  accent: '#ad7',
  muted: '#999',
  warning: '#fa5',
  text: '#eee',
  face: 'sans-serif',
}
const scene: BoardScene = {
  session,
  baseline: undefined,
  selected: new Set(),
  named: new Set(),
  side: 'both',
  hasHandle: true,
  hasGround: true,
}
const frame: Frame = { view: { x: 10.3, y: 20.7, scale: 15 }, size: { width: 400, height: 300 }, ratio: 1, theme }

const pixels = (canvas: HTMLCanvasElement) =>
  canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height).data

test('what is painted bit by bit looks as if it were painted at once', () => {
  const moved = copySession(session)
  moved.parts[1]!.x += 1.7
  const area = { id: 'a', name: 'Reserved 1', side: 'both', x: 3, y: 3, w: 4, h: 4, margin: 1 } as const
  // From 10.3, 20.7 to 37.3, 9.7 is 27 and -11 whole pixels, so the kept picture is shifted. The
  // half pixel after that can't be, and everything is painted.
  const steps: [string, BoardScene, Frame][] = [
    ['a part between two others moves', { ...scene, session: moved }, frame],
    ['parts are selected and named', { ...scene, selected: new Set(['0', '3']), named: new Set(['2']) }, frame],
    ['the board is pushed aside', scene, { ...frame, view: { x: 37.3, y: 9.7, scale: 15 } }],
    ['and by less than a pixel', scene, { ...frame, view: { x: 37.8, y: 9.7, scale: 15 } }],
    ['a part goes', { ...scene, session: { ...session, parts: session.parts.slice(1) } }, frame],
    ['room is reserved', { ...scene, session: { ...session, reservedAreas: [area] } }, frame],
    ['a preview shows what was', { ...scene, session: moved, baseline: session }, frame],
  ]
  const layer = new BoardLayer()
  layer.paint(scene, frame)
  const differences = steps.map(([name, nextScene, nextFrame]) => {
    const step = pixels(layer.paint(nextScene, nextFrame))
    const whole = pixels(new BoardLayer().paint(nextScene, nextFrame))
    // Browsers smooth edges a little differently when only a part of them is painted.
    const worst = step.reduce((most, value, index) => Math.max(most, Math.abs(value - whole[index]!)), 0)
    // A channel may be off by 39 of 255; from 40 on, the step's name and worst value appear in the
    // failed comparison.
    return worst < 40 ? 'none' : `${name}: ${worst}`
  })
  expect(differences).toEqual(steps.map(() => 'none'))
})

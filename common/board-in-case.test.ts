import { expect, test } from 'vitest'
import {
  editEnclosureBoardPose,
  enclosureBoardPlacement,
  enclosureBoardPose,
  enclosureComponents,
  overlap,
  placeRect,
  rotateRect,
} from './board-in-case.ts'

const outline = { minX: 100, minY: 50, maxX: 140, maxY: 70 }
const placement = { path: 'board.kicad_pcb', x: -90, y: -40, z: 5, rotation: 0, locked: true }

test('a board turns about the centre of its outline', () => {
  const turned = editEnclosureBoardPose(placement, outline, 'rotation', 90)
  const pose = enclosureBoardPose(turned, outline)
  expect(pose.position.map((value) => Math.round(value * 1e6) / 1e6)).toEqual([30, 20, 5])
  expect(turned).toMatchObject({ path: 'board.kicad_pcb', rotation: 90, locked: true })
  const room = placeRect(turned, outline)
  expect([room.minX, room.maxX, room.minY, room.maxY].map(Math.round)).toEqual([20, 40, 0, 40])
  expect(enclosureBoardPose(editEnclosureBoardPose(turned, outline, 'x', 7), outline).position[0]).toBeCloseTo(7)
})

test('refuses a position that is no number', () => {
  expect(() => enclosureBoardPlacement(placement, outline, [0, Number.NaN, 0], 0)).toThrow(
    'Enter a valid board position.',
  )
})

test('older records name their parts apart', () => {
  const bounds = { minX: 0, minY: 0, maxX: 1, maxY: 1 }
  const old = {
    tallParts: [{ ref: 'C1', bounds, heightMm: 9 }],
    connectors: [
      { ref: 'J1', heightMm: 3, face: { bounds } },
      { ref: 'J2', heightMm: 3 },
    ],
  }
  expect(enclosureComponents(old).map(({ ref, bottom }) => [ref, bottom])).toEqual([
    ['C1', false],
    ['J1', false],
  ])
  expect(enclosureComponents({ ...old, components: [] })).toEqual([])
})

test('boxes that are turned by quarters stay exact', () => {
  const board = { minX: 0.1, minY: 0.2, maxX: 40.3, maxY: 20.7 }
  expect(rotateRect(board, 90)).toEqual({ minX: -20.7, minY: 0.1, maxX: -0.2, maxY: 40.3 })
  expect(rotateRect(board, -90)).toEqual(rotateRect(board, 270))
  expect(rotateRect(board, 45).maxY).toBeCloseTo((40.3 + 20.7) * Math.SQRT1_2)
})

test('boxes just as far apart as they have to be are not too close', () => {
  const beside = (x: number) => ({ minX: x, minY: 0, maxX: x + 5, maxY: 5 })
  const distances = [3, 3 - 2e-5, -1]
  expect(distances.map((distance) => overlap(beside(0), beside(5 + distance), 3))).toEqual([false, true, true])
})

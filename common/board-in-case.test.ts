import { expect, test } from 'vitest'
import {
  editEnclosureBoardPose,
  enclosureBoardPlacement,
  enclosureBoardPose,
  enclosureComponents,
  placeRect,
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

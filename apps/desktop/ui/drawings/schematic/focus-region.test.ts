/*
 * Checks that the focus region leaves room around a component and stays within the page.
 */
import { expect, test } from 'vitest'
import { schematicFocusRegion } from './focus-region.ts'

const page = { width: 297, height: 210 }

// For x = 400, the place moves to the edge at 297; the region then runs from 262 to 297.
test.each([
  ['one unit', [[10, 12]], { x: 0, y: 0, width: 45, height: 47 }],
  [
    'two units',
    [
      [250, 190],
      [280, 200],
    ],
    { x: 215, y: 155, width: 82, height: 55 },
  ],
  ['a symbol beside the page', [[400, -50]], { x: 262, y: 0, width: 35, height: 35 }],
] as const)('shows the surroundings of %s, within the page', (_case, places, region) => {
  const points = places.map(([x, y]) => ({ x, y, unit: 1 }))
  expect(schematicFocusRegion({ points, page })).toEqual(region)
})

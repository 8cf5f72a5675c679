/*
 * Loads the bundled footprints and example boards through their lazy loaders and checks the
 * shipped data itself: how many entries there are, how a footprint file is laid out, and that both
 * boards parse into sessions without findings.
 */
import { expect, test } from 'vitest'
import { readPlacement } from '../geometry/board/load-session.ts'
import { issues } from '../geometry/collisions/findings.ts'
import { loadPlacementExamples } from './placement-examples.ts'
import { loadPlacementLibrary } from './placement-library.ts'

test('every footprint is a file of its own with a courtyard', async () => {
  const library = await loadPlacementLibrary()
  expect(library).toHaveLength(42)
  expect(new Set(library.map(({ part }) => part.geometrySource))).toEqual(new Set(['courtyard']))
  expect(library[0]).toMatchObject({ title: 'Resistor 0402', file: 'R_0402_1005Metric.kicad_mod' })
  // `[^]*` also matches line breaks, which `.` would not, so the pattern spans the whole file and
  // holds its beginning and end to CRLF.
  expect(library[0]?.text).toMatch(/^\(footprint "R_0402_1005Metric"\r\n\t\(version 20260206\)\r\n[^]*\r\n\)\r\n$/)
})

test('the example boards have nothing wrong', async () => {
  const sessions = (await loadPlacementExamples()).map(({ name, text }) => readPlacement(text, `${name}.kicad_pcb`))
  expect(sessions.map((session) => [session.name, session.parts.length, issues(session)])).toEqual([
    ['usb-timer', 13, []],
    ['constraint-board', 13, []],
  ])
})

/*
 * Checks which files are offered in place of a board's missing KiCad file: by folder, ending,
 * order and number.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { expect, test } from 'vitest'
import { nativeSourceCandidates } from './native-sources.ts'

const files = (...paths: string[]) => paths.map((path) => ({ path }))

test("a board's files are looked for beside those of other boards and of tools", () => {
  const source = (directory: string) => ({ source: { location: 'project', directory } })
  const boards = { sources: [source('.'), source('sensor')] } as unknown as ProjectBoardSources
  const found = files('b.kicad_pcb', 'a/B.KICAD_PCB', 'sensor/c.kicad_pcb', 'placement/d.kicad_pcb', 'e.kicad_sch')
  // "sensor/" belongs to another board and "placement" is a tool's folder, so both are left out;
  // the ending counts in capitals too.
  expect(nativeSourceCandidates(found, 'pcb', '.', boards)).toEqual(['a/B.KICAD_PCB', 'b.kicad_pcb'])
  expect(nativeSourceCandidates(found, 'pcb', 'sensor', boards)).toEqual(['sensor/c.kicad_pcb'])
  expect(nativeSourceCandidates(found, 'schematic')).toEqual(['e.kicad_sch'])
  // The names run from 99 down to 60. Sorting comes before the cut, so 60 to 89 remain.
  const many = files(...Array.from({ length: 40 }, (_, index) => `${99 - index}.kicad_sch`))
  expect(nativeSourceCandidates(many, 'schematic')).toHaveLength(30)
  expect(nativeSourceCandidates(many, 'schematic')[0]).toBe('60.kicad_sch')
})

import { expect, test } from 'vitest'
import { openInKicad } from './project-files.ts'

test.each<[string, string[], string | undefined]>([
  ['its lock', ['boards/a/~board.kicad_pcb.lck'], 'this board'],
  ['only its own copy, after the lock has gone', ['boards/a/_autosave-board.kicad_pcb'], 'this board'],
  ['both editors', ['boards/a/~board.kicad_pcb.lck', 'boards/a/~board.kicad_sch.lck'], 'this board and its schematic'],
  ['the lock of another board', ['~board.kicad_pcb.lck'], undefined],
])('tells of a design that KiCad has open by %s', (_case, files, told) => {
  const notice = openInKicad(['boards/a/board.kicad_pcb', 'boards/a/board.kicad_sch'], files)
  expect(/KiCad has (.*) open,/.exec(notice ?? '')?.[1]).toBe(told)
})

test.each([
  ['the first sheet of its schematic', 'boards/a/~board.kicad_sch.lck', true],
  ['the same under the name that it was imported with', 'boards/a/~main.kicad_sch.lck', true],
  ['another schematic', '~board.kicad_sch.lck', false],
  ['the board', 'boards/a/~board.kicad_pcb.lck', false],
])('a sheet below the first is open with %s', (_case, mark, isOpen) => {
  const files = ['board.kicad_sch', 'boards/a/board.kicad_sch', 'boards/a/sheets/power.kicad_sch', mark]
  expect(openInKicad(['boards/a/sheets/power.kicad_sch'], files) !== undefined).toBe(isOpen)
})

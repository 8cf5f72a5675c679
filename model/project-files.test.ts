import { expect, test } from 'vitest'
import { openInKicad } from './project-files.ts'

test.each<[string, string[], string | undefined]>([
  ['its lock', ['boards/a/~board.kicad_pcb.lck'], 'this board'],
  ['only its own copy, after the lock has gone', ['boards/a/_autosave-board.kicad_pcb'], 'this board'],
  ['both editors', ['boards/a/~board.kicad_pcb.lck', 'boards/a/~board.kicad_sch.lck'], 'this board and its schematic'],
  ['the lock of another board', ['~board.kicad_pcb.lck'], undefined],
])('tells of a design that KiCad has open by %s', (_case, files, told) => {
  const notice = openInKicad(['boards/a/board.kicad_pcb', 'boards/a/board.kicad_sch'], files)
  expect(/KiCad has (.*) open/.exec(notice ?? '')?.[1]).toBe(told)
})

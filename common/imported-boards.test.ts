/*
 * Checks how boards are sorted, recognised as backups and labelled, all from their paths alone.
 */
import { expect, test } from 'vitest'
import { importedBoardLabel, isBackupBoard, sortImportedBoards } from './imported-boards.ts'

test('the newest version comes first, after the boards at the root', () => {
  const boards = ['hw/V1.2/a.kicad_pcb', 'docs/a.kicad_pcb', 'hw/V1.10/a.kicad_pcb', 'hw/V2/b.kicad_pcb', 'a.kicad_pcb']
  const [v1_2, docs, v1_10, v2, root] = boards
  expect(sortImportedBoards(boards)).toEqual([root, v2, v1_10, v1_2, docs])
  expect(sortImportedBoards(boards, 'path')).toEqual([root, docs, v1_2, v1_10, v2])
  // Missing numbers count as zero, so V2 equals V2.0 and the path decides.
  expect(sortImportedBoards(['V2/a.kicad_pcb', 'V2.0/b.kicad_pcb'])).toEqual(['V2.0/b.kicad_pcb', 'V2/a.kicad_pcb'])
  // The digits of a word and those of a file are no version.
  expect(sortImportedBoards(['x/rev9/a.kicad_pcb', 'x/V9.kicad_pcb', 'x/1_rev/a.kicad_pcb'])[0]).toContain('1_rev')
})

// The word must start a segment and be followed by its end or a separator, or close the segment
// after a separator. In main-backup.kicad_pcb the extension follows, so it doesn't count.
test.each([
  ['backups/main.kicad_pcb', true],
  ['old_archive/main.kicad_pcb', true],
  ['Archive.kicad_pcb', true],
  ['main-backup.kicad_pcb', false],
  ['backupper/main.kicad_pcb', false],
])('%s is a backup: %s', (path, expected) => expect(isBackupBoard(path)).toBe(expected))

test.each([
  ['hardware/main-board/top.kicad_pcb', 'main board'],
  ['usb-timer.KICAD_PCB', 'usb-timer'],
])('%s is called "%s"', (path, expected) => expect(importedBoardLabel(path)).toBe(expected))

/*
 * Upper case and folders, those of Windows too, make no difference; only the last extension
 * counts, and names without one are looked up whole.
 */
import { expect, test } from 'vitest'
import { fileAppearance } from './file-appearance.ts'

test.each([
  ['Board.KICAD_PCB', 'board', 'PCB', 'text'],
  ['exports\\gerbers\\top.GTL', 'data', 'GTL', 'text'],
  ['.gitignore', 'text', 'GITIGNORE', 'text'],
  ['Makefile', 'text', 'TXT', 'text'],
  ['NOTES', 'file', 'FILE', 'none'],
  ['report.PDF', 'text', 'PDF', 'pdf'],
  ['boards.tar.gz', 'archive', 'GZ', 'none'],
  ['a.b/case.stl', 'model', 'STL', 'none'],
])('%s', (path, kind, label, preview) => expect(fileAppearance(path)).toEqual({ kind, label, preview }))

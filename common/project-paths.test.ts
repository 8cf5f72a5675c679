import { expect, test } from 'vitest'
import { ownerOfPath, projectRelativePath } from './project-paths.ts'

test('the innermost directory owns a path, whatever the order', () => {
  const owners = ['.', 'boards', 'boards/left'].map((directory) => ({ directory }))
  const ownerOf = (path: string) => ownerOfPath(path, owners)?.directory
  expect(ownerOf('boards/left/renders/top.png')).toBe('boards/left')
  expect(ownerOf('boards/leftover/top.png')).toBe('boards')
  expect(ownerOf('board.kicad_pcb')).toBe('.')
  expect(ownerOfPath('board.kicad_pcb', owners.slice(1))).toBeUndefined()
})

test.each([
  ['file:///home/ada/lamp/renders/top%20view.png', 'renders/top view.png'],
  ['file://localhost/home/ada/lamp/board.kicad_pcb', 'board.kicad_pcb'],
  ['/home/ada/lamp/notes.md#usage', 'notes.md'],
  ['./renders/top.png', 'renders/top.png'],
  ['file:///home/ada/lamp/../secret.txt', null],
  ['file:///home/ada/lamp/%2e%2e/secret.txt', null],
  ['file:///home/ada/lampshade/a.png', null],
  ['file://server/home/ada/lamp/a.png', null],
  ['https://example.com/home/ada/lamp/a.png', null],
  ['mailto:ada@example.com', null],
  ['100%.png', null],
  ['#usage', null],
])('in the project /home/ada/lamp, %s is %s', (target, path) => {
  expect(projectRelativePath(target, '/home/ada/lamp/')).toBe(path)
})

test('a folder of Windows, and one that is not known', () => {
  const paths = [
    'file:///C:/Users/ada/lamp/a.png',
    'c:\\users\\ada\\lamp\\a.png',
    'C:/Users/ada/other/a.png',
    '.\\renders\\a.png',
  ]
  const onDrive = paths.map((path) => projectRelativePath(path, 'C:\\Users\\ada\\lamp'))
  expect(onDrive).toEqual(['a.png', 'a.png', null, 'renders/a.png'])
  expect(projectRelativePath('file:///home/ada/lamp/a.png', null)).toBeNull()
  expect(projectRelativePath('renders/a.png', null)).toBe('renders/a.png')
})

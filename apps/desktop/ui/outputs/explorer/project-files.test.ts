import { expect, test } from 'vitest'
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { boardFileDestination, buildFileTree, type FileTreeNode } from './project-files.ts'

const listing = (...paths: string[]) => paths.map((path) => ({ path, size: 1, mtime: '' }))
const names = (nodes: FileTreeNode[]): unknown[] =>
  nodes.map(({ name, file, children }) => (file ? name : [name, ...names(children)]))

test('hangs files in their folders: folders first, then by name with numbers by value', () => {
  const tree = buildFileTree(listing('sheet-10.svg', 'renders/a.png', 'sheet-2.svg', 'b\\c//d.txt', '//'))
  expect(names(tree)).toEqual([['b', ['c', 'd.txt']], ['renders', 'a.png'], 'sheet-2.svg', 'sheet-10.svg'])
  expect(tree[0]?.children[0]?.children[0]?.path).toBe('b/c//d.txt')
})

test('keeps the folders of what a query finds', () => {
  const files = listing('renders/top.png', 'children/ren.txt', 'exports/bom.csv')
  expect(names(buildFileTree(files, ' REN '))).toEqual([
    ['children', 'ren.txt'],
    ['renders', 'top.png'],
  ])
})

test('leads from a KiCad file to the view of its board', () => {
  const single = { mode: 'single', sources: [], assembly: null } as unknown as ProjectBoardSources
  expect(boardFileDestination(single, 'board.kicad_sch')).toEqual({ tab: 'schematic', selection: null })
  expect(boardFileDestination(single, 'sub/board.kicad_pcb')).toBeNull()

  const row = (id: string, status: string) => ({
    source: { id, location: 'project', directory: id },
    status,
    pcbPath: `${id}/board.kicad_pcb`,
  })
  const boards = {
    projectId: 'p',
    mode: 'assembly',
    manifestSha256: 'f',
    assembly: { instances: ['lamp', 'gone'].map((id) => ({ id: `${id}-1`, sourceId: id })) },
    sources: [row('lamp', 'available'), row('gone', 'missing'), row('spare', 'available')],
  } as unknown as ProjectBoardSources
  const selection = { projectId: 'p', instanceId: 'lamp-1', sourceId: 'lamp', manifestSha256: 'f' }
  expect(boardFileDestination(boards, 'lamp/board.kicad_pcb')).toEqual({ tab: 'pcb', selection })
  expect(boardFileDestination(boards, 'gone/board.kicad_pcb')).toBeNull()
  expect(boardFileDestination(boards, 'spare/board.kicad_pcb')).toBeNull()
})

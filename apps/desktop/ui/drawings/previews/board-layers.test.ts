import { expect, test } from 'vitest'
import { boardLayerColor, boardLayerLabel, combineBoardLayers } from './board-layers.ts'

test.each([
  ['F.Cu', 'Top copper'],
  ['In2.Cu', 'Inner 2 copper'],
  ['User.1', 'User.1'],
])('%s is called %s', (name, label) => expect(boardLayerLabel(name)).toBe(label))

test.each([
  ['<g style="fill: #AA0000; stroke:#aa0000"/><g style="stroke:#00BB00"/>', '#aa0000'],
  ['<g style="stroke:#00bb00"/><g style="stroke:#aa0000"/>', '#00bb00'],
  ['<g style="fill:#000000;stroke:#ffffff" fill="#123456"/>', '#9baea5'],
])('the colour of %s is %s', (svg, color) => expect(boardLayerColor(svg)).toBe(color))

test('the layers on show lie in one drawing, the front over the back, in the frame of the first', () => {
  const layers = [
    { name: 'F.Cu', svg: '<?xml version="1.0"?>\n<svg viewBox="0 0 5 3"><path d="M0 0"/></svg>\n' },
    { name: 'In1.Cu', svg: '<svg><a/></svg>' },
    { name: 'In2.Cu', svg: '<svg><b/></svg>' },
    { name: 'B.Cu', svg: '<svg viewBox="0 0 5 3"><svg><circle/></svg></svg>' },
    { name: 'F.Fab', svg: '<svg><i/></svg>' },
  ]
  const inside = new Set(['In1.Cu', 'In2.Cu', 'F.Fab'])
  expect(combineBoardLayers(layers, new Set())).toBe(
    '<svg viewBox="0 0 5 3"><g><svg><circle/></svg></g><g><b/></g><g><a/></g><g><path d="M0 0"/></g><g><i/></g></svg>',
  )
  expect(combineBoardLayers(layers, new Set([...inside, 'F.Cu']))).toBe(
    '<svg viewBox="0 0 5 3"><g><svg><circle/></svg></g></svg>',
  )
  expect(combineBoardLayers(layers, new Set([...inside, 'F.Cu', 'B.Cu']))).toBe('<svg viewBox="0 0 5 3"></svg>')
  expect(combineBoardLayers([], new Set())).toBe('')
})

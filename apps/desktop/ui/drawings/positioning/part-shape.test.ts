import { expect, test } from 'vitest'
import { partShape } from './part-shape.ts'

const box = { x: 0, y: 0, width: 4, height: 2 }
const hull = [
  { x: 0, y: 0 },
  { x: 4, y: 0 },
  { x: 4, y: 2 },
]
const at = { x: 2, y: 1, rotation: 90 }

test('a part is shown by its outline and pads, and by what is around it where the drawing has none', () => {
  const svg =
    '<svg><g class="bp-part" data-ref="R1"><path class="bp-body" fill="none" d="M0 0"/></g>' +
    '<g class="bp-part" data-ref="R&amp;D"><path class="bp-body" fill="none" d="M1 1"/>' +
    '<path class="bp-pad" data-pin="1" fill="#fff" stroke-width="0.2" d="M2 2"/><text>1</text></g>' +
    '<g class="bp-part" data-ref="R2"><path class="bp-pad" d="M3 3"/></g></svg>'
  expect(partShape(svg, { ref: 'R&D', box, hull }, at)).toEqual({
    ref: 'R&D',
    at,
    box,
    body: 'M1 1',
    pads: [{ d: 'M2 2', width: 0.2 }],
  })
  expect(partShape('<svg/>', { ref: 'R1', box, hull }, at)).toMatchObject({ body: 'M0 0L4 0L4 2Z', pads: [] })
})

import { expect, test } from 'vitest'
import { popoverPlace, type PopoverSurroundings } from './popover-place.ts'

const box = (left: number, top: number, width: number, height: number) => ({
  left,
  top,
  right: left + width,
  bottom: top + height,
})

const around: PopoverSurroundings = {
  mode: 'parts',
  openAbove: false,
  viewport: { width: 1440, height: 900 },
  canvas: box(0, 60, 1440, 840),
  drawing: box(400, 200, 640, 400),
  marker: box(700, 300, 28, 28),
  control: box(750, 330, 80, 30),
  contentHeight: 300,
}
const wide = box(100, 200, 1300, 600)

test.each<[string, Partial<PopoverSurroundings>, object]>([
  ['left of the drawing', {}, { left: 46, top: 230, width: 330 }],
  ['right of the drawing', { drawing: box(100, 200, 640, 400) }, { left: 764, top: 230 }],
  ['right of the place', { drawing: wide }, { left: 740, top: 320 }],
  ['left of the place', { drawing: wide, marker: box(1200, 700, 28, 28) }, { left: 830, top: 510 }],
  ['within the window, whatever is in sight', { drawing: wide, marker: box(-900, 300, 28, 28) }, { left: 12 }],
  ['below its tools', { drawing: wide, marker: null }, { left: 500, top: 372, maxHeight: 440 }],
  [
    'above its tools',
    { drawing: wide, marker: null, control: box(750, 700, 80, 30) },
    { left: 500, top: 386, maxHeight: 470 },
  ],
  ['at the edge of the canvas', { mode: 'outline' }, { left: 1096, top: 142, width: 320, maxHeight: 670 }],
])('opens %s', (_where, changes, place) => expect(popoverPlace({ ...around, ...changes })).toMatchObject(place))

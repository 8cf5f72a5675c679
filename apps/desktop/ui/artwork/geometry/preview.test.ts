/*
 * Checks the SVG drawing of a board and the queue that asks for previews. The drawings come from
 * one small board with a single round mark or none, and most are compared as short lists of their
 * elements, so that a failure shows layers and their order instead of markup. Sizes, numbers and
 * ids are looked up in the SVG text itself. In the queue's test, the test plays the worker by
 * calling complete with numbers of its choice.
 */
import { expect, test } from 'vitest'
import type { ArtPrimitive } from '@orvenix/model/artwork/artwork'
import { resolveArtOptions, type RawArtOptions } from '@orvenix/model/artwork/options'
import { latestPreviewQueue } from './preview-queue.ts'
import { previewSvg } from '@orvenix/model/artwork/preview-svg'

const board: RawArtOptions = { widthMm: 80, heightMm: 50, color: 'green', outline: 'rectangle' }
/**
 * A negative zero and a fraction without end, to see that they are written as 0 and
 * 0.5111111111111111.
 */
const dot: ArtPrimitive = { kind: 'circle', x: -0, y: 46 / 90, d: 1 }
const draw = (options: Partial<RawArtOptions> = {}, ...form: [printOnly?: boolean, boardOnly?: boolean]) =>
  previewSvg(resolveArtOptions({ ...board, ...options }), [dot], ...form)
/** Its elements in their order: the layer, else the name, with what fills it. */
const parts = (svg: string) =>
  [...svg.matchAll(/<(\w+)([^>]*)>/g)].map(([, name, attributes]) => {
    const value = (key: string) => attributes!.match(new RegExp(` ${key}="([^"]*)"`))?.[1]
    // A fill of "none" is still a fill, so the outline of the board reads "path none" and its
    // stroke is not looked at.
    return [value('data-layer') ?? name, value('fill') ?? value('stroke'), value('fill-opacity')]
      .filter(Boolean)
      .join(' ')
  })
const DOT = 'circle #f4efd8'
const BOARD = ['rect', 'fr4 #c9b56a']

// SVG paints in the order of its elements, so each list runs from the bottom to the top. In the
// case with openings, the black circle on white within the mask element is what cuts the hole for
// the mark.
test.each<[string, string, string[]]>([
  [
    'silkscreen',
    draw(),
    [
      'svg',
      'defs',
      'clipPath',
      'rect',
      'rect #111',
      'g',
      'fr4 #c9b56a',
      'copper-fill #c4a35a',
      'mask #2f6b3a 0.75',
      'silk',
      DOT,
      'path none',
    ],
  ],
  [
    'openings in the solder mask',
    draw({ layers: ['mask'], fillCopper: false }, false, true),
    [
      'svg',
      'defs',
      'clipPath',
      'rect',
      'mask',
      'rect #fff',
      'circle #000',
      'g',
      'fr4 #c9b56a',
      'mask #2f6b3a 0.75',
      'path none',
    ],
  ],
  [
    'copper',
    draw({ layers: ['copper'] }, false, true),
    [
      'svg',
      'defs',
      'clipPath',
      ...BOARD.slice(0, 1),
      'g',
      'fr4 #c9b56a',
      'copper',
      'circle #c4a35a',
      'mask #2f6b3a 0.75',
      'path none',
    ],
  ],
  [
    'colours on a printed ground',
    draw({ colorMode: 'multicolor', printedBackground: '#123456' }, false, true),
    [
      'svg',
      'defs',
      'clipPath',
      'rect',
      'g',
      'fr4 #c9b56a',
      'copper-fill #c4a35a',
      'mask #e8e4d8 1',
      'printed-background #123456',
      'silk',
      DOT,
      'path none',
    ],
  ],
  [
    'nothing but the print',
    draw({ colorMode: 'multicolor', printedBackground: '#123456' }, true, true),
    ['svg', 'defs', 'clipPath', 'rect', 'g', 'printed-background #123456', 'silk', DOT],
  ],
])('draws %s', (_case, svg, expected) => expect(parts(svg)).toEqual(expected))

test('the drawing has the size of the board, and numbers that lose nothing', () => {
  // A surround of 4 mm on each side makes 80 by 50 into 88 by 58, starting at -4.
  expect(draw()).toContain('viewBox="-4 -4 88 58" width="88mm" height="58mm" data-layers="silk"')
  expect(draw({}, false, true)).toContain('viewBox="0 0 80 50" width="80mm" height="50mm"')
  expect(draw()).toContain('<circle cx="0" cy="0.5111111111111111" r="0.5" fill="#f4efd8"/>')
  expect(draw()).toContain('<path d="M 0 0 L 80 0 L 80 50 L 0 50 L 0 0 Z" fill="none"')
})

test('drawings that differ have other ids, or one on the same page would be cut out by the mask of the other', () => {
  const thumbnail = resolveArtOptions({
    style: 'realistic',
    color: 'white',
    outline: 'rectangle',
    widthMm: 30,
    heightMm: 20,
    marginMm: 1,
    pitchMm: 1,
    colorMode: 'multicolor',
    recolor: { mode: 'original' },
  })
  expect(previewSvg(thumbnail, [])).toContain('<clipPath id="qk-board-art-b11cf5b2-24b5b642-outline"')
  // The same options with one mark more must change the id, so it depends on the marks, too.
  expect(previewSvg(thumbnail, [dot])).not.toContain('b11cf5b2')
})

test('one drawing is made at a time, and only the newest wish is shown', () => {
  const [sent, shown]: [string[], string[]] = [[], []]
  const queue = latestPreviewQueue<string, string>(
    (id, input) => sent.push(`${id} ${input}`),
    (result) => shown.push(result),
  )
  // Only "a" goes out at once. The others get the numbers 2 to 4 while they wait, and each takes
  // the place of the one before.
  for (const input of ['a', 'b', 'c', 'd']) queue.request(input)
  expect(sent).toEqual(['1 a'])
  queue.complete(3, 'never sent')
  // "A" is not shown, because "d" is already waiting and is sent now.
  queue.complete(1, 'A')
  expect(sent).toEqual(['1 a', '4 d'])
  queue.complete(4, 'D')
  queue.request('e')
  // The cancelled "e" still runs to its end unseen, and "f" goes out as 7, not 6.
  queue.cancel()
  queue.request('f')
  queue.complete(5, 'E')
  queue.complete(7, 'F')
  expect(sent.slice(2)).toEqual(['5 e', '7 f'])
  expect(shown).toEqual(['D', 'F'])
})

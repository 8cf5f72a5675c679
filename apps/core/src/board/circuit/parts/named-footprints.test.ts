import { expect, test } from 'vitest'
import { NAMED_FOOTPRINTS, namedFootprint } from './named-footprints.ts'

const padsOf = (name: string) => namedFootprint(name)?.pads.filter(({ number }) => number) ?? []

const counted = NAMED_FOOTPRINTS.filter((name) => /^(?:Package|Connector_(?:Pin|JST))/.test(name))
test.each(counted)('%s has as many pins as its name says', (name) => {
  const [, columns = '1', count] = /(?:-|_B|_(?:([12])x))(\d+)[W_B-]/.exec(name) ?? []
  const more = name.includes('1EP') ? 1 : 0
  expect(new Set(padsOf(name).map(({ number }) => number)).size).toBe(Number(count) * Number(columns) + more)
})

test.each(NAMED_FOOTPRINTS)('%s has room between its pins', (name) => {
  const pads = padsOf(name)
  const close = pads.flatMap((one, index) =>
    pads.slice(index + 1).filter((other) => {
      const gaps = [0, 1]
        .map(
          (axis) =>
            Math.abs((one.at[axis] ?? 0) - (other.at[axis] ?? 0)) -
            ((one.size[axis] ?? 0) + (other.size[axis] ?? 0)) / 2,
        )
        .map((gap) => Math.max(0, gap))
      const isSamePlace = one.at.join() === other.at.join() // both rows of a plug that fits either way round
      return !isSamePlace && one.number !== other.number && Math.hypot(...gaps) < 0.149
    }),
  )
  expect(close).toEqual([])
})

test('a header meets a socket that faces it pin by pin', () => {
  const [header, socket] = ['PinHeader', 'PinSocket'].map((kind) =>
    padsOf(`Connector_${kind}_2.54mm:${kind}_2x03_P2.54mm_Vertical`),
  )
  const faced = socket?.map(({ number, at: [x = 0, y] }) => [number, x === 0 ? 0 : -x, y])
  expect(faced).toEqual(header?.map(({ number, at: [x, y] }) => [number, x, y]))
})

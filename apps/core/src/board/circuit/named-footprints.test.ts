import { expect, test } from 'vitest'
import { NAMED_FOOTPRINTS, namedFootprint } from './named-footprints.ts'

test.each(NAMED_FOOTPRINTS)('%s has the pins that its name says, with room between them', (name) => {
  const pads = namedFootprint(name)?.pads.filter(({ number }) => number) ?? []
  const [, columns = '1', count] = /(?:-|_B|_(?:([12])x))(\d+)[W_B-]/.exec(name) ?? []
  const isPackage = /^(?:Package|Connector_(?:Pin|JST))/.test(name)
  const more = name.includes('1EP') ? 1 : 0
  if (isPackage) expect(new Set(pads.map(({ number }) => number)).size).toBe(Number(count) * Number(columns) + more)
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

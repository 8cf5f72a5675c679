/*
 * Checks the analysis, the review and the neighbour search on small boards whose distances can be
 * worked out by hand. Sessions come from the shared board helpers, and parts without a given size
 * are 2 mm wide about their position. The expected lists fix the order of the results too.
 */
import { expect, test } from 'vitest'
import { arranged, part } from '../../../../../../tests/arranged-board.ts'
import { analyzePlacement, reviewPlacement } from './analysis.ts'
import { connectedNeighbors, placementScore } from './connections.ts'

test('a net is joined by its shortest links between parts', () => {
  const inside = part('U1', 10, 10, { nets: ['GND', 'GND', '0', ''] })
  const session = arranged([inside, part('C1', 20, 10, { nets: ['GND'] }), part('C2', 20, 14, { nets: ['GND', '0'] })])
  const { edges, length } = analyzePlacement(session)
  // U1 to C2 would be about 10.77, longer than the 4 from C1, so the tree leaves it out. The net
  // "0" links nothing, though U1 and C2 share it.
  expect(edges.map(({ a, b, length }) => [a.id, b.id, length])).toEqual([
    ['U1', 'C1', 10],
    ['C1', 'C2', 4],
  ])
  expect(length).toBe(14)
  expect(placementScore({ ...session, netWeights: { GND: 0 } })).toBe(0)
})

test('a distance that is too small for the designer is told, an overlap is a finding', () => {
  const parts = [part('A', 10, 20), part('B', 12.1204, 20), part('C', 12, 21.5), part('D', 1.4, 5)]
  const session = arranged(parts, { spacingGuidelines: { enabled: true, courtyard: 0.5, edge: 1 } })
  const { guidelines, findings } = analyzePlacement(session)
  // A ends at 11 and B begins at 11.1204, which rounds to 0.12. C begins at 11 and only touches A,
  // so that pair is a guideline and not a finding.
  expect(guidelines.map(({ text }) => text)).toEqual([
    'A / B: 0.12 mm courtyard gap · your target 0.5 mm',
    'A / C: 0 mm courtyard gap · your target 0.5 mm',
    'D: envelope is within your 1 mm edge target',
  ])
  expect(findings.map(({ text }) => text)).toEqual(['B courtyard overlaps C'])
  session.spacingGuidelines.enabled = false
  expect(analyzePlacement(session).guidelines).toEqual([])
})

test('a review tells what moved, and findings by what they are about', () => {
  const before = arranged([part('10', 10, 20), part('3', 11, 20, { angle: -90 }), part('4', 30, 20)])
  const after = arranged([
    part('3', 11, 20, { angle: 270 }),
    part('10', 8, 20),
    part('4', 49.5, 20),
    part('new', 20, 20),
  ])
  // Part 3 isn't listed, as -90 and 270 are one direction. Part 10 now ends at 9 and clears part
  // 3, which begins at 10.
  expect(reviewPlacement(before, after)).toMatchObject({
    changed: [
      { id: '10', from: [10, 20, 0], to: [8, 20, 0] },
      { id: '4', to: [49.5, 20, 0] },
      { id: 'new', from: null },
    ],
    added: [{ kind: 'edge', ids: ['4'] }],
    resolved: [{ kind: 'overlap' }],
    remaining: 1,
  })
})

test('neighbours come by distance, once for each net that they share', () => {
  const session = arranged([
    part('U1', 10, 10, { nets: ['GND', 'VCC'] }),
    part('R2', 10, 15, { nets: ['GND'] }),
    part('R10', 15, 10, { nets: ['GND', 'VCC'] }),
    part('H1', 10, 11),
  ])
  // All three distances are 5, so the ref decides, and as text R10 comes before R2.
  const found = connectedNeighbors(session, ['U1']).map(({ ref, net, distance }) => [ref, net, distance])
  expect(found).toEqual([
    ['R10', 'GND', 5],
    ['R10', 'VCC', 5],
    ['R2', 'GND', 5],
  ])
  expect(connectedNeighbors(session, ['H1'])).toEqual([])
})

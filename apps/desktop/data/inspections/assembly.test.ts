/*
 * Checks how the choice of a board in an assembly is captured, restored, judged and moved on for
 * review, and how the boards are laid out as a map. The tests build a small declaration in memory
 * from instance names, then change the declaration, the choice or the saved layout and look at
 * what still holds. Each test builds its own declaration, so pushing into one doesn't disturb the
 * others.
 */
import type { InspectedBoardSource, ProjectBoardSources } from '@orvenix/model/assembly'
import { expect, test } from 'vitest'
import {
  assemblyScene,
  assemblySelectionState,
  assemblySourcesToReview,
  captureAssemblySelection,
  captureAssemblySourceSelection,
  nextAssemblyReviewSelection,
  restoreAssemblyMapLayout,
  restoreAssemblySelection,
} from './assembly.ts'

const manifestSha256 = 'a'.repeat(64)

/** An assembly with instances named after their source, such as "a1" and "a2"; a source in capitals is missing. */
function assembly(...instances: string[]): ProjectBoardSources {
  // The first letter of an instance names its source: "a1", "b1" and "a2" give the sources a and
  // b, in order of first appearance. The Set keeps a shared source from being declared twice.
  const sources = [...new Set(instances.map((id) => id.slice(0, 1)))].map((id): InspectedBoardSource => ({
    source: { id, name: id, location: 'project', directory: id },
    status: id === id.toUpperCase() ? 'missing' : 'available',
  }))
  return {
    projectId: 'p',
    mode: 'assembly',
    manifestSha256,
    assembly: {
      contract: 'tallvine.assembly.v1',
      sources: sources.map(({ source }) => source),
      instances: instances.map((id) => ({ id, sourceId: id.slice(0, 1), name: id })),
      connections: [],
    },
    sources,
    observedAt: '2027-01-01T10:00:00Z',
    editing: 'explicit-source-tools',
  }
}

/**
 * The `!` hides the null that an undeclared id gives, so the ids passed here must be in the
 * declaration.
 */
const choose = (boards: ProjectBoardSources, id: string) => captureAssemblySelection(boards, id)!

test('a saved choice holds for the revision of the manifest at which it was made', () => {
  const boards = assembly('a1', 'B1')
  const chosen = choose(boards, 'a1')
  // The restored choice is rebuilt from its known fields, so the extra `boardName` doesn't
  // survive.
  expect(restoreAssemblySelection(boards, { ...chosen, boardName: 'Sensor' })).toEqual(chosen)
  const changed = { ...boards, manifestSha256: 'b'.repeat(64) }
  expect(assemblySelectionState(changed, chosen)).toBe('stale')
  expect(restoreAssemblySelection(changed, chosen, 'review')).toBe(null)
  expect(restoreAssemblySelection({ ...boards, projectId: 'other' }, chosen)).toBe(null)
  for (const saved of [null, 'a1', { ...chosen, manifestSha256: 'A'.repeat(64) }, { ...chosen, instanceId: 1 }]) {
    expect(restoreAssemblySelection(boards, saved)).toBe(null)
  }
})

test('a board whose files are missing can only be chosen for a review', () => {
  const boards = assembly('a1', 'B1')
  const missing = choose(boards, 'B1')
  expect(assemblySelectionState(boards, missing)).toBe('unavailable')
  expect(restoreAssemblySelection(boards, missing)).toBe(null)
  expect(restoreAssemblySelection(boards, missing, 'review')).toEqual(missing)
  // Choosing by source restores without "review", so a missing board gives null here although its
  // instance is declared.
  expect(captureAssemblySourceSelection(boards, 'B')).toBe(null)
})

test('choosing a source keeps the instance that was chosen before', () => {
  const boards = assembly('a1', 'b1', 'a2')
  expect(captureAssemblySourceSelection(boards, 'a', choose(boards, 'a2'))?.instanceId).toBe('a2')
  expect(captureAssemblySourceSelection(boards, 'a', choose(boards, 'b1'))?.instanceId).toBe('a1')
  // Outside the mode "assembly" the declared instances count as none, even though they are still
  // in the object.
  expect(captureAssemblySourceSelection({ ...boards, mode: 'single' }, 'a')).toBe(null)
})

test('a review goes round the sources that wait for it', () => {
  const boards = assembly('a1', 'b1', 'a2', 'c1')
  const visited = ['a1']
  // The order is that of the declaration, not of the pending list: a comes before b. From a1 the
  // position is 0 and (0 + 1) % 2 leads to b1; from there (1 + 1) % 2 leads back to a1. a2 is
  // passed over because its source is already represented.
  for (let step = 0; step < 2; step++) {
    const current = choose(boards, visited.at(-1) ?? '')
    visited.push(nextAssemblyReviewSelection(boards, ['b', 'a'], current)?.instanceId ?? '')
  }
  expect(visited).toEqual(['a1', 'b1', 'a1'])
  // A stale choice has position -1, so the round starts at index 0 with a1; had it counted, b1
  // would follow.
  const stale = { ...choose(boards, 'a1'), manifestSha256: 'b'.repeat(64) }
  expect(nextAssemblyReviewSelection(boards, ['b', 'a'], stale)?.instanceId).toBe('a1')
  // With nothing pending the index is 1 % 0... that is, NaN, which finds no entry and so gives
  // null.
  expect(nextAssemblyReviewSelection(boards, [])).toBe(null)
})

test('sources wait for a review when they are missing or their drawing is out of date', () => {
  const states = { a: 'source-changed', c: 'matches-source', d: 'artifact-changed', e: 'untracked' } as const
  // B needs no drawing state to be listed, while "untracked" alone is no reason for a review.
  expect(assemblySourcesToReview(assembly('a1', 'B1', 'c1', 'd1', 'e1'), states)).toEqual(['a', 'B', 'd'])
})

test('a saved card position counts while the instance shows the same board', () => {
  const at = (sourceId: string, x = 1) => ({ units: 'canvas-px', sourceId, x, y: 2 })
  // Only a1 passes, without its colour: a2 was saved for another source, a3 has another unit, a4
  // lies one pixel beyond the limit, and "gone" isn't declared.
  const layout = {
    a1: { ...at('a'), color: 'red' },
    a2: at('b'),
    a3: { ...at('a'), units: 'px' },
    a4: at('a', 1_000_001),
    gone: at('a'),
  }
  expect(restoreAssemblyMapLayout(assembly('a1', 'a2', 'a3', 'a4'), layout)).toEqual({ a1: at('a') })
  expect(restoreAssemblyMapLayout(assembly('a1'), [at('a')])).toEqual({})
})

test('cards lie where they were put, or else in rows of three', () => {
  // "constructor" is also a property that plain objects inherit. Looking up saved places in a Map
  // keeps it from being taken for a position.
  const boards = assembly('constructor', 'a2', 'a3', 'a4', 'a5')
  const places = (layout?: object) => assemblyScene(boards, layout).nodes.map(({ x, y }) => [x, y])
  expect(places()).toEqual([
    [0, 0],
    [290, 0],
    [580, 0],
    [0, 230],
    [290, 230],
  ])
  // The right edge is 580 + 270 + 24 = 874, and from -24 that makes 898; the bottom is 230 + 200 +
  // 24 = 454, which makes 478.
  expect(assemblyScene(boards).bounds).toEqual({ x: -24, y: -24, width: 898, height: 478 })
  boards.assembly!.instances[1]!.presentation = { units: 'canvas-px', x: 7, y: 8 }
  expect(places()[1]).toEqual([7, 8])
  expect(places({ a2: { units: 'canvas-px', sourceId: 'a', x: -5, y: 6 } })[1]).toEqual([-5, 6])
})

test('a connection links two cards, and one that leads nowhere fails the map', () => {
  const boards = assembly('a1', 'b1')
  const end = (instanceId: string) => ({ instanceId, connector: 'J1' })
  boards.assembly!.connections.push({ id: 'cable', name: 'Cable', a: end('a1'), b: end('b1') })
  const [link] = assemblyScene(boards).links
  expect([link?.a.instance.id, link?.b.source?.source.id]).toEqual(['a1', 'b'])
  boards.assembly!.connections.push({ id: 'loose', name: 'Loose', a: end('a1'), b: end('x') })
  expect(() => assemblyScene(boards)).toThrow('A connection endpoint is not declared')
  // The mode is examined before the links, so the loose cable doesn't decide this error.
  expect(() => assemblyScene({ ...boards, mode: 'single' })).toThrow('An explicit assembly declaration is required')
})

/*
 * Checks which part a click hits, and that clearing a selection respects the scope it was made in.
 */
import { expect, test } from 'vitest'
import { hitSelectionPart, partScopeKey, usePartSelection } from './part-selection.ts'

test('a click chooses the smallest part around it, the first of equal ones', () => {
  const part = (ref: string, x: number, size: number) => ({
    ref,
    uuid: ref,
    box: { x, y: 0, width: size, height: size },
    hull: [],
  })
  const parts = [part('U1', 0, 10), part('R1', 1, 2), part('R2', 2, 2)]
  const hit = (x: number, y: number) => hitSelectionPart(parts, { x, y })?.ref
  // At x 2.5 both R1 (1 to 3) and R2 (2 to 4) match with area 4, so list order decides. Edges
  // count as inside: (10, 10) still hits U1.
  expect([hit(2.5, 1), hit(3.5, 1), hit(10, 10), hit(10.1, 10)]).toEqual(['R1', 'R2', 'U1', undefined])
})

test('a selection ends only on the board that it belongs to', () => {
  const [root, member] = [{}, { sourceId: 'sensor', manifestSha256: 'a' }].map((board) =>
    partScopeKey({ endpoint: 'http://localhost:1', projectId: 'p', ...board }),
  ) as [string, string]
  expect(root).toBe('["http://localhost:1","p",null,null]')
  const { select, clear } = usePartSelection.getState()
  select(member, 'R1')
  clear(root)
  expect(usePartSelection.getState().selection).toEqual({ scope: member, ref: 'R1' })
  // This also leaves the shared store empty again.
  clear(member)
  expect(usePartSelection.getState().selection).toBeNull()
})

/*
 * Checks, without a page or a core service, which shared projects are offered and which one is
 * chosen.
 */
import { expect, test } from 'vitest'
import { chosenProject, editableProjects } from './team-projects.ts'

const project = (id: string) => ({ id, name: id, role: 'contributor' as const, publishedAt: '2027-01-01T12:00:00Z' })
const [a, b] = [project('a'), project('b')]

// Each of the others fails just one condition: 'c' isn't published and 'd' is only viewed. The
// order of the rest is kept.
test('only published projects that the account may edit are offered', () => {
  const others = [
    { ...project('c'), publishedAt: '' },
    { ...project('d'), role: 'viewer' as const },
  ]
  expect(editableProjects([a, ...others, b])).toEqual([a, b])
})

// In the last two cases 'x' was asked for but isn't editable: while it is still selected nothing
// is chosen, and selecting 'b' ends that.
test.each<[string, selected: string, wanted: string | undefined, chosen: unknown]>([
  ['the first, unless one is selected', '', undefined, a],
  ['the selected one', 'b', undefined, b],
  ['the first, when the selected one has gone', 'x', undefined, a],
  ['the one that was asked for', 'b', 'b', b],
  ['none in place of the one that was asked for', 'x', 'x', undefined],
  ['the one selected after that', 'b', 'x', b],
])('%s', (_case, selected, wanted, chosen) => expect(chosenProject([a, b], selected, wanted)).toBe(chosen))

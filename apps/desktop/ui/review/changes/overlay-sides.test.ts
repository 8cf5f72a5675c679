/*
 * Checks that an overlay is split into two complete drawings.
 */
import { expect, test } from 'vitest'
import { overlaySides } from './overlay-sides.ts'

test('each revision of an overlay becomes a drawing of its own', () => {
  // The nested group, the empty `<g/>` and the `<glyph/>` would each mislead a careless count of
  // `<g>` tags while the group's end is sought.
  const side = (name: string, ref: string, opacity: string) =>
    `<g class="board-diff-${name}" opacity="${opacity}"><g data-ref="${ref}"><g/><rect/></g><glyph/></g>`
  const drawing = (...parts: string[]) => `<svg viewBox="0 0 9 9"><g id="frame"/>${parts.join('')}<path/></svg>`
  expect(overlaySides(drawing(side('removed', 'R1', '0.5'), side('added', 'R2', '0.5')))).toEqual({
    from: drawing(side('removed', 'R1', '1')),
    to: drawing(side('added', 'R2', '1')),
  })
})

import { blendDiffOverlay } from './diff-drawing.ts'

/** The two revisions of a drawing in which one lies over the other, each as a drawing of its own with the same box. */
export const overlaySides = (svg: string): { from: string; to: string } => ({
  from: blendDiffOverlay(withoutRevision(svg, 'added'), 0),
  to: blendDiffOverlay(withoutRevision(svg, 'removed'), 100),
})

const GROUP_TAGS = /<(\/?)g(?=[\s>])[^<>]*?(\/?)>/g

/** At no opacity it would still be read and laid out. */
function withoutRevision(svg: string, side: 'added' | 'removed'): string {
  const start = svg.search(new RegExp(`<g\\s[^<>]*\\bclass="board-diff-${side}"`))
  if (start < 0) return svg
  let depth = 0
  GROUP_TAGS.lastIndex = start
  for (let tag = GROUP_TAGS.exec(svg); tag; tag = GROUP_TAGS.exec(svg)) {
    const [, closes, isEmpty] = tag
    if (!isEmpty) depth += closes ? -1 : 1
    if (depth === 0) return svg.slice(0, start) + svg.slice(GROUP_TAGS.lastIndex)
  }
  return svg
}

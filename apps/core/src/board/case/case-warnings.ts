import type { BoardFeatures } from './board-features.ts'
import type { CasePlan } from './case-plan.ts'

/** Plugs are hardly longer than this. */
const LONGEST_REACH = 6
const MOST_NAMES = 8

/** What to know before a case is printed, in sentences. */
export function caseWarnings({ upright, parts, connectors }: BoardFeatures, plan: CasePlan): string[] {
  const { posts, rests, clips, params, outer } = plan
  const found: string[] = []
  if (posts.length === 0) {
    found.push(
      rests.length > 0
        ? 'The board has no holes for screws: it rests on its corners, and nothing holds it down.'
        : 'The board has neither holes for screws nor free corners: add something that holds it.',
    )
  }
  const touched = parts.filter(({ below }) =>
    posts.some(({ x, y, diameter }) =>
      below.some(({ minX, minY, maxX, maxY }) => {
        const [besideX, besideY] = [Math.max(minX - x, 0, x - maxX), Math.max(minY - y, 0, y - maxY)]
        return Math.hypot(besideX, besideY) < diameter / 2
      }),
    ),
  )
  if (touched.length > 0) found.push(`Screw posts touch parts below the board: ${names(touched)}.`)
  const deep = connectors.filter(({ edge, room }) => {
    const depth = edge.startsWith('min') ? room[edge] - outer[edge] : outer[edge] - room[edge]
    return depth > LONGEST_REACH
  })
  if (deep.length > 0) found.push(`Too far behind the wall for most plugs: ${names(deep)}.`)
  if (upright.length > 0) {
    found.push(`Reached from above or below, where the case is closed: ${names(upright.map((ref) => ({ ref })))}.`)
  }
  if (params.snapFit && clips.length < 2) found.push('There is hardly room for clips: fasten the lid in another way.')
  return found
}

const names = (parts: { ref: string }[]) =>
  parts
    .slice(0, MOST_NAMES)
    .map(({ ref }) => ref)
    .join(', ') + (parts.length > MOST_NAMES ? ' …' : '')

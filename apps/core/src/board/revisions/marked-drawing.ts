import { escaped } from '@orvenix/common/xml'
import type { PartChange } from '@orvenix/model/board-workspace'

const COLOURS = { added: '#16a34a', removed: '#dc2626', moved: '#d97706', changed: '#d97706' }

const STYLE = `<style>${Object.entries(COLOURS)
  .map(([role, colour]) => {
    const parts = `[data-role=${role}]`
    return `${parts} .bp-body{fill:${colour};fill-opacity:.2;stroke:${colour};stroke-width:.2}${parts} .bp-pad{fill:${colour}}`
  })
  .join('')}</style>`

/** The drawing of a board with its changed parts in the colours of what has happened to them. */
export function markedDrawing(svg: string, changes: PartChange[], side: 'fromRef' | 'toRef'): string {
  const roles = new Map(
    changes.map((change) => [escaped(change[side] ?? ''), change.kind === 'renamed' ? 'changed' : change.kind]),
  )
  return svg
    .replace(/<svg\b[^>]*>/, (tag) => tag + STYLE)
    .replace(/<g class="bp-part" data-ref="([^"]+)"/g, (tag, ref: string) => {
      const role = roles.get(ref)
      return role ? `${tag} data-role="${role}"` : tag
    })
}

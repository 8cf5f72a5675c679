import { csvCell } from '../csv.ts'
import type { BoardPart, BoardScene } from '../pcb/scene.ts'
import { inLibrary } from '../read.ts'

const isListed = ({ attributes }: BoardPart) =>
  !attributes.includes('exclude_from_pos_files') && !attributes.includes('virtual')

/** How many parts are listed that nobody should place. KiCad lists them, too. */
export const unwantedPositions = ({ parts }: BoardScene): number =>
  parts.filter((part) => isListed(part) && part.attributes.includes('dnp')).length

/** Where machines place which part, in KiCad's columns; y runs upwards as in the Gerbers. */
export function positionsCsv({ parts }: BoardScene): string {
  const rows = parts
    .filter(isListed)
    .toSorted((a, b) => a.ref.localeCompare(b.ref, 'en', { numeric: true }))
    .map(({ ref, value, footprint, x, y, angle, flipped }) => {
      const places = [x, -y, angle].map((number) => (number || 0).toFixed(6))
      const { name } = inLibrary(footprint)
      return [csvCell(ref), csvCell(value), csvCell(name), ...places, flipped ? 'bottom' : 'top'].join(',')
    })
  return ['Ref,Val,Package,PosX,PosY,Rot,Side', ...rows, ''].join('\n')
}

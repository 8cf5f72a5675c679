import { children, type KicadList } from '@orvenix/common/kicad/tree'
import type { Point } from '@orvenix/common/polygons'
import { remembered } from '@orvenix/common/remembered'
import { pointOf, plainText, textOf } from '../read.ts'
import type { Schematic, SchematicSheet } from '../schematic/schematic.ts'
import { onSegment, placeKey, segmentsOf } from '../schematic/sheet-joints.ts'
import { sheetVariables } from '../schematic/sheet-variables.ts'
import { expanded } from '../text-variables.ts'
import type { Finding } from './findings.ts'
import type { SchematicRule } from './rules.ts'

/** Where sheets don't fit together: pins and labels without the other half, and pins that nothing touches. */
export function* sheetPinFindings({
  sheets,
}: Schematic): Generator<{ sheet: SchematicSheet; finding: Finding<SchematicRule> }> {
  const byIdentity = new Map(sheets.map((sheet) => [sheet.identity, sheet]))
  for (const sheet of sheets) {
    const isTouched = touchedPlaces(sheet)
    for (const node of children(sheet.root, 'sheet')) {
      const below = byIdentity.get(`${sheet.identity}/${textOf(node, 'uuid')}`)
      const pins = children(node, 'pin')
      const names = new Set(pins.map((pin) => nameOf(pin, sheet)))
      const labels = below ? children(below.root, 'hierarchical_label') : []
      const inside = new Set(below && labels.map((label) => nameOf(label, below)))
      for (const pin of pins) {
        const name = nameOf(pin, sheet)
        if (!isTouched(pin))
          yield { sheet, finding: finding('pin_not_connected', 'Pin not connected', `Sheet pin ${name}`, pin) }
        if (!below || inside.has(name)) continue
        const description = `Sheet pin ${name} has no matching hierarchical label inside the sheet`
        yield { sheet, finding: finding('hier_label_mismatch', description, `Sheet pin ${name}`, pin) }
      }
      for (const label of below ? labels : []) {
        const name = nameOf(label, below!)
        if (names.has(name)) continue
        const description = `Hierarchical label ${name} has no matching sheet pin in the parent sheet`
        yield {
          sheet: below!,
          finding: finding('hier_label_mismatch', description, `Hierarchical label ${name}`, label),
        }
      }
    }
  }
}

const nameOf = (item: KicadList, sheet: SchematicSheet) => expanded(plainText(item[1]), sheetVariables(sheet))

function finding(type: SchematicRule, description: string, item: string, node: KicadList): Finding<SchematicRule> {
  const [x, y] = pointOf(node, 'at')
  return {
    type,
    severity: 'error',
    description,
    items: [{ description: item, pos: { x, y }, uuid: textOf(node, 'uuid') }],
  }
}

/** Whether a wire, a part's pin, a label or another sheet's pin meets a sheet's pin. */
function touchedPlaces(sheet: SchematicSheet): (pin: KicadList) => boolean {
  const [ends, segments] = [endsAt(sheet), segmentsOf(sheet.root)]
  return (pin) => {
    const place = pointOf(pin, 'at')
    return (ends.get(placeKey(place)) ?? 0) > 1 || segments.some((segment) => onSegment(place, segment))
  }
}

const MARKS = ['label', 'global_label', 'hierarchical_label', 'no_connect']

/** How many pins, labels and marks lie at each place of a sheet. */
export const endsAt = remembered(({ root, symbols }: SchematicSheet): ReadonlyMap<string, number> => {
  const sheetPins = children(root, 'sheet').flatMap((sheet) => children(sheet, 'pin'))
  const items = [...sheetPins, ...MARKS.flatMap((kind) => children(root, kind))]
  const places = [
    ...items.map((item) => pointOf(item, 'at')),
    ...symbols.flatMap(({ pins }) => pins.map(({ x, y }): Point => [x, y])),
  ]
  const counts = new Map<string, number>()
  for (const key of places.map(placeKey)) counts.set(key, (counts.get(key) ?? 0) + 1)
  return counts
})

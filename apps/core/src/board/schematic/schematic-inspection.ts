import { sha256 } from '@orvenix/common/sha256'
import type { SchematicInspection } from '@orvenix/model/assembly'
import type { Schematic } from './schematic.ts'
import { schematicNets } from './schematic-nets.ts'

/** As many sheets as one answer lists. */
const SHEETS_LISTED = 50

/** One hash for a set of files, each with its own: it changes when any of them does. */
export function hierarchyRevision(hashes: ReadonlyMap<string, string>): Promise<string> {
  return sha256(JSON.stringify([...hashes].toSorted(([a], [b]) => (a < b ? -1 : 1))))
}

/** The summary of a saved schematic; `hashes` are those of its files, by their paths. */
export async function inspectSchematic(
  schematic: Schematic,
  hashes: ReadonlyMap<string, string>,
): Promise<SchematicInspection> {
  const { sheets, issues } = schematic
  const components = new Set(sheets.flatMap(({ symbols }) => symbols.flatMap(({ ref, power }) => (power ? [] : [ref]))))
  const listed = sheets.slice(0, SHEETS_LISTED)
  return {
    contract: { name: 'orvenix.schematic-inspection', version: '4.0.0' },
    ownership: 'independent-source-snapshot',
    scope: 'complete-saved-hierarchy',
    hierarchy: {
      aggregateRevision: await hierarchyRevision(hashes),
      complete: issues.length === 0,
      counts: { components: components.size, nets: schematicNets(schematic).length, sheets: sheets.length },
      sheets: listed.map(({ file, hierarchyPath }) => ({
        nativePath: file,
        hierarchyPath,
        sha256: hashes.get(file) ?? '',
      })),
      issues,
      pagination: { returned: listed.length, total: sheets.length, truncated: listed.length < sheets.length },
    },
  }
}

import { geometry } from '@orvenix/common/kicad/footprint'
import { compareReferences } from '@orvenix/common/collate'
import type { FootprintLibrary } from './footprint-library.ts'

/** A pad so much larger than the others carries heat, and is often the only way to ground. */
const LARGE = 4
/** The same of diodes, which have only two others. */
const LARGER = 1.5

interface Chip {
  ref: string
  footprint: string
  /** The pads that lead somewhere. */
  joined: ReadonlySet<string>
  /** The pins of its symbol; undefined for a box that has just those that somebody has named. */
  known?: ReadonlySet<string> | undefined
  /** The package that belongs to its symbol. Many leave out its pins that do nothing. */
  madeFor?: string | undefined
}

/** What no check finds: pads of a chip that its symbol doesn't know, so that nothing can lead there. */
export async function loosePads(
  { ref, footprint, joined, known, madeFor }: Chip,
  footprints: FootprintLibrary,
): Promise<string[]> {
  const isDiode = /^D\d/i.test(ref)
  const node = isDiode || /^(?:U|IC)\d/i.test(ref) ? await footprints.find(footprint) : undefined
  if (!node) return [] // others have pads that only hold them
  const areas = new Map<string, number>()
  for (const { number, w, h } of geometry(node).pads) areas.set(number, Math.max(w * h, areas.get(number) ?? 0))
  areas.delete('')
  if (isDiode) {
    const [largest, next] = [...areas].toSorted(([, a], [, b]) => b - a)
    return largest && next && largest[1] > next[1] * LARGER && !joined.has(largest[0])
      ? [`${ref}: its largest pad ${largest[0]} leads nowhere. Power LEDs give off their heat there.`]
      : []
  }
  const usual = [...areas.values()].toSorted((a, b) => a - b)[Math.floor(areas.size / 2)] ?? 0
  const open = [...areas.keys()].filter((number) => !joined.has(number))
  const large = open.filter((number) => areas.get(number)! > usual * LARGE)
  const strange =
    footprint === madeFor ? [] : open.filter((number) => known?.has(number) === false && !large.includes(number))
  return [
    ...large.map((number) => `${ref}: its large pad ${number} leads nowhere. Most chips want ground there.`),
    ...(strange.length > 0
      ? [
          `${ref}: its symbol has no pins for the pads ${strange.toSorted(compareReferences).join(', ')} of ${footprint}. Is it made in that package?`,
        ]
      : []),
  ]
}

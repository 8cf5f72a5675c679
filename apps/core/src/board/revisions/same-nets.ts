import type { ComparedPart } from './compared-parts.ts'

/** The pins of each net, each as a reference and a pin. */
export type NetMembers = Map<string, Set<string>>

export const pinKey = (ref: string, pin: string): string => `${ref}\0${pin}`

export function netMembers(parts: Pick<ComparedPart, 'ref' | 'pins'>[]): NetMembers {
  const members: NetMembers = new Map()
  for (const { ref, pins } of parts) {
    for (const [pin, net] of pins) {
      if (net === '') continue
      const known = members.get(net)
      if (known) known.add(pinKey(ref, pin))
      else members.set(net, new Set([pinKey(ref, pin)]))
    }
  }
  return members
}

/**
 * What the nets of one revision are called in another one: each goes on in the one of the same name, or else in a new one with
 * most of its pins. KiCad names the nets that nobody has named after their pins, and each version in another way, so such a
 * name says nothing.
 */
export function sameNets(nets: NetMembers, others: NetMembers): Map<string, string> {
  const [later, earlier] = [heirs(nets, others), heirs(others, nets)]
  return new Map([...later].filter(([net, heir]) => earlier.get(heir) === net))
}

/** A pin alone has nobody to go on with. */
function heirs(nets: NetMembers, others: NetMembers): Map<string, string> {
  const netOf = new Map([...others].flatMap(([net, pins]) => [...pins].map((pin) => [pin, net] as const)))
  const isAlone = (pins: Set<string> | undefined) => pins?.size === 1
  return new Map(
    [...nets].flatMap(([net, pins]) => {
      if (others.has(net)) return [[net, net] as const]
      const shares = new Map<string, number>()
      for (const pin of pins) {
        const other = netOf.get(pin)
        if (other === undefined || nets.has(other) || isAlone(others.get(other)) !== isAlone(pins)) continue
        shares.set(other, (shares.get(other) ?? 0) + 1)
      }
      const [heir] = [...shares].toSorted(([, a], [, b]) => b - a)
      return heir ? [[net, heir[0]] as const] : []
    }),
  )
}

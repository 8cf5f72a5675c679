/** Names of several wires at once, as designers define them for a whole schematic. */
export type BusAliases = ReadonlyMap<string, readonly string[]>

export interface BusWire {
  /** What a label of this wire says. */
  name: string
  /** What tells it from the bus's other wires wherever the bus has another name: its number in a row, its name in a group. */
  key: string
}

/** More than any real bus has; a typing error must not fill the memory. */
const WIDEST_BUS = 1024

/** The wires of a bus: "D[0..7]" has D0 to D7, "I2C{SCL SDA}" I2C.SCL and I2C.SDA. Any other name has none. */
export function busWires(bus: string, aliases: BusAliases): BusWire[] {
  let left = WIDEST_BUS // aliases can name each other, also in circles
  const wiresOf = (name: string): BusWire[] => {
    const group = groupOf(name)
    if (!group) {
      const [, before, from, to, after] = /^(\S*)\[(\d+)\.\.(\d+)\]([-+PN}]*)$/.exec(name) ?? []
      const [least, length] = [Math.min(Number(from), Number(to)), Math.abs(Number(to) - Number(from)) + 1]
      if (before === undefined || length > left) return []
      left -= length
      return Array.from({ length }, (_, index) => ({ name: `${before}${least + index}${after}`, key: String(index) }))
    }
    const prefix = group.prefix && `${group.prefix}.`
    return group.members
      .flatMap((member) => aliases.get(member)?.slice(0, WIDEST_BUS) ?? [member])
      .flatMap((member) => {
        if (left-- <= 0) return []
        const wires = wiresOf(member).map((wire) => wire.name)
        return wires.length > 0 ? wires : [member]
      })
      .map((wire) => ({ name: prefix + wire, key: wire }))
  }
  return wiresOf(bus)
}

/** Splits "PREFIX{A B}". Braces after "~", "_" and "^" only say how a part of the name is written. */
function groupOf(name: string): { prefix: string; members: string[] } | undefined {
  let [start, depth] = [-1, 0]
  for (let at = 0; at < name.length; at++) {
    if (name[at] === '{') {
      if (depth === 0 && start < 0 && !/[~_^]/.test(name[at - 1] ?? '')) start = at
      else depth++
    } else if (name[at] === '}' && --depth < 0) {
      const prefix = name.slice(0, start)
      if (start < 0 || at < name.length - 1 || /\s/.test(prefix)) return undefined
      const members = name.slice(start + 1, at).split(/[\s,]+/)
      return { prefix, members: members.filter(Boolean) }
    }
  }
  return undefined
}

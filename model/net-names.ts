/** Names that KiCad gives to nets nobody named. */
export const GENERATED_NET = /^(?:Net-\(|unconnected-|N\$)/

export const GROUND_NET = /^(?:[ADPS]?GND\w*|VSS\w*|EARTH\w*|0V)$/i

export const POWER_NET = /^(?:(?!0V$)[+-]?\d+(?:\.\d+)?V\w*|[+-]?V(?:CC|DD|BUS|BAT|IN|SYS|IO)\w*)$/i

/** The name without the sheets above it. */
export function netName(name: string): string {
  return name.slice(name.lastIndexOf('/') + 1)
}

/** A generated name below a sheet path counts as a name that somebody gave. */
export function isGeneratedNet(name: string | null | undefined): boolean {
  return !name || GENERATED_NET.test(name) || netName(name) === ''
}

export function namedNet(name: string | null | undefined): string | null {
  return name && !isGeneratedNet(name) ? netName(name) : null
}

export function isRailNet(name: string): boolean {
  const leaf = netName(name)
  return GROUND_NET.test(leaf) || POWER_NET.test(leaf)
}

/** The volts in a rail's name, such as 3.3 in "+3V3" and "3.3V"; undefined where it says more, or none. */
export function railVolts(name: string): number | undefined {
  const [, whole, tenths] = /^([+-]?\d+(?:\.\d+)?)V(\d*)$/i.exec(name) ?? []
  return whole === undefined ? undefined : Number(tenths ? `${whole}.${tenths}` : whole)
}

import type { CircuitPart } from './circuit.ts'

/** The pins by which a source notices who is plugged in. */
const SIGNS = { A5: 'CC1', B5: 'CC2' }

/** Why a USB-C socket gets no power, from some sources or from all: no check finds that. */
export function deadSocket({ ref, footprint, pins }: CircuitPart): string[] {
  if (!/USB_C_Receptacle/i.test(footprint) || pins.size === 0) return []
  const open = Object.entries(SIGNS).flatMap(([pin, name]) => (pins.has(pin) ? [] : [`${pin} ${name}`]))
  const isOne = open.length === 0 && pins.get('A5') === pins.get('B5')
  if (open.length === 0 && !isOne) return []
  const what = isOne ? 'CC1 and CC2 joined' : `nothing at ${open.join(', ')}`
  return [`${ref} has ${what}. To be fed by USB-C, each wants a 5.1k resistor of its own to ground.`]
}

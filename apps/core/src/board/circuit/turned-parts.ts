import { type CircuitPart, isGround, isLamp, isPlus, pointsDown } from './circuit.ts'
import { type CircuitSymbol, pinsOf } from './parts/symbol-library.ts'

/** What stands the wrong way round or lacks its resistor, as no check finds, in a sentence. `nets` are those of the whole circuit. */
export function turnedPart(part: CircuitPart, symbol: CircuitSymbol, nets: ReadonlySet<string>): string[] {
  const { ref, pins } = part
  const netAt = (name: string) => {
    const pin = pinsOf(symbol).find((own) => own.name === name)
    return (pin && pins.get(pin.number)) ?? ''
  }
  const [anode, cathode] = [netAt('A'), netAt('K')]
  if (isLamp(part)) {
    // Below ground, a lamp shines from there.
    const isBelow = [...nets].some((net) => pointsDown(net) && !isGround(net))
    const isDark =
      (isPlus(cathode) && !isPlus(anode)) || (isGround(anode) && cathode && !pointsDown(cathode) && !isBelow)
    if (isDark) return [`${ref} never lights: its cathode is at ${cathode}, its anode at ${anode}. Turn it round.`]
    if (isPlus(anode) && isGround(cathode))
      return [`${ref} lies straight between ${anode} and ${cathode}: without a resistor it burns out.`]
  } else if (isPlus(anode) && isGround(cathode))
    return [`${ref} leads from ${anode} straight to ${cathode}: turn it round.`]
  const [plus = '', minus = ''] = [pins.get('1'), pins.get('2')]
  if (/^Device:(?:C_Polarized|Battery)/.test(symbol.id) && pointsDown(plus) && isPlus(minus))
    return [`${ref} has its plus pole at ${plus}: turn it round.`]
  return []
}

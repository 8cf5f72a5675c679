import { remembered } from '@orvenix/common/remembered'
import { quotedPins, type Variables } from '../text-variables.ts'
import { schematicNets } from './schematic-nets.ts'
import type { Schematic, SchematicSheet, SchematicSymbol } from './schematic.ts'

/** The nets at the pins of each symbol. Few schematics ask for them, and then often. */
const netsAtPins = remembered((schematic: Schematic) => {
  const nets = new Map<SchematicSymbol, Map<string, string>>()
  for (const { name, pins } of schematicNets(schematic)) {
    for (const { symbol, pin } of pins) nets.set(symbol, (nets.get(symbol) ?? new Map()).set(pin.number, name))
  }
  return nets
})

/** What texts of a symbol can quote of its pins. */
export const pinVariables = (symbol: SchematicSymbol, { project }: SchematicSheet): Variables =>
  quotedPins(
    (pin) => netsAtPins(project.schematic()).get(symbol)?.get(pin) ?? '',
    (pin) => symbol.pins.find(({ number }) => number === pin)?.name,
  )

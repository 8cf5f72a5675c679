import { remembered } from '@orvenix/common/remembered'
import type { Variables } from '../text-variables.ts'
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

/** `${NET_NAME(3)}` in a text of a symbol is the net at its pin 3. */
export const pinVariables =
  (symbol: SchematicSymbol, { project }: SchematicSheet): Variables =>
  (name) => {
    const [, asked, number = ''] = /^(NET_NAME|SHORT_NET_NAME|PIN_NAME)\((.+)\)$/.exec(name) ?? []
    if (asked === undefined) return undefined
    if (asked === 'PIN_NAME') return symbol.pins.find((pin) => pin.number === number)?.name
    const net = netsAtPins(project.schematic()).get(symbol)?.get(number) ?? ''
    return asked === 'NET_NAME' ? net : net.slice(net.lastIndexOf('/') + 1)
  }

interface Connector {
  ref: string
  /** The pins' nets, from pin 1 on. */
  nets: string[]
  x?: number
}

/** A board with nothing but these connectors. */
export const connectorBoard = (
  ...parts: Connector[]
): string => `(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (2 "B.Cu" signal))
${parts.map(footprint).join('\n')})`

const footprint = ({ ref, nets, x = 10 }: Connector) =>
  `(footprint "Plugs:Plug" (layer "F.Cu") (at ${x} 20) (property "Reference" "${ref}")\n${nets.map(pad).join('\n')})`

const pad = (net: string, index: number) =>
  `(pad "${index + 1}" smd rect (at ${index} 0) (size 0.6 2) (layers "F.Cu") (net "${net}"))`

/** A board of 40 × 30 mm with a resistor and a capacitor on one net, and a track that an arrangement leaves behind. */
export const PLACEMENT_BOARD = board(footprint('R1', 110, 110), footprint('C1', 130, 110))

export function board(...footprints: string[]): string {
  return `(kicad_pcb (version 20241229) (generator "pcbnew") (generator_version "9.0")
  (general (thickness 1.6)) (paper "A4")
  (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (5 "F.SilkS" user) (25 "Edge.Cuts" user) (31 "F.CrtYd" user) (35 "F.Fab" user))
  (net 0 "") (net 1 "GND")
  ${footprints.join('\n  ')}
  (gr_rect (start 100 100) (end 140 130) (stroke (width 0.1) (type default)) (fill no) (layer "Edge.Cuts")
    (uuid "00000000-0000-4000-8000-000000000001"))
  (segment (start 110 110) (end 130 110) (width 0.25) (layer "F.Cu") (net 1)
    (uuid "00000000-0000-4000-8000-000000000002")))
`
}

/** A part with one pad. Its name makes its identity, too. */
export function footprint(ref: string, x: number, y: number, value = '10k'): string {
  const uuid = (end: number) =>
    `"00000000-0000-4000-9000-${ref.charCodeAt(0)}${ref.slice(1).padStart(6, '0')}000${end}"`
  return `(footprint "Test:Pad" (layer "F.Cu") (uuid ${uuid(1)}) (at ${x} ${y})
    (property "Reference" "${ref}" (at 0 -2 0) (layer "F.SilkS") (uuid ${uuid(2)}) (effects (font (size 1 1) (thickness 0.15))))
    (property "Value" "${value}" (at 0 2 0) (layer "F.Fab") (uuid ${uuid(3)}) (effects (font (size 1 1) (thickness 0.15))))
    (fp_rect (start -1 -1) (end 1 1) (stroke (width 0.05) (type default)) (fill no) (layer "F.CrtYd") (uuid ${uuid(4)}))
    (pad "1" smd rect (at 0 0) (size 1 1) (layers "F.Cu") (net 1 "GND") (uuid ${uuid(5)})))`
}

/** `larger` are values that aren't made so small: what carries much, coils of converters, and more than 22 µF. */
const USUAL: [ref: RegExp, footprint: string, larger?: RegExp][] = [
  [/^R\d/i, 'Resistor_SMD:R_0603_1608Metric', /\d ?[WA]\b/],
  [/^C\d/i, 'Capacitor_SMD:C_0603_1608Metric', /(?<![\d.,])(?:2[3-9]|[3-9]\d|\d{3,})(?:[.,]\d+)? ?[uµμ]|\d ?mF/],
  [/^(?:L|FB)\d/i, 'Inductor_SMD:L_0603_1608Metric', /\d ?(?:[uµμm]H?(?![a-z])|A\b)/],
  [/^LED\d/i, 'LED_SMD:LED_0805_2012Metric'],
  [/^D\d/i, 'Diode_SMD:D_SOD-123', /\d ?A\b/],
]

/** The footprint of a part if nobody names one, and whether there is no such part in it. */
export function usualSize(ref: string, value = ''): { usual: string | undefined; isTooSmall: boolean } {
  const [, usual, larger] = USUAL.find(([own]) => own.test(ref)) ?? []
  return { usual, isTooSmall: larger?.test(value) ?? false }
}

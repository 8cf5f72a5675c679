/** What carries so much. Numbers of parts aren't meant, such as 1N4148W, and neither are 0.1 W or 1/10 W. */
const AMPS = /(?<![\w.,/])(?:[2-9]|\d{2,})(?:[.,]\d+)? ?A\b/
const WATTS = /(?<![\w.,/])(?:[1-9]\d*(?:[.,]\d+)?|1\/[2-4]|0?[.,](?:25|[3-9]\d?)) ?W\b/

/** `larger` are values that are seldom made so small: what carries much, coils of converters, and more than 22 µF. */
const USUAL: [ref: RegExp, footprint: string, ...larger: RegExp[]][] = [
  [/^R\d/i, 'Resistor_SMD:R_0603_1608Metric', WATTS, AMPS],
  [/^C\d/i, 'Capacitor_SMD:C_0603_1608Metric', /(?<![\d.,])(?:2[3-9]|[3-9]\d|\d{3,})(?:[.,]\d+)? ?[uµμ]|\d ?mF/],
  [/^L\d/i, 'Inductor_SMD:L_0603_1608Metric', /\d ?(?:[uµμ]H?|m|mH)(?![a-z])/i, AMPS],
  [/^FB\d/i, 'Inductor_SMD:L_0603_1608Metric'],
  [/^LED\d/i, 'LED_SMD:LED_0805_2012Metric'],
  [/^D\d/i, 'Diode_SMD:D_SOD-123', AMPS],
]

/** The footprint of a part if nobody names one, and whether such a part is hardly ever made in it. */
export function usualSize(ref: string, value = ''): { usual: string | undefined; isTooSmall: boolean } {
  const [, usual, ...larger] = USUAL.find(([own]) => own.test(ref)) ?? []
  return { usual, isTooSmall: larger.some((one) => one.test(value)) }
}

/** Why a part can't keep its usual footprint with another value, in a sentence. Who had such a value there already knows why. */
export function outgrown(ref: string, footprint: string, value?: string, old?: string): string[] {
  const { usual, isTooSmall } = usualSize(ref, value)
  return isTooSmall && footprint === usual && !usualSize(ref, old).isTooSmall
    ? [`${ref} needs another footprint: ${value} is hardly ever made as small as ${usual}.`]
    : []
}

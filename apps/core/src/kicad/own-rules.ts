import type { Finding } from '../board/checks/findings.ts'

const PROBE = 'the rules before this one were read'

/**
 * When KiCad can't read one of the rules that a designer has written, it leaves out all of them and doesn't say so. Here they
 * end with a rule that one part of the board always breaks. Nothing for a board without such a part.
 */
export function withProbe(rules: string, pcb: string): string | undefined {
  const ref = /\((?:property "Reference"|fp_text reference) "?([A-Za-z]+\d+)"?[\s)]/.exec(pcb)?.[1]
  const place = `(condition "A.Type == 'Footprint' && A.Reference == '${ref}'")`
  return ref && `${rules}\n(rule "${PROBE}" (severity warning) ${place} (constraint assertion "1 == 0"))\n`
}

export const isProbe = ({ description }: Finding): boolean => description.includes(PROBE)

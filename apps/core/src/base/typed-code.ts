import { randomInt } from 'node:crypto'

/** A new code that somebody reads in one place and types in another, such as "ABCD-EFGH". */
export function typedCode(signs: string): string {
  const code = Array.from({ length: 8 }, () => signs[randomInt(signs.length)]).join('')
  return `${code.slice(0, 4)}-${code.slice(4)}`
}

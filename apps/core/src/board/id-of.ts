import { createHash } from 'node:crypto'

/** An id that is always the same for the same name, so that files don't change when nothing else does. */
export function idOf(...name: (string | number)[]): string {
  const hex = createHash('sha256').update(name.join('\n')).digest('hex')
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-8${hex.slice(17, 20)}-${hex.slice(20, 32)}`
}

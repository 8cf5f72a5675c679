/** What a caught value says: anything can be thrown. Of a full disk it is told in words that everybody knows. */
export function messageOf(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error)
  return /^(ENOSPC|EDQUOT):/.test(message) ? 'No space is left on the disk.' : message
}

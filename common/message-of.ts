/** What a caught value says: anything can be thrown. Of some troubles it is told in words that everybody knows. */
export function messageOf(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error)
  if (/^(ENOSPC|EDQUOT):/.test(message)) return 'No space is left on the disk.'
  return isPartMissing(message) ? 'Tallvine may have been updated. Quit it and start it again to go on.' : message
}

/** An installer replaces the files of the core service while it runs. */
export const isPartMissing = (message: string): boolean => /^Cannot find module .* imported from /.test(message)

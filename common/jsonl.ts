/** The values of a text with one JSON value a line. A line that was cut off while it was being written is left out. */
export function parseJsonl(text: string): unknown[] {
  return text.split('\n').flatMap((line) => {
    try {
      return [JSON.parse(line)]
    } catch {
      return []
    }
  })
}

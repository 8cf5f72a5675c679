/** A page that may not use its storage keeps its state for as long as it runs. */
export function pageStorage(): Storage | null {
  try {
    return localStorage
  } catch {
    return null
  }
}

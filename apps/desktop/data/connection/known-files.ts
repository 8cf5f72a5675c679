const MOST_BYTES = 64 * 1024 * 1024

interface KnownFile {
  /** How the core service names exactly these bytes. */
  tag: string
  blob: Blob
}

/**
 * The files read last. After each change of a project many views look again at all its files, most of which are as they
 * were: what is known here needn't be sent, hashed and parsed again.
 */
export class KnownFiles {
  readonly #files = new Map<string, KnownFile>() // the one read last comes last
  #bytes = 0

  /** Asks each time. `fetch` gets the tag of the bytes that are known, and may answer that they are still the same. */
  async read(url: string, fetch: (url: string, tag: string | undefined) => Promise<Response>): Promise<Blob> {
    const known = this.#files.get(url)
    const response = await fetch(url, known?.tag)
    if (known && response.status === 304) {
      this.#keep(url, known)
      return known.blob
    }
    const blob = await response.blob()
    const tag = response.headers.get('etag')
    const latest = this.#files.get(url)
    if (tag !== null && latest?.tag === tag) return latest.blob // others have asked at the same time
    this.#forget(url)
    if (tag !== null && blob.size <= MOST_BYTES) this.#keep(url, { tag, blob })
    return blob
  }

  #keep(url: string, file: KnownFile): void {
    this.#forget(url)
    this.#files.set(url, file)
    this.#bytes += file.blob.size
    for (const oldest of this.#files.keys()) {
      if (this.#bytes <= MOST_BYTES) break
      this.#forget(oldest)
    }
  }

  #forget(url: string): void {
    this.#bytes -= this.#files.get(url)?.blob.size ?? 0
    this.#files.delete(url)
  }
}

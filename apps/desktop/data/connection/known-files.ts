/** Held beyond their use on the page. */
const MOST_BYTES = 64 * 1024 * 1024

interface KnownFile {
  /** How the core service names exactly these bytes. */
  tag: string
  /** Also of a video that is too large to be held, for as long as the page shows it. */
  blob: WeakRef<Blob>
}

/**
 * The files read last. After each change of a project many views look again at all its files, most of which are as they
 * were: what is known here needn't be sent, hashed and parsed again.
 */
export class KnownFiles {
  readonly #files = new Map<string, KnownFile>()
  readonly #held = new Map<string, Blob>() // the one read last comes last
  #bytes = 0

  /** Asks each time. `fetch` gets the tag of the bytes that are known, and may answer that they are still the same. */
  async read(url: string, fetch: (url: string, tag: string | undefined) => Promise<Response>): Promise<Blob> {
    const known = this.#files.get(url)
    const before = known?.blob.deref()
    const response = await fetch(url, before && known?.tag)
    if (before && response.status === 304) {
      this.#hold(url, before)
      return before
    }
    const blob = await response.blob()
    const tag = response.headers.get('etag')
    const latest = this.#files.get(url)
    const same = latest?.tag === tag ? latest.blob.deref() : undefined
    if (same) return same // others have asked at the same time
    this.#letGo(url)
    this.#files.delete(url)
    if (tag === null) return blob
    this.#files.set(url, { tag, blob: new WeakRef(blob) })
    this.#hold(url, blob)
    return blob
  }

  #hold(url: string, blob: Blob): void {
    this.#letGo(url)
    if (blob.size > MOST_BYTES) return
    this.#held.set(url, blob)
    this.#bytes += blob.size
    for (const oldest of this.#held.keys()) {
      if (this.#bytes <= MOST_BYTES) break
      this.#letGo(oldest)
    }
  }

  #letGo(url: string): void {
    this.#bytes -= this.#held.get(url)?.size ?? 0
    this.#held.delete(url)
  }
}

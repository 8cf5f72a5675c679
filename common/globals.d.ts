// What every browser and Node offer alike. The common code has no other globals: neither a page's nor Node's.
interface Crypto {
  /** Missing in pages that another computer serves over plain HTTP. */
  readonly subtle?: { digest(algorithm: 'SHA-256', data: Uint8Array<ArrayBuffer>): Promise<ArrayBuffer> }
}
declare const crypto: Crypto

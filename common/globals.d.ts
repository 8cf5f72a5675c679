// What every browser and Node offer alike. The common code has no other globals: neither a page's nor Node's.
interface Crypto {
  readonly subtle: { digest(algorithm: 'SHA-256', data: Uint8Array<ArrayBuffer>): Promise<ArrayBuffer> }
}
declare const crypto: Crypto
declare class TextEncoder {
  encode(text: string): Uint8Array<ArrayBuffer>
}
declare function atob(base64: string): string
declare function btoa(binary: string): string

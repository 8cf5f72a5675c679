/** A file for whoever makes the board. */
export interface MadeFile {
  name: string
  data: Uint8Array | string
}

/** What files say of their making. */
export interface Making {
  /** Of this program. */
  version: string
  generatedAt: string
}

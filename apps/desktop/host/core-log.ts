import { closeSync, fstatSync, mkdirSync, openSync, renameSync, writeSync } from 'node:fs'
import { dirname } from 'node:path'

/** In bytes. What came before stays beside it until this one is full, too. */
const FULL = 10 * 1024 * 1024

/** The log that users send when something is wrong: what the host did with the core service, and what that printed. */
export class CoreLog {
  readonly file: string
  #open: number | null = null

  constructor(file: string) {
    this.file = file
  }

  write(text: string): void {
    try {
      this.#open ??= this.#append()
      if (fstatSync(this.#open).size > FULL) {
        this.close()
        renameSync(this.file, `${this.file}.old`)
        this.#open = this.#append()
      }
      writeSync(this.#open, `${new Date().toISOString()} ${text}\n`)
    } catch {
      // A full disk or a folder without rights must not end the application.
    }
  }

  close(): void {
    if (this.#open !== null) closeSync(this.#open)
    this.#open = null
  }

  #append(): number {
    mkdirSync(dirname(this.file), { recursive: true })
    return openSync(this.file, 'a')
  }
}

import { type ChildProcessWithoutNullStreams, execFile, spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { promisify } from 'node:util'

export const LARGEST_ANSWER = 128 * 1024 * 1024
/** A repository that came with a project may make Git wait for ever. */
const PATIENCE_MS = 60_000

/**
 * Git's own settings of a repository can name programs to run. None of the commands here asks for one, but to fetch what a
 * partial clone lacks: so no way of fetching is allowed.
 */
const ENVIRONMENT = { GIT_ALLOW_PROTOCOL: 'none', GIT_NO_LAZY_FETCH: '1', GIT_TERMINAL_PROMPT: '0', LC_ALL: 'C' }

/** What a command answers in a folder of a repository. */
export async function git(folder: string, args: string[], input = ''): Promise<string> {
  const run = promisify(execFile)('git', args, {
    cwd: folder,
    env: { ...process.env, ...ENVIRONMENT },
    maxBuffer: LARGEST_ANSWER,
    timeout: PATIENCE_MS,
    killSignal: 'SIGKILL',
  })
  run.child.stdin?.on('error', () => {}) // it has ended already, and says why
  run.child.stdin?.end(input)
  return (await run).stdout
}

/** A file as a repository keeps it; nothing when Git can't read it, or when it has more than `most` bytes. */
export function readBlob(folder: string, blob: string, most = LARGEST_ANSWER): Promise<Buffer | undefined> {
  let reader = readers.get(folder)
  if (!reader) {
    reader = new BlobReader(folder)
    readers.set(folder, reader)
  }
  return reader.read(blob, most)
}

/** To be called when a repository is removed: Git would go on reading what it has open. */
export const endReading = (folder: string): void => readers.get(folder)?.leave()

/** Git's name for a file, in a repository in which another one has the name `like`. */
export const blobName = (data: Buffer, like: string): string =>
  createHash(like.length === 40 ? 'sha1' : 'sha256')
    .update(`blob ${data.length}\0`)
    .update(data)
    .digest('hex')

const readers = new Map<string, BlobReader>()
/** How long Git stays for the next file. */
const IDLE_MS = 1000

interface Wanted {
  blob: string
  most: number
  answer: (data: Buffer | undefined) => void
}

/** Asks one process for one file after another: to start one takes longer than most files. */
class BlobReader {
  readonly #folder: string
  readonly #process: ChildProcessWithoutNullStreams
  readonly #wanted: Wanted[] = []
  #idle?: NodeJS.Timeout

  constructor(folder: string) {
    this.#folder = folder
    this.#process = spawn('git', ['cat-file', '--batch'], { cwd: folder, env: { ...process.env, ...ENVIRONMENT } })
    const { stdin, stdout, stderr } = this.#process
    const answers = blobsIn(
      () => this.#wanted[0]?.most ?? 0,
      (data) => this.#answer(data),
      () => this.#cutOff(),
    )
    stdout.on('data', answers)
    stderr.resume()
    stdin.on('error', () => {}) // it has ended, which is heard below
    this.#process.on('error', () => this.#end())
    this.#process.on('close', () => this.#end())
  }

  read(blob: string, most: number): Promise<Buffer | undefined> {
    clearTimeout(this.#idle)
    return new Promise((answer) => {
      this.#wanted.push({ blob, most, answer })
      this.#process.stdin.write(`${blob}\n`)
    })
  }

  #answer(data: Buffer | undefined): void {
    this.#wanted.shift()?.answer(data)
    if (this.#wanted.length === 0) this.#idle = setTimeout(() => this.leave(), IDLE_MS)
  }

  /** Lets Git end, once it has answered. */
  leave(): void {
    if (readers.get(this.#folder) === this) readers.delete(this.#folder)
    this.#process.stdin.end()
  }

  /** Sooner than to hear all of what nobody wants. */
  #cutOff(): void {
    this.#process.stdout.destroy()
    this.#process.kill()
  }

  /** Whatever Git has failed at, the others may still be there. */
  #end(): void {
    clearTimeout(this.#idle)
    this.leave()
    const [first, ...others] = this.#wanted.splice(0)
    first?.answer(undefined)
    for (const { blob, most, answer } of others) void readBlob(this.#folder, blob, most).then(answer)
  }
}

/**
 * Finds the files in what `git cat-file --batch` writes: a line about each, its bytes, and a line break. What follows
 * something `unwanted`, such as a folder or more than the `most` bytes of the next file, is not understood.
 */
function blobsIn(
  most: () => number,
  found: (data: Buffer | undefined) => void,
  unwanted: () => void,
): (chunk: Buffer) => void {
  let about = ''
  let [body, length]: [Buffer | null, number] = [null, 0]
  return (chunk) => {
    let rest = chunk
    while (rest.length > 0) {
      if (body) {
        const copied = rest.copy(body, length)
        length += copied
        rest = rest.subarray(copied)
        if (length < body.length) continue
        found(body.subarray(0, -1))
        body = null
        continue
      }
      const end = rest.indexOf('\n')
      about += rest.toString('latin1', 0, end < 0 ? rest.length : end)
      if (end < 0) return
      rest = rest.subarray(end + 1)
      const [, type, size] = / (\w+) (\d+)$/.exec(about) ?? []
      about = ''
      if (type === undefined) found(undefined)
      else if (type !== 'blob' || Number(size) > most()) return unwanted()
      // Shared with the thread that reads it, not copied there.
      else [body, length] = [Buffer.from(new SharedArrayBuffer(Number(size) + 1)), 0]
    }
  }
}

import { existsSync } from 'node:fs'
import { mkdir, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { logError } from '../base/log-error.ts'
import { endReading, LARGEST_ANSWER, readBlob } from '../revisions/git.ts'
import { damaged } from './cloud.ts'
import { DamagedClone, GitFailure, otherEnd, runGit, TooLate } from './run-git.ts'

/** Whoever writes a change. */
export interface Author {
  name: string
  email: string
}

/** Its own: the repository may hold other things as well, and its main branch may be closed. */
const BRANCH = 'refs/heads/orvenix'
/** What the clone knows of it. */
const KNOWN = 'refs/remotes/team/orvenix'
const NO_BRANCH = "couldn't find remote ref"

/**
 * A clone of one branch of a repository elsewhere. No file of it is ever laid out in a folder: so there is nothing that links,
 * filters or attributes in it could lead to.
 */
export class Repository {
  readonly folder: string
  readonly #address: string

  constructor(folder: string, address: string) {
    this.folder = folder
    this.#address = address
  }

  /** Makes the clone ready, and gives the commit that it has fetched last. */
  async open(): Promise<string | undefined> {
    if (existsSync(join(this.folder, 'HEAD'))) {
      // Left by a Git that was ended at its work: nobody else works on this clone.
      const refs = (await readdir(join(this.folder, 'refs'), { recursive: true })).map((name) => join('refs', name))
      const locks = [...(await readdir(this.folder)), ...refs].filter((name) => name.endsWith('.lock'))
      await Promise.all(locks.map((name) => rm(join(this.folder, name), { force: true })))
      await this.#git(['gc', '--quiet', '--auto']).catch(logError) // it only saves room
    } else {
      await mkdir(this.folder, { recursive: true, mode: 0o700 })
      await this.#git(['init', '--quiet', '--bare', '--template='])
    }
    return this.#lastKnown()
  }

  /** Fetches what others have saved, and gives the last commit; none as long as nobody has saved anything. */
  async fetch(): Promise<string | undefined> {
    const plainly = ['--no-tags', '--no-auto-maintenance'] // quietly it wouldn't say why it refuses
    const from = otherEnd(this.#address, 'upload-pack')
    try {
      await this.#git([...this.#team(), 'fetch', ...plainly, ...from, 'team'])
    } catch (error) {
      if (!(error instanceof GitFailure)) throw error
      const known = await this.#lastKnown()
      if (error instanceof TooLate && known) await this.#putBack(known)
      else if (!error.message.includes(NO_BRANCH)) throw error
      else if (known) throw new GitFailure(this.#missing())
    }
    return this.#lastKnown()
  }

  /**
   * An older state lies there than before, such as after a server's crash, or because somebody has pushed it by force. What
   * was saved since then comes after it once more. This never takes anything away: Git refuses it where others have gone on.
   */
  async #putBack(known: string): Promise<void> {
    await this.push(known).catch((error: unknown) => {
      throw error instanceof TooLate ? new GitFailure(this.#missing()) : error
    })
  }

  /** To Git, a page that asks to sign in to a network looks like a repository without anything. */
  #missing = () =>
    `What was saved there last is missing, or something else has answered in its place. ${this.folder} still has it: push it again from there, or move this folder away to go on without it.`

  async #lastKnown(): Promise<string | undefined> {
    const found = await this.#git(['for-each-ref', '--format=%(objectname)', KNOWN])
    return found.toString().trim() || undefined
  }

  /** A file as it was in a commit; undefined when there was none. Of a link this is the text that says where it leads. */
  async read(commit: string, path: string, most = LARGEST_ANSWER): Promise<Buffer | undefined> {
    const data = await readBlob(this.folder, `${commit}:${path}`, most)
    if (data) return data
    const listed = (await this.#git(['ls-tree', '--full-tree', '--long', commit, path])).toString()
    if (listed === '') return undefined
    const [, type, size] = /^\d+ (\w+) \w+ +(\w+)/.exec(listed) ?? []
    if (type !== 'blob') throw damaged(`${path} is no file`)
    if (Number(size) > most) throw damaged(`${path} is too large`)
    throw new DamagedClone(`${path} can't be read.`) // taken for none, the next change would replace it
  }

  /** Makes a commit, which nobody sees yet. */
  async commit(
    parent: string | undefined,
    changes: [path: string, data: Buffer | null][],
    { title, author }: { title: string; author: Author },
  ): Promise<string> {
    const message = Buffer.from(`${plain(title).slice(0, 100)}\n`)
    const input: Uint8Array[] = []
    const say = (...lines: string[]) => input.push(Buffer.from(lines.map((line) => `${line}\n`).join('')))
    say('commit refs/drafts/next', 'mark :1', `committer ${plain(author.name)} <${plain(author.email)}> now`)
    say(`data ${message.length}`)
    input.push(message)
    if (parent) say(`from ${parent}`)
    for (const [path, data] of changes) {
      if (!data) say(`D ${path}`)
      else {
        say(`M 100644 inline ${path}`, `data ${data.length}`)
        input.push(data, Buffer.from('\n'))
      }
    }
    say('', 'get-mark :1', 'done')
    const args = ['fast-import', '--quiet', '--force', '--done', '--date-format=now']
    return (await this.#git(args, Buffer.concat(input))).toString().trim()
  }

  /** Puts a commit after the last one of all. Fails when that isn't its parent any more. */
  async push(commit: string): Promise<void> {
    const to = otherEnd(this.#address, 'receive-pack')
    await this.#git([...this.#team(), 'push', '--quiet', '--no-verify', ...to, 'team', `${commit}:${BRANCH}`])
  }

  /** Whether the later commit has come after the earlier one, or is the same. */
  follows = (later: string, earlier: string): Promise<boolean> =>
    this.#git(['merge-base', '--is-ancestor', earlier, later]).then(
      () => true,
      () => false,
    )

  /** Removes the clone, to begin anew. What has been pushed is at the other end. */
  async discard(): Promise<void> {
    endReading(this.folder)
    await rm(this.folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 500 })
  }

  /**
   * Names the repository at the other end. After both ways the clone knows of its last commit. Git refuses one that doesn't
   * follow the last one.
   */
  #team = () => ['-c', `remote.team.url=${this.#address}`, '-c', `remote.team.fetch=${BRANCH}:${KNOWN}`]

  #git = (args: string[], input?: Buffer) => runGit(this.folder, args, input)
}

/** What would end a line or a name in a commit. */
const plain = (text: string) => text.replaceAll(/[\s<>\p{Cc}]+/gu, ' ').trim() || 'unknown'

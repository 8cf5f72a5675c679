import { type FileHandle, readFile } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { ProjectManifest } from '@orvenix/model/projects'
import { type Context, Hono } from 'hono'
import type { Core } from '../core.ts'
import { mediaType } from '../base/media-types.ts'
import { contentTag, internal, MANIFEST, type Project } from '../projects/project.ts'
import { recordIn } from '../projects/record-file.ts'
import { Refusal } from '../base/refusal.ts'
import { bodyOf, type Env, FILE_LIMIT } from '../base/request.ts'

/** On Windows nobody can save a file that is open here, and a phone may take minutes for a model. These are read at once. */
const READ_AT_ONCE = process.platform === 'win32' ? 64 * 1024 * 1024 : -1

async function readAll(file: FileHandle): Promise<Buffer<ArrayBuffer>> {
  try {
    return await file.readFile()
  } finally {
    await file.close()
  }
}

/** The files of a project, byte for byte. Large ones pass through without ever being in memory as a whole. */
export const fileRoutes = ({ projects }: Pick<Core, 'projects'>) =>
  new Hono<Env>()
    .get('/projects/:id/files/*', async (c) => {
      const path = pathOf(c)
      const project = projects.get(c.req.param('id'))
      await project.follow()
      const file = await project.open(path)
      // Who only looks whether the file is there gets no error, which browsers would report.
      if (!file && c.req.query('missing') === 'empty') return c.body(null, 204)
      if (!file) throw new Refusal(404, 'file_not_found', `"${path}" does not exist.`)
      const stats = await file.stat()
      const tag = contentTag(stats)
      if (tag !== undefined) c.header('etag', tag)
      if (tag !== undefined && c.req.header('if-none-match') === tag) {
        await file.close()
        return c.body(null, 304)
      }
      // No length is announced: an editor may still change it, and who waits for more than comes waits for ever.
      const isSmall = stats.size <= READ_AT_ONCE
      return c.body(isSmall ? await readAll(file) : (Readable.toWeb(file.createReadStream()) as ReadableStream), 200, {
        'content-type': mediaType(path),
        'cache-control': 'no-store',
        'x-content-type-options': 'nosniff',
      })
    })
    .put('/projects/:id/files/*', async (c) => {
      const path = pathOf(c)
      const project = projects.get(c.req.param('id'))
      if (await project.isInternal(path)) throw internal(path)
      const received = await project.receive(path, bodyOf(c, FILE_LIMIT))
      try {
        // Without a sound manifest the project would be gone from the list.
        if (path.toLowerCase() === MANIFEST) recordIn(path, await readFile(received.file), ProjectManifest)
        await project.change(async (writer) => {
          await refuseUnlessAsRead(c, project, path)
          await writer.write(path, received)
        })
      } finally {
        await received.discard()
      }
      return c.body(null, 204)
    })

/** The path as sent. The router's own decoding would turn "%25" in a file's name into the start of another escape. */
function pathOf(c: Context<Env>): string {
  const { pathname } = new URL(c.req.url)
  try {
    return decodeURIComponent(pathname.slice(pathname.indexOf('/files/') + '/files/'.length))
  } catch {
    throw new Refusal(400, 'invalid_path', 'The address holds a broken escape.')
  }
}

/**
 * Refuses to replace a file that isn't any more as the sender has read it. "If-Match" names what was read, by the tag that came
 * with it or by the SHA-256 of its bytes; "If-None-Match: *" says that there was no file. Without either, the sender doesn't
 * mind. It is asked within the change that writes the file, so that it still holds then.
 */
async function refuseUnlessAsRead(c: Context<Env>, project: Project, path: string): Promise<void> {
  const read = c.req.header('if-match')
  const hadNone = c.req.header('if-none-match') === '*'
  if (read === undefined && !hadNone) return
  const found = await project.find(path)
  const tags = found && [contentTag(found.stats), `"${await project.sha256(path)}"`]
  if (hadNone ? !found : tags?.some((tag) => tag !== undefined && read?.includes(tag))) return
  throw new Refusal(412, 'file_changed', `${path} has changed in the meantime. Look at it again.`)
}

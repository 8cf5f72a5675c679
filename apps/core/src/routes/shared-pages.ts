/*
 * Renders read-only HTML pages of published projects and serves the pictures, 3D models and
 * scripts that they load. A page is reached in two ways, by a share link or by an invited account,
 * and both end in an `OpenPage` from `projectShares.open`. `projectPage` builds its file addresses
 * below the path by which the reader came, so each file request opens the page again under the
 * same conditions. `pageFile` then hands out only what that page shows at that moment.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { counted } from '@orvenix/common/counted'
import { isLoopback } from '@orvenix/common/loopback'
import { TALLVINE_APP_PROTOCOL } from '@orvenix/model/links'
import { hasLargeModel, sharedCheckLabel, sharedModelLabel, sharedSourceLabel } from '@orvenix/model/sharing'
import { type Context, Hono } from 'hono'
import { html } from 'hono/html'
import { Refusal } from '../base/refusal.ts'
import type { Env } from '../base/request.ts'
import type { OpenPage } from '../cloud/project-shares.ts'
import { type PublishedBoard, readPicture } from '../cloud/shared-page.ts'
import type { Core } from '../core.ts'
import { errorPage, isBrowser, notSignedIn, subjectsOf, WAY_FOR_OTHERS } from './browsers.ts'
import { guard, webPage } from './web-page.ts'

/** What runs in the page. The build puts it beside the core service. */
const PROGRAMS = join(import.meta.dirname, '../web')

/**
 * The keys double as the list of endings that `pageFile` serves.
 */
const FILE_TYPES = { png: 'image/png', glb: 'model/gltf-binary' }

/** What others see of shared projects, in any browser and without the application. */
export const sharedPages = (core: Pick<Core, 'coreId' | 'people' | 'projectShares' | 'signIn' | 'visitors'>) => {
  const { people, projectShares, signIn } = core
  // `host` includes the port, so two services on one machine under different ports don't count as
  // the same address.
  const isOwnAddress = (c: Context) => new URL(c.req.url).host === new URL(signIn.address).host

  /** For whoever would pass on an address that leads others nowhere. */
  const noteOnAddress = (c: Context) => {
    // Only a reader on a loopback address gets a note; for the others the address has evidently
    // worked from where they are.
    if (!isLoopback(c.req.url)) return ''
    const { pathname } = new URL(c.req.url)
    // Only the path is carried over, without the query: `/share/abc?x=1` becomes the sharing
    // address followed by `/share/abc`.
    const link = `${signIn.sharingAddress()}${pathname}`
    return signIn.isSharedHereOnly()
      ? html`<p>This address works on this computer only. ${WAY_FOR_OTHERS}</p>`
      : html`<p>This address works on this computer only. Others open <a href="${link}">${link}</a>.</p>`
  }

  /** For applications that reach the cloud in which it lies: a team's, or the one on this computer. */
  const wayIntoApplication = (c: Context) =>
    (people || isOwnAddress(c)) &&
    html`<p><a href="${TALLVINE_APP_PROTOCOL}:/${c.req.path}">Open in the application</a></p>`

  /** The page of a project to which the browser's account is invited. Who isn't doesn't learn whether there is one. */
  const openInvited = async (c: Context): Promise<OpenPage> => {
    const projectId = c.req.param('id') ?? ''
    // Made once and thrown in both cases below, for a browser without subjects and for a project
    // that isn't found. Two different answers would tell a stranger which project ids exist.
    const closed = notSignedIn(
      'This page is for invited people only. If you are one, ask its owner for an invitation link.',
    )
    const subjects = subjectsOf(c, core, projectId)
    if (subjects.length === 0) throw closed
    // Only a refusal with status 404 is disguised. Any other error goes on unchanged to
    // `errorPage`.
    return projectShares.open({ projectId, subjects }).catch((error: unknown) => {
      throw error instanceof Refusal && error.status === 404 ? closed : error
    })
  }
  // The share id in the link is all that is asked for here; no account is looked up.
  const openLinked = (c: Context) => projectShares.open({ shareId: c.req.param('share') ?? '' })

  return new Hono<Env>()
    .onError(errorPage(core))
    .get('/share/:share', async (c) => {
      const notes = [wayIntoApplication(c), noteOnAddress(c)]
      return projectPage(c, await openLinked(c), `/share/${c.req.param('share')}`, notes)
    })
    .get('/share/:share/:file', async (c) => pageFile(c, await openLinked(c)))
    .get('/projects/:id', async (c, next) => {
      // The application's JSON route has the same path. A request that isn't a browser's is passed
      // on to the handlers registered after this one, so these pages have to come before them.
      if (!isBrowser(c)) return next()
      return projectPage(c, await openInvited(c), `/projects/${c.req.param('id')}/shown`, noteOnAddress(c))
    })
    .get('/projects/:id/shown/:file', async (c) => pageFile(c, await openInvited(c)))
    .get('/web/:file', async (c) => {
      const file = c.req.param('file')
      // The pattern allows word characters and hyphens before `.js`, so `model-view.js` passes,
      // while a name with a slash or a second dot doesn't and can't lead out of the folder. A file
      // that can't be read becomes `undefined` and ends in the same 404.
      const program = /^[\w-]+\.js$/.test(file) && (await readFile(join(PROGRAMS, file)).catch(() => undefined))
      if (!program) throw new Refusal(404, 'file_not_found', 'There is no such file.')
      const headers = { 'content-type': 'text/javascript', 'cache-control': 'max-age=3600' }
      return c.body(new Uint8Array(program), 200, headers)
    })
}

/**
 * `files` is the path prefix for the pictures and models of this page, such as `/share/abc`.
 * `note` may be one piece of HTML, a list of them or an empty string.
 */
function projectPage(c: Context, { content, publishedAt, revision }: OpenPage, files: string, note: unknown) {
  const { name, boards } = content
  // The viewer script is loaded only if at least one board has a model to show.
  const hasModels = boards.some(({ model }) => model)
  const body = html`
    <p class="muted">
      ${counted(boards.length, 'board')} · Read-only · Published
      <time datetime="${publishedAt}">${dateLabel(publishedAt)}</time> · revision ${revision}
    </p>
    ${note} ${boards.map((board) => boardSection(board, files))}
    <section class="muted">
      ${boards.some(({ preview }) => preview) && 'Saved preview · image freshness is unverified. '} PCB checks do not
      establish manufacturing approval.
    </section>
    ${hasModels ? html`<script type="module" src="/web/model-view.js"></script>` : ''}
  `
  return webPage(c, name, body, { look: 'wide' })
}

/**
 * `preview` and `model` are digests that serve as file names: with the prefix `/share/abc` and the
 * preview `12ef`, the picture is at `/share/abc/12ef.png`. A board that lacks either gets a
 * sentence or nothing in its place, never a link.
 */
function boardSection({ state, preview, model }: PublishedBoard, files: string) {
  const picture = `${files}/${preview}.png`
  return html`
    <section>
      <h2>${state.name}</h2>
      <small>${sharedSourceLabel(state)}</small>
      <small>Saved PCB checks · ${sharedCheckLabel(state.checks)}</small>
      <small>Saved 3D · ${sharedModelLabel({ modelState: state.modelState })}</small>
      ${
        preview
          ? html`<a class="picture" href="${picture}"
              ><img src="${picture}" alt="Saved PCB preview of ${state.name}" loading="lazy"
            /></a>`
          : html`<p>This page has no picture of the board.</p>`
      }
      ${
        model
          ? html`<p>
              <a href="${files}/${model}.glb" data-model="${state.name}" download="${state.name}.glb"
                >Download the 3D model</a
              >
            </p>`
          : hasLargeModel(state) && html`<p>The saved 3D model is too large for this page.</p>`
      }
    </section>
  `
}

/** A picture or a model, as long as the page shows it. */
async function pageFile(c: Context, { team, content, files }: OpenPage) {
  // `12ef.png` splits into the digest `12ef` and the ending `png`. A name without a dot leaves the
  // ending empty, which is no key of `FILE_TYPES`.
  const [digest = '', ending = ''] = (c.req.param('file') ?? '').split('.')
  // Every ending other than `png` is compared with the models here; unknown ones drop out in the
  // next step. A digest has to belong to a board of the page as it is now, so an old address stops
  // working once the page is published without that file.
  const isShown = content.boards.some((board) => (ending === 'png' ? board.preview : board.model) === digest)
  // `Object.hasOwn` keeps inherited names such as `constructor` from passing as an ending.
  const data = isShown && Object.hasOwn(FILE_TYPES, ending) ? await readPicture(files, team.id, digest) : undefined
  if (!data) throw new Refusal(404, 'file_not_found', 'The page doesn’t show this any more. Load it again.')
  guard(c)
  return c.body(Readable.toWeb(Readable.from(piecesOf(data))) as ReadableStream, 200, {
    'content-type': FILE_TYPES[ending as keyof typeof FILE_TYPES],
    'content-length': String(data.length),
  })
}

const PIECE = 2 ** 16

/** As a whole, it would be copied for each answer. */
function* piecesOf(data: Buffer): Generator<Uint8Array> {
  // `subarray` gives views of the same memory and stops at the end of the buffer: 150,000 bytes go
  // out as 65,536, 65,536 and 18,928. The buffer must therefore not be changed while an answer is
  // still being sent.
  for (let at = 0; at < data.length; at += PIECE) yield data.subarray(at, at + PIECE)
}

/** The reader's own clock isn't known here. */
const dateLabel = (time: string) =>
  `${new Intl.DateTimeFormat('en-GB', { dateStyle: 'medium', timeStyle: 'short', timeZone: 'UTC' }).format(new Date(time))} UTC`

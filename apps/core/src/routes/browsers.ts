import { messageOf } from '@orvenix/common/message-of'
import type { Context } from 'hono'
import { getCookie, setCookie } from 'hono/cookie'
import { html } from 'hono/html'
import { logError } from '../base/log-error.ts'
import { Refusal } from '../base/refusal.ts'
import type { Env } from '../base/request.ts'
import { BROWSER_DAYS, type Visitor } from '../cloud/visitors.ts'
import type { Core } from '../core.ts'
import { webPage } from './web-page.ts'

/**
 * Cookies don't tell ports apart, and several core services can run on one computer. Who is invited to several projects has a
 * cookie for each.
 */
const cookieName = ({ coreId }: Pick<Core, 'coreId'>, projectId = '') =>
  `orvenix-${coreId.slice(0, 8)}${projectId && `-${projectId}`}`

type Known = Pick<Core, 'coreId' | 'visitors'>

/** The account whose own browser it is that asks. */
export const ownVisitor = (c: Context, core: Known): Visitor | undefined => {
  const visitor = core.visitors.find(getCookie(c, cookieName(core)) ?? '')
  return visitor?.projectId === undefined ? visitor : undefined
}

/** The accounts with whose eyes it may look at this project. */
export function subjectsOf(c: Context, core: Known, projectId: string): string[] {
  const guest = core.visitors.find(getCookie(c, cookieName(core, projectId)) ?? '')
  return [ownVisitor(c, core), guest?.projectId === projectId ? guest : undefined].flatMap((one) => one?.subject ?? [])
}

/** From now on the browser shows this secret with each request. Pages of other websites can't send it along with a form. */
export const admitBrowser = (c: Context, core: Pick<Core, 'coreId'>, secret: string, projectId?: string): void =>
  setCookie(c, cookieName(core, projectId), secret, {
    httpOnly: true,
    sameSite: 'Lax',
    maxAge: BROWSER_DAYS * 24 * 60 * 60,
  })

/** The application asks under the same addresses, with its token. */
export const isBrowser = (c: Context): boolean =>
  !c.req.header('authorization') && (c.req.header('accept') ?? '').includes('text/html')

/** Pages of other programs on this computer count as the same site, so their forms would bring the cookie along. */
export function refuseOtherPages(c: Context): void {
  const origin = c.req.header('origin') ?? ''
  // Without the scheme: a private network's HTTPS ends before this service.
  if (URL.canParse(origin) && new URL(origin).host === c.req.header('host')) return
  throw new Refusal(403, 'foreign_page', 'This can only be done on the page itself.')
}

/** For pages that this browser may not see as it is known now. */
export const notSignedIn = (message: string): Refusal => new Refusal(403, 'not_signed_in', message)

/** At this computer's own address its browser is known; undefined when that is where it asks. */
function ownAddress(c: Context, { signIn }: Pick<Core, 'signIn'>): string | undefined {
  const { pathname, search, host } = new URL(c.req.url)
  if (new URL(signIn.address).host === host) return undefined
  return `${signIn.address}/come-in?${new URLSearchParams({ to: pathname + search }).toString()}`
}

/** Tells in a page how somebody who uses the application lets this browser in. */
export function wayIn(c: Context, core: Pick<Core, 'signIn'>) {
  const comeIn = ownAddress(c, core)
  return html`
    <p>
      If you use the application, press “Open tallvine dashboard” in its account window: that signs this browser in, and
      shows what you can view.
    </p>
    ${comeIn && html`<p><a href="${comeIn}">The application runs on this computer</a></p>`}
  `
}

export const WAY_FOR_OTHERS =
  'Others need remote access, which you turn on in the application’s settings, and a network that leads here.'

/** Whether the browser runs on this computer, and nothing passes on what it asks. */
function isHere(c: Context<Env>): boolean {
  const { remoteAddress, localAddress } = c.env?.incoming?.socket ?? {}
  return remoteAddress !== undefined && remoteAddress === localAddress && !c.req.header('x-forwarded-for')
}

/** Tells in a page what is refused. */
export const errorPage =
  (core: Known & Pick<Core, 'signIn'>) =>
  (failure: Error, c: Context<Env>): Response | Promise<Response> => {
    if (!(failure instanceof Refusal)) logError(failure)
    const error = failure instanceof Refusal ? failure : new Refusal(500, 'internal', messageOf(failure))
    const isUnknown = error.code === 'not_signed_in'
    const comeIn = isUnknown && c.req.method === 'GET' && !ownVisitor(c, core) && isHere(c) && ownAddress(c, core)
    if (comeIn) return c.redirect(comeIn)
    // What has failed here names servers and folders: that is for those who use them.
    const isForUsers = error.status >= 424 && !ownVisitor(c, core) && !isHere(c)
    const message = isForUsers ? 'This page can’t be shown at the moment. Try it again later.' : error.message
    const content = html`<p>${message}</p>
      ${isUnknown && wayIn(c, core)}`
    return webPage(c, 'Not available', content, { status: error.status })
  }

/*
 * Shows the cloud pages in a browser and lets browsers in. The pages recognise a visitor by the
 * browser's own cookie and show a way in to those without one. A key in the address is exchanged
 * for that cookie, followed by a redirect to an address without the key. "/come-in" uses the same
 * exchange to carry a known visitor from this computer's own address to the sharing address.
 */
import { TALLVINE_APP_PROTOCOL } from '@orvenix/model/links'
import type { TeamRole } from '@orvenix/model/sharing'
import { type Context, Hono } from 'hono'
import { html } from 'hono/html'
import type { Env } from '../base/request.ts'
import type { Core } from '../core.ts'
import { admitBrowser, errorPage, notSignedIn, ownVisitor, wayIn } from './browsers.ts'
import { guard, webPage } from './web-page.ts'

/**
 * The record type demands an entry for each role. A value may be plain text or an html fragment,
 * which is why the result is unknown.
 */
const ROLES: Record<TeamRole, (projectId: string) => unknown> = {
  owner: () => 'Yours',
  contributor: (id) =>
    html`You can <a href="${TALLVINE_APP_PROTOCOL}://project/${id}">edit its boards in the application</a>`,
  viewer: () => 'You can view it',
}

/** Where the cloud is kept, and what that means for secrets. */
export const cloudPlace = ({ people }: Pick<Core, 'people'>): string =>
  people
    ? 'Your team shares its cloud through a Git repository. Whoever can write there belongs to the team and can read all of it, also what stands under somebody’s own name.'
    : 'This core service keeps its cloud in a folder of this computer.'

/** The page of the cloud for whoever uses the application. Its address there lets a browser in. */
export const dashboardPages = (
  core: Pick<Core, 'coreId' | 'inventory' | 'people' | 'signIn' | 'teamProjects' | 'visitors'>,
) => {
  const { inventory, people, signIn, teamProjects, visitors } = core

  /** What the account that is signed in has in stock. Of others the application knows nothing. */
  const stock = async (c: Context) => {
    const subject = ownVisitor(c, core)?.subject
    // Without the check for undefined, a browser nobody knows would count as the owner whenever
    // nobody is signed in, as both subjects would be undefined.
    const isOwn = subject !== undefined && subject === signIn.account()?.subject
    const items = (isOwn ? await inventory.search() : []).map(
      ({ name, mpn, quantity, location }) =>
        html`<li>${quantity} × ${name}<small>${[mpn, location].filter(Boolean).join(' · ')}</small></li>`,
    )
    const list =
      items.length > 0
        ? html`<ul>
            ${items}
          </ul>`
        : html`<p>There is nothing in stock yet.</p>`
    // A visitor who is known, but isn't the account signed in here, sees the way in as well, not
    // an empty stock.
    return webPage(c, 'Your stock', isOwn ? list : wayIn(c, core))
  }

  const dashboard = async (c: Context) => {
    const visitor = ownVisitor(c, core)
    const reached = visitor ? await teamProjects.reached(visitor.subject) : []
    const projects = reached.map(({ project: { id, name, page }, role }) => {
      // A project without a page is shown by name alone, as there is nothing to link to.
      const title = page ? html`<a href="/projects/${id}">${name}</a>` : name
      // Where this is false the template prints nothing.
      const manage = role === 'owner' && page && html`<a href="/projects?share=${id}">Manage people</a>`
      return html`<li>${title}<small>${ROLES[role](id)}</small>${manage}</li>`
    })
    const members = visitor && people ? await people.list() : []
    const content = html`
      <p>${cloudPlace(core)} Lists and stock are shown in the application.</p>
      ${
        visitor
          ? html`<ul>
              ${projects}
            </ul>`
          : wayIn(c, core)
      }
      ${
        members.length > 0 &&
        html`<section>
          <h2>Members</h2>
          <ul>
            ${members.map(({ displayName, subject, email }) => html`<li>${displayName ?? subject}<small>${email}</small></li>`)}
          </ul>
        </section>`
      }
    `
    return webPage(c, 'Your cloud', content)
  }

  return (
    new Hono<Env>()
      .onError(errorPage(core))
      .get('/dashboard', dashboard)
      .get('/dashboard/inventory', stock)
      .on('GET', ['/dashboard/:key', '/dashboard/:key/inventory'], (c) => {
        // "/dashboard/inventory" would fit ":key" too. Its own route is registered earlier and
        // answers first, so that order must stay.
        const key = c.req.param('key')
        const account = signIn.accountOfBrowser(key)
        const isGuest = visitors.invited(key)?.projectId !== undefined // these come in elsewhere
        // A key of the signed-in account admits a new visitor under its subject. Other keys are
        // accepted as invitations, unless they are bound to a project.
        const secret = account ? visitors.admit({ subject: account.subject }) : !isGuest && visitors.accept(key)
        // Without a secret no cookie is set, yet the redirect still follows, and the page then
        // shows what it shows to that browser anyway.
        if (secret) admitBrowser(c, core, secret)
        guard(c)
        const { to = '' } = c.req.query()
        const page = c.req.path.endsWith('/inventory') ? '/dashboard/inventory' : '/dashboard'
        // "/projects?share=ab12" is followed. "/projects" alone, a full URL, or a query with "&"
        // doesn't match and leads to the page chosen above.
        return c.redirect(/^\/projects[/?][\w/=-]+$/.test(to) ? to : page)
      })
      // Cookies don't follow from this computer's own address to the one for others: whoever is known at the first is let in there.
      .get('/come-in', (c) => {
        const visitor = ownVisitor(c, core)
        if (!visitor) throw notSignedIn('This browser isn’t signed in.')
        guard(c)
        const query = new URLSearchParams({ to: c.req.query('to') ?? '' })
        // The invitation names no project, so the key route doesn't take it for a guest's.
        const key = visitors.invite({ subject: visitor.subject })
        // "to" is passed on as it came: the key route at the other address matches it against its
        // pattern before following it.
        return c.redirect(`${signIn.sharingAddress()}/dashboard/${key}?${query.toString()}`)
      })
  )
}

/*
 * Lets the owner of a project choose who can view it, and lets the invited in. The forms of the
 * list all post to /people/:id, where the value of the pressed button decides which shape of
 * Change applies. A change leads back to the list by a redirect, while a new invitation link is
 * shown in the answer itself. At /invitations/:secret, looking only shows a button; pressing it
 * uses up the secret and admits that one browser.
 */
import { text } from '@orvenix/model/fields'
import type { TeamRole } from '@orvenix/model/sharing'
import type { Principal } from '@orvenix/model/sign-in'
import { type Context, Hono } from 'hono'
import { html } from 'hono/html'
import * as z from 'zod'
import { Refusal } from '../base/refusal.ts'
import { checked, type Env, formFields } from '../base/request.ts'
import type { TeamProject } from '../cloud/team-project.ts'
import { asPublished } from '../cloud/project-shares.ts'
import { People } from '../cloud/people.ts'
import { INVITATION_DAYS } from '../cloud/visitors.ts'
import type { Core } from '../core.ts'
import {
  admitBrowser,
  errorPage,
  isBrowser,
  notSignedIn,
  ownVisitor,
  refuseOtherPages,
  WAY_FOR_OTHERS,
} from './browsers.ts'
import { webPage } from './web-page.ts'

/**
 * The role of an owner is missing, so no form can hand it out.
 */
const Invited = z.enum(['viewer', 'contributor'])

/** What an owner can do on the page of invited people: one form each. */
const Change = z.discriminatedUnion('do', [
  z.object({ do: z.literal('invite'), subject: z.string(), role: Invited }),
  z.object({ do: z.literal('join'), name: text(1, 80), email: z.email(), role: Invited }),
  z.object({ do: z.literal('remove'), subject: z.string() }),
  z.object({ do: z.literal('link'), subject: z.string() }),
  z.object({ do: z.literal('close') }),
])

/** Where owners choose who sees a project, and the invited come in. */
export const peoplePages = (
  core: Pick<Core, 'cloud' | 'coreId' | 'people' | 'projectShares' | 'signIn' | 'visitors'>,
) => {
  const { projectShares, signIn, visitors } = core
  // The cloud of one computer has accounts of its own beside those that are added.
  const people = core.people ?? new People(core.cloud)
  // Put together anew at each call, so somebody added a moment ago is in it. The accounts of the
  // sign-in count only if core brings no people of its own.
  const accounts = async () => [...(core.people ? [] : signIn.accounts), ...(await people.withGuests())]

  /** Whoever is there already under this address isn't added once more. */
  const personAt = async (email: string, name: string): Promise<string> => {
    const known = (await accounts()).find((one) => one.email?.toLowerCase() === email.toLowerCase())
    return (known ?? (await people.invite(name.trim(), email))).subject
  }

  // Says who is asking, or throws. Whether this account owns the project is left to
  // projectShares.owned, so routes need both.
  const ownerOf = (c: Context): string => {
    const visitor = ownVisitor(c, core)
    if (visitor) return visitor.subject
    throw notSignedIn('Only the owner of a project sees who can view it.')
  }

  // Opens the project as the invited person, or throws if the secret leads to nobody. It doesn't
  // use the secret up, so both invitation routes can call it first.
  const invited = (c: Context) => {
    const visitor = visitors.invited(c.req.param('secret') ?? '')
    const { subject, projectId } = visitor ?? {}
    if (subject !== undefined && projectId) return projectShares.open({ projectId, subjects: [subject] })
    throw new Refusal(404, 'invitation_used', 'This link has been used or is too old. Ask for another one.')
  }

  const peoplePage = async (c: Context, { id, name, roles, page, boards }: TeamProject, note: unknown = '') => {
    const all = await accounts()
    // Only boards with a revision have shared design files. They are named where sharing is
    // stopped, since those files are deleted then.
    const designs = boards.filter(({ revision }) => revision).map(asPublished)
    const members = Object.entries(roles).map(([subject, role]) => {
      // A member whose account isn't found still gets a row, with the subject as name, so the
      // owner can remove the role.
      const account = all.find((one) => one.subject === subject) ?? { subject }
      return memberRow(id, account, role)
    })
    // With "in" instead of hasOwn, a subject such as "constructor" would count as a member.
    const others = all.filter(({ subject }) => !Object.hasOwn(roles, subject))
    // The html helper leaves out false, null and undefined. So the parts behind && vanish if there
    // is no page or nobody left to invite.
    const content = html`
      <p>
        ${viewers(page)} ${page && signIn.isSharedHereOnly() && `It opens on this computer only. ${WAY_FOR_OTHERS}`}
      </p>
      <p class="muted">Contributors can also edit the boards whose design files are shared, in the application.</p>
      ${
        page &&
        html`<p><a href="/projects/${id}">Open the page</a></p>
          <details>
            <summary>Stop sharing</summary>
            <form method="post" action="/people/${id}">
              <p>
                This closes the page, and deletes the shared design
                files${designs.length > 0 && `: ${designs.join(', ')}`}. Copies that others have stay with them.
              </p>
              <button name="do" value="close">Stop sharing ${name}</button>
            </form>
          </details>`
      }
      <ul>
        ${members}
      </ul>
      ${note} ${others.length > 0 && colleagueForm(id, others)} ${newcomerForm(id)}
    `
    return webPage(c, `Who can view ${name}`, content, { look: 'wide' })
  }

  return new Hono<Env>()
    .onError(errorPage(core))
    .get('/projects', async (c, next) => {
      const { share: projectId, shareLink: shareId } = c.req.query()
      // Other clients go on to whatever else answers under this path.
      if (!isBrowser(c)) return next()
      if (!projectId && !shareId) return c.redirect('/dashboard')
      const subject = ownerOf(c)
      // If both are given, the project's id wins. The shareId can't be missing in the other
      // branch, as the redirect above has caught that case.
      return peoplePage(
        c,
        await projectShares.owned(projectId ? { projectId, subject } : { shareId: shareId!, subject }),
      )
    })
    .post('/people/:id', async (c) => {
      // Origin and account are checked before the form is read, and ownership before anything is
      // changed.
      refuseOtherPages(c)
      const by = ownerOf(c)
      const projectId = c.req.param('id')
      const change = checked(await formFields(c), Change)
      const project = await projectShares.owned({ projectId, subject: by })
      // Closing and making a link return early. Inviting, joining and removing all end in the one
      // call of projectShares.invite.
      if (change.do === 'close') {
        await projectShares.close(project, by)
        // With 303 the browser fetches the list by GET, so loading it again doesn't send the form
        // once more.
        return c.redirect(`/projects?share=${projectId}`, 303)
      }
      if (change.do === 'link') {
        // A link lets somebody in who has a role already; it doesn't give one.
        if (!Object.hasOwn(project.roles, change.subject))
          throw new Refusal(404, 'not_invited', 'Invite this person first.')
        const secret = visitors.invite({ subject: change.subject, projectId })
        const address = signIn.sharingAddress()
        // If the account isn't found, change takes its place: it has the subject, which nameOf
        // falls back to.
        const name = nameOf((await accounts()).find(({ subject }) => subject === change.subject) ?? change)
        return peoplePage(c, project, invitation(name, `${address}/invitations/${secret}`, signIn.isSharedHereOnly()))
      }
      // Only a newcomer is looked up by address. The other forms name the subject themselves.
      const subject = change.do === 'join' ? await personAt(change.email, change.name) : change.subject
      // No role means that the person is taken off the project.
      const role = change.do === 'remove' ? undefined : change.role
      await projectShares.invite({ projectId, by, subject, role })
      return c.redirect(`/projects?share=${projectId}`, 303)
    })
    .get('/invitations/:secret', async (c) => {
      // Nothing is used up here, so a messenger that looks at the link for a preview doesn't spoil
      // it.
      const { content } = await invited(c)
      const form = html`
        <p>
          You are invited to view this project. This link lets one browser in: open it where you want to see the
          project.
        </p>
        <form method="post"><button>Open it in this browser</button></form>
      `
      return webPage(c, content.name, form)
    })
    .post('/invitations/:secret', async (c) => {
      refuseOtherPages(c)
      const { team } = await invited(c)
      // Runs after invited, which needs the secret unused and says which project it is for. If
      // accept gives none, the browser isn't admitted, and the project's page has to decide what
      // it shows.
      const secret = visitors.accept(c.req.param('secret'))
      if (secret) admitBrowser(c, core, secret, team.id)
      return c.redirect(`/projects/${team.id}`, 303)
    })
}

function viewers(page: TeamProject['page']): string {
  if (!page) return 'This project has no page at the moment. Once you share it again, the people below can view it.'
  return page.shareId ? 'Anyone with the link can view this project.' : 'Only the people below can view this project.'
}

/**
 * Falls through on null and undefined only, so an empty name would stay empty. The subject is
 * there in any case.
 */
const nameOf = ({ subject, displayName, email }: Principal) => displayName ?? email ?? subject

/**
 * Browsers choose the first option if none is marked, so only the contributor needs a mark.
 */
const roleChoice = (label: string, role: TeamRole = 'viewer') => html`
  <select name="role" aria-label="${label}">
    <option value="viewer">Viewer</option>
    <option value="contributor" ${role === 'contributor' ? 'selected' : ''}>Contributor</option>
  </select>
`

/**
 * One form with three buttons: the pressed one sends its value as "do", and the hidden field says
 * whom it is about. Save sends "invite", so a changed role goes the same way as a first one. An
 * owner's row has no buttons.
 */
function memberRow(projectId: string, account: Principal, role: TeamRole) {
  const tools = html`
    <form class="row" method="post" action="/people/${projectId}">
      <input type="hidden" name="subject" value="${account.subject}" />
      ${roleChoice(`What ${nameOf(account)} can do`, role)}
      <button name="do" value="invite">Save</button>
      <button name="do" value="link">Make a link</button>
      <button name="do" value="remove">Remove</button>
    </form>
  `
  return html`
    <li>
      ${nameOf(account)}<small>${account.email}</small>
      ${role === 'owner' ? html`<small>Owner</small>` : tools}
    </li>
  `
}

/**
 * Sends the same "invite" as Save in a row, but for accounts that have no role here yet.
 */
const colleagueForm = (projectId: string, others: Principal[]) => html`
  <section>
    <h2>Invite a colleague</h2>
    <form class="row" method="post" action="/people/${projectId}">
      <select name="subject" aria-label="Colleague">
        ${others.map((account) => html`<option value="${account.subject}">${nameOf(account)}</option>`)}
      </select>
      ${roleChoice('What this colleague can do')}
      <button name="do" value="invite">Invite</button>
    </form>
  </section>
`

/**
 * The browser checks the fields before sending, and Change checks them again on arrival. The 80
 * characters stand in both places, so change them together.
 */
const newcomerForm = (projectId: string) => html`
  <section>
    <h2>Invite somebody new</h2>
    <form method="post" action="/people/${projectId}">
      <label>Name <input name="name" required maxlength="80" /></label>
      <label>E-mail address <input name="email" type="email" required /></label>
      ${roleChoice('What this person can do')}
      <button name="do" value="join">Invite</button>
    </form>
  </section>
`

/**
 * The address is fixed in the link when it is made. If others can be reached later on, an earlier
 * link still points to this computer, hence the advice to make another.
 */
const invitation = (name: string, link: string, isLocal: boolean) => html`
  <section>
    <h2>Send this link to ${name}</h2>
    <input readonly value="${link}" aria-label="Invitation link" />
    <p>It lets one browser in, once, within ${INVITATION_DAYS} days. Make another for each further one.</p>
    ${isLocal && html`<p>It works on this computer only. ${WAY_FOR_OTHERS} Then make another link.</p>`}
  </section>
`

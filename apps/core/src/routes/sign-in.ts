/*
 * Lets an application sign in with a code that the user approves in a browser. The application
 * starts at `/v1/auth/login` and can read the state, while the page at `/sign-in` offers the
 * accounts and its form posts the choice back. Both sides share the `signIn` object, which holds
 * the accounts and checks and approves the code. In a team, which is when `people` is there, the
 * page also takes new members. Approval has a fixed order: check the code, find or add the person,
 * refresh the accounts, approve, then admit the browser.
 */
import { messageOf } from '@orvenix/common/message-of'
import { text } from '@orvenix/model/fields'
import { Hono } from 'hono'
import { html } from 'hono/html'
import * as z from 'zod'
import type { Core } from '../core.ts'
import { checked, type Env, formFields, jsonBody } from '../base/request.ts'
import { admitBrowser, errorPage } from './browsers.ts'
import { cloudPlace } from './dashboard.ts'
import { webPage } from './web-page.ts'

/**
 * Both fields are optional because a login without an e-mail address is the usual one; it begins
 * the sign-in by code.
 */
const LoginInput = z.object({ email: z.string().optional(), password: z.string().optional() })

export const signInRoutes = ({ signIn, visitors }: Pick<Core, 'signIn' | 'visitors'>) =>
  new Hono<Env>()
    .get('/v1/auth/state', (c) => c.json(signIn.state()))
    .post('/v1/auth/login', async (c) => {
      const { email } = await jsonBody(c, LoginInput)
      // Any e-mail address, even an empty one, means that the caller expects a password login. It
      // gets the result of `signIn.fail` as an ordinary answer.
      if (email === undefined) return c.json(signIn.begin())
      return c.json(signIn.fail('This core service knows no passwords. Sign in with the code in your browser.'))
    })
    .post('/v1/auth/logout', (c) => {
      visitors.forgetOwn()
      signIn.end()
      return c.body(null, 204)
    })

/** Where the user approves a sign-in. Whoever knows the code may open it. */
export const signInPages = (core: Pick<Core, 'coreId' | 'signIn' | 'people' | 'settings' | 'visitors'>) => {
  const { signIn, people, settings, visitors } = core
  return new Hono<Env>()
    .onError(errorPage(core))
    .get('/sign-in', async (c) => {
      try {
        // Without a team, `signIn.accounts` stays as it is. With one, it is replaced by the
        // current list on every visit, and a list that can't be read ends in a 503 page.
        if (people) signIn.accounts = await people.list()
      } catch (error) {
        return webPage(c, 'Sign in', html`<p>${messageOf(error)}</p>`, { status: 503 })
      }
      // Each account is a submit button of the same form, so the one pressed sends its subject as
      // `account` along with the code. A `code` in the address fills the field in advance.
      const content = html`
        <p>${cloudPlace(core)} Choose the account that the application with this code may use.</p>
        <form method="post">
          <label>Code <input name="code" required value="${c.req.query('code') ?? ''}" /></label>
          ${signIn.accounts.map(
            ({ subject, displayName, email }) =>
              html`<button name="account" value="${subject}">${displayName}<small>${email}</small></button>`,
          )}
        </form>
        ${people && newMember(c.req.query('code'))}
      `
      return webPage(c, 'Sign in', content)
    })
    .post('/sign-in', async (c) => {
      // Both forms post here. The account buttons send `account`; the form for new members sends
      // `name` and `email` instead, which leaves `account` empty.
      const { code = '', account = '', name = '', email = '' } = await formFields(c)
      signIn.check(code) // before a stranger is added to the team
      let subject = account
      if (people && !account) {
        const member = checked({ name: name.trim(), email: email.trim() }, NewMember)
        subject = (await people.join(member.name, member.email)).subject
      }
      // Read again because the person may have joined a moment ago; `approve` is then given a
      // subject that the list can contain.
      if (people) signIn.accounts = await people.list()
      signIn.approve(code, subject)
      // Whoever joins a team comes for its lists, and finds none under his own name.
      const team = people && !account && signIn.organisations().find(({ personal }) => !personal)
      // The whole settings record is written back with one field replaced. This runs only for
      // someone who has just joined, and only if an organisation that isn't personal was found.
      if (team) settings.set({ ...settings.get(), cloudOrgId: team.id })
      admitBrowser(c, core, visitors.admit({ subject })) // it has shown the code, too
      const done = html`<p>You are signed in. You can close this page and go back to the application.</p>`
      return webPage(c, 'Sign in', done)
    })
}

const NewMember = z.object({ name: text(1, 80), email: z.email() })

/**
 * Stands in for the hidden field when the page was opened without a code, so the form sends one
 * either way.
 */
const CODE_FIELD = html`<label>Code <input name="code" required /></label>`

/** A form of its own: with the other one, the Enter key would choose the first account. */
const newMember = (code = '') => html`
  <p>Not on the list yet?</p>
  <form method="post">
    ${code ? html`<input type="hidden" name="code" value="${code}" />` : CODE_FIELD}
    <label>Your name <input name="name" required autocomplete="name" /></label>
    <label>Your e-mail address <input name="email" required type="email" autocomplete="email" /></label>
    <button>Join the team</button>
  </form>
`

import { messageOf } from '@orvenix/common/message-of'
import { text } from '@orvenix/model/fields'
import { type Context, Hono } from 'hono'
import { html } from 'hono/html'
import * as z from 'zod'
import type { Core } from '../core.ts'
import { Refusal } from '../base/refusal.ts'
import { checked, type Env, formFields, jsonBody } from '../base/request.ts'

const LoginInput = z.object({ email: z.string().optional(), password: z.string().optional() })

export const signInRoutes = ({ signIn }: Pick<Core, 'signIn'>) =>
  new Hono<Env>()
    .get('/v1/auth/state', (c) => c.json(signIn.state()))
    .post('/v1/auth/login', async (c) => {
      const { email } = await jsonBody(c, LoginInput)
      if (email === undefined) return c.json(signIn.begin())
      return c.json(signIn.fail('This core service knows no passwords. Sign in with the code in your browser.'))
    })
    .post('/v1/auth/logout', (c) => {
      signIn.end()
      return c.body(null, 204)
    })

/** The pages of the cloud. The user approves a sign-in there; whoever knows the code may open it. */
export const cloudPages = ({ signIn, people }: Pick<Core, 'signIn' | 'people'>) => {
  const place = people
    ? 'Your team shares its cloud through a Git repository. Whoever can write there belongs to the team and can read all of it, also what stands under somebody’s own name.'
    : 'This core service keeps its cloud in a folder of this computer.'
  const dashboard = (c: Context) =>
    c.html(page('Your cloud', html`<p>${place} All that it holds is shown in the application.</p>`))
  return new Hono<Env>()
    .get('/dashboard', dashboard)
    .get('/dashboard/inventory', dashboard)
    .use('/sign-in', async (c, next) => {
      await next()
      c.header('x-frame-options', 'DENY') // no other page may lay itself over the buttons
    })
    .get('/sign-in', async (c) => {
      try {
        if (people) signIn.accounts = await people.list()
      } catch (error) {
        return c.html(page('Sign in', html`<p>${messageOf(error)}</p>`), 503)
      }
      return c.html(
        page(
          'Sign in',
          html`
            <p>${place} Choose the account that the application with this code may use.</p>
            <form method="post">
              <label>Code <input name="code" required value="${c.req.query('code') ?? ''}" /></label>
              ${signIn.accounts.map(
                ({ subject, displayName, email }) =>
                  html`<button name="account" value="${subject}">${displayName}<small>${email}</small></button>`,
              )}
            </form>
            ${people && newMember(c.req.query('code'))}
          `,
        ),
      )
    })
    .post('/sign-in', async (c) => {
      const { code = '', account = '', name = '', email = '' } = await formFields(c)
      try {
        signIn.check(code) // before a stranger is added to the team
        let subject = account
        if (people && !account) {
          const member = checked({ name: name.trim(), email: email.trim() }, NewMember)
          subject = (await people.join(member.name, member.email)).subject
        }
        if (people) signIn.accounts = await people.list()
        signIn.approve(code, subject)
      } catch (error) {
        if (!(error instanceof Refusal)) throw error
        return c.html(page('Sign in', html`<p>${error.message}</p>`), 404)
      }
      return c.html(
        page('Sign in', html`<p>You are signed in. You can close this page and go back to the application.</p>`),
      )
    })
}

const NewMember = z.object({ name: text(1, 80), email: z.email() })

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

const page = (title: string, content: unknown) =>
  html`<!doctype html>
    <html lang="en">
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width" />
      <title>${title}</title>
      <style>
        body {
          max-width: 26rem;
          margin: 15vh auto;
          padding: 0 1rem;
          font: 1rem/1.5 system-ui;
          color-scheme: light dark;
        }
        input,
        button {
          display: block;
          width: 100%;
          box-sizing: border-box;
          margin: 0.5rem 0;
          padding: 0.75rem;
          font: inherit;
          text-align: left;
        }
        small {
          display: block;
        }
      </style>
      <h1>${title}</h1>
      ${content}
    </html>`

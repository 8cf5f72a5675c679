import { Hono } from 'hono'
import { html } from 'hono/html'
import * as z from 'zod'
import type { Core } from '../core.ts'
import { Refusal } from '../base/refusal.ts'
import { type Env, formFields, jsonBody } from '../base/request.ts'
import { ACCOUNTS } from '../cloud/sign-in.ts'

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
export const cloudPages = ({ signIn }: Pick<Core, 'signIn'>) =>
  new Hono<Env>()
    .get('/dashboard', (c) =>
      c.html(
        page(
          'Your cloud',
          html`<p>
            This core service keeps its cloud in a folder of this computer. All that it holds is shown in the
            application.
          </p>`,
        ),
      ),
    )
    .use('/sign-in', async (c, next) => {
      await next()
      c.header('x-frame-options', 'DENY') // no other page may lay itself over the buttons
    })
    .get('/sign-in', (c) =>
      c.html(
        page(
          'Sign in',
          html`
            <p>
              This core service keeps its cloud in a folder of this computer. Choose the account that the application
              with this code may use.
            </p>
            <form method="post">
              <label>Code <input name="code" required value="${c.req.query('code') ?? ''}" /></label>
              ${ACCOUNTS.map(
                ({ subject, displayName, email }) =>
                  html`<button name="account" value="${subject}">${displayName}<small>${email}</small></button>`,
              )}
            </form>
          `,
        ),
      ),
    )
    .post('/sign-in', async (c) => {
      const { code = '', account = '' } = await formFields(c)
      try {
        signIn.approve(code, account)
      } catch (error) {
        if (!(error instanceof Refusal)) throw error
        return c.html(page('Sign in', html`<p>${error.message}</p>`), 404)
      }
      return c.html(
        page('Sign in', html`<p>You are signed in. You can close this page and go back to the application.</p>`),
      )
    })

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

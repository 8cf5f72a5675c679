/*
 * Tests the web pages for shared projects, invitations, the dashboard and stock. The client acts
 * as the application, and made-up browsers with cookies of their own act as the people who visit.
 * Each browser stands for one person or device, so a test can compare what two of them see at the
 * same moment. The steps of a test build on each other, as access is given and taken away.
 */
import { join } from 'node:path'
import { expect, vi } from 'vitest'
import { type TestApp, testWith } from '../../../../tests/served-routes.ts'
import { createApp } from '../server.ts'

const test = testWith({ authMode: 'tallvine', samples: join(import.meta.dirname, '../../samples') })

const DRAWING =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 2" width="4" height="2"><path d="M0 0h4v2"/></svg>'
/**
 * The origin of the pages themselves. A form sent from another one, even just another port, is
 * refused.
 */
const HOST = 'http://localhost'

/** A browser that knows nothing but what it is shown, and keeps its cookies. */
function browser({ core }: TestApp) {
  // Each browser gets an app of its own over the same core, so two of them share only what the
  // core keeps.
  const app = createApp(core)
  const cookies = new Map<string, string>()
  const ask = async (path: string, init?: { method: string; body: string; headers: { origin: string } }) => {
    const cookie = [...cookies].map(([name, value]) => `${name}=${value}`).join('; ')
    const headers = { host: 'localhost', accept: 'text/html', cookie, ...init?.headers }
    // Links in the pages can be whole addresses. Cutting off the host lets a test ask for them as
    // they stand.
    const answer = await app.request(path.replace(HOST, ''), { ...init, headers })
    for (const line of answer.headers.getSetCookie()) {
      // Keeps name and value and drops the attributes: "a=b; Path=/" becomes a with b.
      const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? []
      cookies.set(name, value)
    }
    return { status: answer.status, text: await answer.text(), headers: answer.headers }
  }
  // Sends a form as the site's own page would. Another origin makes it a form of a foreign page.
  const send = (path: string, fields: Record<string, string>, origin = HOST) =>
    ask(path, { method: 'POST', body: new URLSearchParams(fields).toString(), headers: { origin } })
  return { ask, send }
}

/**
 * Does both halves of a sign-in at once: begin gives a code, and approve accepts it for this
 * account.
 */
function signIn({ core: { signIn: session } }: TestApp, subject: string): void {
  session.approve(session.begin().pending?.userCode ?? '', subject)
}

/**
 * Writes the drawing at once, so the project has a render before it is shared.
 */
async function makeProject({ client }: TestApp, name: string): Promise<string> {
  const { id } = await client.createProject(name)
  await client.writeFile(id, 'renders/pcb.svg', DRAWING)
  return id
}

test('the page of a link shows the project as text, and is gone with the link', async ({ app }) => {
  signIn(app, 'acc_mira')
  app.core.signIn.address = HOST
  // The name is markup on purpose: it has to come out escaped.
  const id = await makeProject(app, '<script>alert(1)</script>')
  const share = await app.client.publishProjectShare(id, 'unlisted')
  const link = share.visibility === 'unlisted' ? `/share/${share.shareId}` : ''
  const visitor = browser(app)
  const page = await visitor.ask(link)
  expect(page.text).toContain('&lt;script&gt;alert(1)')
  expect(page.text).not.toContain('<script>alert')
  expect(page.text).toContain(`href="tallvine:/${link}"`)
  app.core.signIn.sharingAddress = () => 'http://127.0.0.1:47820' // for others, but there is no network
  expect((await visitor.ask(link)).text).toContain('works on this computer only. Others need')
  expect(page.headers.get('content-security-policy')).toMatch(/default-src 'none'.*frame-ancestors 'none'/)
  const [picture = ''] = /\/share\/[^"]+\.png/.exec(page.text) ?? []
  expect((await visitor.ask(picture)).headers.get('content-type')).toBe('image/png')

  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Fails once, with a path in its message that mustn't reach the visitor. The console is silenced
  // for this.
  vi.spyOn(app.core.projectShares, 'open').mockRejectedValueOnce(new Error('/home/mira/cloud is full'))
  expect(await visitor.ask(link)).toMatchObject({ status: 500, text: expect.not.stringContaining('mira') })

  await app.client.disableProjectShare(id)
  // The closed page, its picture and an id that was made up give the same status, so it doesn't
  // tell which links once existed.
  for (const path of [link, picture, `/share/${'a'.repeat(32)}`]) expect((await visitor.ask(path)).status).toBe(404)
})

test('only the invited see the page of a project, and only its owner invites', async ({ app }) => {
  signIn(app, 'acc_mira')
  const id = await makeProject(app, 'Lamp')
  const share = await app.client.publishProjectShare(id, 'restricted')
  const projectId = share.visibility === 'restricted' ? share.projectId : ''
  const [mira, jonas] = [browser(app), browser(app)]
  // The page counts as seen if it has its read-only mark.
  const sees = async ({ ask }: typeof mira) => (await ask(`/projects/${projectId}`)).text.includes('Read-only')
  const people = `/projects?share=${projectId}`
  // The application is signed in as the owner, but this browser hasn't been let in yet.
  expect(await sees(mira)).toBe(false)

  const { dashboardUrl = '' } = app.core.signIn.state()
  await mira.ask(dashboardUrl.replace('http://127.0.0.1', ''))
  await jonas.ask(dashboardUrl.replace('http://127.0.0.1', '')) // it was good for one browser
  expect([await sees(mira), await sees(jonas)]).toEqual([true, false])
  expect((await mira.ask('/dashboard')).text).toContain('Lamp')
  expect((await jonas.ask('/dashboard')).text).toContain('signs this browser in')
  // The target holds an encoded line break and then "x: y", which mustn't get into the location
  // header. The plain dashboard comes instead.
  const elsewhere = await mira.ask('/dashboard/used?to=%2Fprojects%2F%0D%0Ax%3A%20y')
  expect(elsewhere.headers.get('location')).toBe('/dashboard')
  expect((await jonas.ask(people)).text).not.toContain('Lamp')

  // Addresses are compared without regard to case, so somebody known under this one isn't added
  // again: the page shows it once.
  await mira.send(`/people/${projectId}`, { do: 'join', name: 'J.', email: 'Jonas@example.com', role: 'viewer' })
  expect((await mira.ask(people)).text.match(/jonas@/gi)).toHaveLength(1)
  const invite = { do: 'invite', subject: 'acc_jonas', role: 'viewer' }
  expect((await mira.send(`/people/${projectId}`, invite, 'http://localhost:3000')).status).toBe(403)
  expect((await mira.send(`/people/${projectId}`, invite)).status).toBe(303)
  const { text } = await mira.send(`/people/${projectId}`, { do: 'link', subject: 'acc_jonas' })
  // The address stands in the page that answers this form, so it is picked out there.
  const [invitation = ''] = /\/invitations\/[\w-]+/.exec(text) ?? []
  expect((await jonas.ask(invitation)).text).toContain('Lamp')
  expect(await sees(jonas)).toBe(false) // until he says so: messengers look at links, too
  // Looking left the link good; this post uses it up. So the next browser gets 404 for the same
  // link.
  await jonas.send(invitation, {})
  expect(await sees(jonas)).toBe(true)
  expect((await browser(app).send(invitation, {})).status).toBe(404)
  // Being invited doesn't let him raise his own role.
  expect((await jonas.send(`/people/${projectId}`, { ...invite, role: 'contributor' })).status).toBe(403)

  // Takes effect in a browser that is already in, without a new sign-in.
  await mira.send(`/people/${projectId}`, { do: 'remove', subject: 'acc_jonas' })
  expect(await sees(jonas)).toBe(false)
  expect((await jonas.send(`/people/${projectId}`, { do: 'close' })).status).toBe(403)
  expect(await sees(mira)).toBe(true)
  await mira.send(`/people/${projectId}`, { do: 'close' }) // also when the project's folder is gone
  expect(await sees(mira)).toBe(false)
  await app.client.publishProjectShare(id, 'restricted')
  // Sharing again is enough: the browser comes in with the cookies it has.
  expect(await sees(mira)).toBe(true)
  await app.client.logout()
  expect(await sees(mira)).toBe(false)
})

test('a device that is shut out loses the pages of the account, too', async ({ app }) => {
  signIn(app, 'acc_mira')
  const { pairingToken } = await app.client.startPairing()
  const { device } = app.core.devices.claim({ pairingToken, label: 'Phone', platform: 'web' })
  // Read at each call, as an address is good for one browser: known has to be another one than the
  // phone used.
  const address = () => new URL(app.core.signIn.state().dashboardUrl ?? '').pathname
  const [phone, later] = [browser(app), browser(app)]
  await phone.ask(address())
  signIn(app, 'acc_jonas') // of the account of before, too
  const known = address()
  const sees = async ({ ask }: typeof phone) => (await ask('/dashboard')).text.includes('Weather station')
  expect(await sees(phone)).toBe(true)
  // Comes after the phone was let in, but before the other browser uses the address it was given.
  // Neither may see the dashboard afterwards.
  await app.client.revokeDevice(device.id)
  await later.ask(known)
  expect([await sees(phone), await sees(later)]).toEqual([false, false])
})

test('stock is shown to the account’s own browser, also at the address for others', async ({ app }) => {
  signIn(app, 'acc_mira')
  app.core.signIn.address = HOST
  await app.client.createInventoryItem({ name: 'Timer', mpn: 'NE555', quantity: 3 })
  const { ask } = browser(app)
  expect((await ask('/dashboard/inventory')).text).not.toContain('Timer')
  const { dashboardUrl = '' } = app.core.signIn.state()
  // What follows the secret in the address, here /inventory, is where the browser is led once it
  // is in. The next request brings the cookie it got on the way.
  const entered = await ask(`${new URL(dashboardUrl).pathname}/inventory`)
  expect((await ask(entered.headers.get('location') ?? '')).text).toContain('3 × Timer')

  app.core.signIn.address = 'http://127.0.0.1:47831'
  const from = (remoteAddress: string, headers = {}) =>
    createApp(app.core).request(
      '/projects?share=lamp',
      { headers: { host: 'localhost', accept: 'text/html', ...headers } },
      { incoming: { socket: { remoteAddress, localAddress: '192.168.1.5' } } },
    )
  const here = await from('192.168.1.5')
  // The browser is led to the address on this computer, and the page it wanted goes along: the
  // value of "to" reads /projects?share=lamp.
  expect(here.headers.get('location')).toBe('http://127.0.0.1:47831/come-in?to=%2Fprojects%3Fshare%3Dlamp')
  expect((await from('192.168.1.6')).status).toBe(403)
  // The address fits, but the header says that the request was passed on for somebody else, so it
  // is refused like one from outside.
  expect((await from('192.168.1.5', { 'x-forwarded-for': '100.64.0.2' })).status).toBe(403)
})

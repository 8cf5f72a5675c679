/*
 * Lets the application send its error reports to a small HTTP service of the test, which collects
 * their bodies in one list. The order counts: two reports from the start show that host and page
 * can both send, then one error checks what is filtered out, and the last is thrown after
 * reporting was switched off.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer, text } from 'node:stream/consumers'
import type { Readable } from 'node:stream'
import { gunzipSync } from 'node:zlib'
import { expect, vi } from 'vitest'
import { test } from './window.ts'

test('errors of host and page are reported without secrets, until the user stops it', async ({ desktop }) => {
  const reports: string[] = []
  const service = createServer((request, response) => {
    void buffer(request).then((body) => {
      reports.push((request.headers['content-encoding'] === 'gzip' ? gunzipSync(body) : body).toString())
      response.end('{}')
    })
  }).listen(0, '127.0.0.1')
  await once(service, 'listening')
  // Listening on port 0 lets the system choose a free one, which is known only once the server
  // listens.
  const { port } = service.address() as AddressInfo
  const host = desktop.start({
    env: { SENTRY_DESKTOP_DSN: `http://${'a'.repeat(32)}@127.0.0.1:${port}/7`, ORVENIX_SENTRY_TEST: '1' },
    stderr: 'pipe',
  })
  const log = text(host.stderr as Readable)
  const page = await desktop.page()
  const reported = (text: string) => vi.waitUntil(() => reports.find((report) => report.includes(text)))
  await reported('orvenix sentry test renderer')
  await reported('orvenix sentry test main')

  const { url, token } = await vi.waitUntil(() =>
    page.evaluate(async () => {
      const info = await window.orvenix?.coreInfo()
      return info?.token ? info : null // it comes with the core service
    }),
  )
  await page.evaluate((secrets) => {
    // Thrown from a timer, the error stays uncaught in the page; thrown directly, it would only
    // reject this evaluate call.
    setTimeout(() => {
      throw new Error(`Lost ${secrets} of /home/anna/lamp/orvenix.json`)
    })
  }, `${url}/projects?token=${token}`)
  const lost = await reported('Lost ')
  expect(lost).toContain('/projects?token=[Filtered] of [project]/orvenix.json')
  expect(lost).toContain('"release":"orvenix@')
  expect(token).toMatch(/^[0-9a-f]{64}$/)
  expect(reports.join()).not.toContain(token)

  await page.evaluate(async () => {
    await window.orvenix?.setErrorReporting(false)
    setTimeout(() => {
      throw new Error('Unheard')
    })
  })
  host.kill()
  // The log ends when the host's error stream closes, so the last look at the reports comes after
  // that.
  expect(await log).toContain('[renderer] [sentry] test event process=renderer')
  expect(reports.join()).not.toContain('Unheard')
  service.close()
})

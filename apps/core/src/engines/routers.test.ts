import { createHash } from 'node:crypto'
import { mkdir } from 'node:fs/promises'
import { createServer, type ServerResponse } from 'node:http'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { expect, vi } from 'vitest'
import type { RouterCatalog } from '@orvenix/model/routers'
import { test } from '../../../../tests/served-routes.ts'

const program = Buffer.from('#!/bin/sh\n')
const sha256 = createHash('sha256').update(program).digest('hex')

test('a router is downloaded from its manifest, checked, broken off and removed', async ({ app, onTestFinished }) => {
  let named = sha256
  let give = (response: ServerResponse): unknown => response.end(program)
  const server = createServer((request, response) => {
    if (request.url === '/program') return give(response)
    const file = { url: `${address}/program`, sha256: named, size: program.length }
    return response.end(JSON.stringify({ version: '2.1', programs: { [`${process.platform}-${process.arch}`]: file } }))
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  onTestFinished(() => void server.close())
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const useManifest = (wirewrightManifestUrl: string) =>
    app.ask('/settings', { method: 'PATCH', json: { wirewrightManifestUrl } })

  const ask = (verb: string, path = '') => app.ask(`/routers/wirewright${path}`, { method: verb })
  const router = async () => {
    const { routers } = (await app.read('/routers')) as RouterCatalog
    return routers.find(({ id }) => id === 'wirewright')
  }
  const becomes = (expected: object) => vi.waitFor(async () => expect(await router()).toMatchObject(expected))

  await useManifest('manifest.json')
  await ask('POST', '/install')
  await becomes({ state: 'failed', error: 'manifest.json isn’t an HTTPS address.' })
  await useManifest(`${address}/program`)
  await ask('POST', '/install')
  await becomes({ state: 'failed', error: `${address}/program isn’t the manifest of a router.` })
  await useManifest(`${address}/manifest.json`)
  named = '0'.repeat(64)
  await ask('POST', '/install')
  await becomes({ state: 'failed', ready: false, error: expect.stringContaining('SHA-256 differs') as string })
  named = sha256.toUpperCase()
  give = (response) => response.write(program.subarray(0, 4)) // and nothing more
  await ask('POST', '/install')
  await becomes({ state: 'installing', progress: { received: 4, total: program.length } })
  await ask('POST', '/cancel')
  await becomes({ state: 'not_installed' })
  give = (response) => response.write(program.subarray(0, 4), () => response.destroy())
  await ask('POST', '/install')
  await becomes({ state: 'failed', error: 'The download was cut off. Try again.' })
  give = (response) => response.end(program)
  await ask('POST', '/install')
  await becomes({ state: 'installed', ready: true, versionInstalled: '2.1', runtime: { ready: false } })
  await ask('DELETE')
  await becomes({ state: 'not_installed' })
  expect((await app.ask('/routers/qel_router/install', { method: 'POST' })).status).toBe(409)
})

test('a build that the user has named is looked at where it lies', async ({ app }) => {
  const krtDir = join(app.core.home, 'tools')
  const named = async () => {
    await app.ask('/settings', { method: 'PATCH', json: { krtDir } })
    return ((await app.read('/routers')) as RouterCatalog).routers.find(({ id }) => id === 'krt')
  }
  expect(await named()).toMatchObject({
    ready: false,
    overriddenBy: 'krtDir',
    installHint: expect.stringContaining('venv'),
  })
  for (const folder of ['src/plugins', 'venv']) await mkdir(join(krtDir, folder), { recursive: true })
  expect(await named()).toMatchObject({ ready: true, path: krtDir, runtime: { ready: false } })
})

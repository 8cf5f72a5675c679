import { expect, test } from 'vitest'
import { LatestRelease, ReleaseNotes, UpdateDownloadState } from './releases.ts'

const asset = {
  filename: 'orvenix.deb',
  platform: 'linux',
  arch: 'x64',
  kind: 'deb',
  url: 'https://site.test/orvenix.deb',
  sha256: '0f'.repeat(32),
  size: 1,
}
const release = {
  schema: 1,
  version: '1.10.0',
  tag: 'v1.10.0',
  channel: 'public',
  commit: 'c',
  publishedAt: '2026-05-04',
  releaseUrl: 'https://site.test/1.10.0',
  assets: [asset],
}

test.each<[string, object, boolean]>([
  ['a release', release, true],
  ['a release without installers', { ...release, assets: [] }, true],
  ['nothing released yet', { schema: 1, version: null }, true],
  ['nothing released, in an empty list', { schema: 1, version: null, assets: [] }, true],
  ['an installer of no release', { schema: 1, version: null, assets: [asset] }, false],
  ['a version of two numbers', { ...release, version: '1.10' }, false],
  ['a version with a prefix', { ...release, version: 'v1.10.0' }, false],
  ['another channel', { ...release, channel: 'internal' }, false],
  ['a relative address', { ...release, releaseUrl: '/1.10.0' }, false],
  ['an installer with another digest', { ...release, assets: [{ ...asset, sha256: '0F'.repeat(32) }] }, false],
  ['an installer of half a byte', { ...release, assets: [{ ...asset, size: 0.5 }] }, false],
])('the update feed with %s', (_case, feed, valid) => expect(LatestRelease.safeParse(feed).success).toBe(valid))

test('a download without a known size has no percentage, and none goes beyond its end', () => {
  const download = {
    state: 'downloading',
    version: '1.0.0',
    filename: 'f',
    received: 1,
    total: 0,
    bytesPerSecond: null,
  }
  expect(UpdateDownloadState.safeParse({ ...download, percent: null }).success).toBe(true)
  expect(UpdateDownloadState.safeParse({ ...download, percent: 1.2 }).success).toBe(false)
})

test('a local build has release notes without a version', () => {
  const notes = { id: '', version: null, date: '2026-05-04', previousTag: null, source: 'commits', sections: [] }
  expect(ReleaseNotes.parse(notes)).toEqual(notes)
})

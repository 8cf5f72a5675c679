/*
 * Checks the wording and the action that updateOffer derives from one fixed check, for each
 * download state and for hosts that can't download. toMatchObject compares text, action and title;
 * tone and progress are left unchecked.
 */
import type { UpdateCheckResult, UpdateDownloadState } from '@orvenix/model/releases'
import { expect, test } from 'vitest'
import { updateOffer } from './update-offer.ts'

const MIB = 1024 * 1024
const asset = { filename: 'tallvine.deb', url: 'https://tallvine.example/deb', size: 15 * MIB }
const CHECK = {
  currentVersion: '1.2.3',
  latest: { version: '1.3.0' },
  updateAvailable: true,
  asset,
  downloadPageUrl: 'https://tallvine.example/download',
} as UpdateCheckResult
/**
 * Its presence is what counts: updateOffer looks whether the method exists and does not call it.
 */
const host = { downloadUpdate: async () => ({ state: 'idle' as const }) }

const of = { version: '1.3.0', filename: 'tallvine.deb' }
/**
 * 5 of 15 MiB would round to 33 percent, whereas 0.336 gives 34. The expected text thus shows that
 * percent is taken as reported, not worked out from the bytes.
 */
const half = { state: 'downloading', ...of, received: 5 * MIB, total: 15 * MIB, percent: 0.336, bytesPerSecond: MIB }
/**
 * Without a percentage the text falls back to the bytes received, and without a speed that part of
 * the title is gone.
 */
const unsized = { ...half, total: 0, percent: null, bytesPerSecond: null }
/**
 * Differs from the 1.3.0 of the check, so it is passed over and the new version is offered as if
 * idle.
 */
const older = { ...half, version: '1.2.9' }

test.each<[string, object, text: string, action: unknown, title: string]>([
  [
    'a new version',
    { state: 'idle' },
    'Update 1.3.0',
    'download',
    'Tallvine 1.3.0 is available (15 MB). You are on 1.2.3. Click to download.',
  ],
  [
    'the download of an older one',
    older,
    'Update 1.3.0',
    'download',
    'Tallvine 1.3.0 is available (15 MB). You are on 1.2.3. Click to download.',
  ],
  [
    'a download',
    half,
    'Downloading 34%',
    'cancel',
    'Downloading tallvine.deb: 5.0 MB of 15 MB · 1.0 MB/s. Click to cancel.',
  ],
  [
    'one of unknown size',
    unsized,
    'Downloading 5.0 MB',
    'cancel',
    'Downloading tallvine.deb: 5.0 MB of 0.0 MB. Click to cancel.',
  ],
  ['a check', { state: 'verifying', ...of }, 'Verifying…', null, 'Verifying tallvine.deb'],
  [
    'an installer',
    { state: 'done', ...of },
    'Install 1.3.0',
    'open',
    'tallvine.deb downloaded and verified. Click to open the installer.',
  ],
  [
    'a failure',
    { state: 'error', message: 'HTTP 500.' },
    'Update failed · retry',
    'download',
    'HTTP 500. Click to retry.',
  ],
])('%s', (_case, download, text, action, title) =>
  expect(updateOffer(CHECK, download as UpdateDownloadState, host)).toMatchObject({ text, action, title }),
)

test('a host that downloads nothing opens the installer’s address, or else the download page', () => {
  // The empty host lacks downloadUpdate, so both checks yield a page: the first the asset's own
  // address, the second, without an asset, downloadPageUrl.
  const pages = [CHECK, { ...CHECK, asset: null }].map((check) => updateOffer(check, { state: 'idle' }, {})?.action)
  expect(pages).toEqual([{ page: asset.url }, { page: CHECK.downloadPageUrl }])
  // updateAvailable decides, even though latest is filled in and the host could download.
  expect(updateOffer({ ...CHECK, updateAvailable: false }, { state: 'idle' }, host)).toBeNull()
})

/*
 * Follows the search for the catalog's picture origin through the environment variables, with
 * unusable values before usable ones.
 */
import { DEFAULT_CATALOG_PUBLIC_ORIGIN, WEBSITE_ORIGIN } from '@orvenix/common/addresses'
import { expect, test, vi } from 'vitest'
import { catalogPublicOrigin } from './catalog.ts'

test('catalog pictures come from the first origin in the environment that is not the website', () => {
  // Trimming and stripping slashes leaves nothing of this, so it counts as unset.
  vi.stubEnv('CATALOG_PUBLIC_ORIGIN', ' // ')
  vi.stubEnv('IMAGES_PUBLIC_BASE', `${WEBSITE_ORIGIN}/`)
  expect(catalogPublicOrigin()).toBe(DEFAULT_CATALOG_PUBLIC_ORIGIN)
  vi.stubEnv('ARTIFACT_PUBLIC_BASE', ' https://images.test// ')
  vi.stubEnv('PUBLIC_ARTIFACT_CDN_URL', 'https://later.test')
  expect(catalogPublicOrigin()).toBe('https://images.test')
})

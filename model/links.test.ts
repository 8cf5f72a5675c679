/*
 * Runs the link readers over spellings that must open something and spellings that must give null.
 * Links to projects are strict: a query, fragment, port or user name refuses them. Links to the
 * catalog are lenient about case, spaces and, in the application's own scheme, extra segments. The
 * last test covers the choice among several arguments.
 */
import { WEB_APP_HOST } from '@orvenix/common/addresses'
import { expect, test } from 'vitest'
import {
  findOpenCatalogArg,
  OpenSharedProjectIntent,
  parseContributionProjectHref,
  parseOpenCatalogHref,
  parseSharedProjectHref,
} from './links.ts'

/**
 * Has 16 characters; the row with slice(1) leaves 15, which is too short.
 */
const share = 'Share_id-0123456'
/**
 * The first "-4" starts the version group, so the row that replaces it asks for a UUID of version
 * 9.
 */
const project = '12345678-ABCD-4234-8234-123456789ABC'
const web = `https://${WEB_APP_HOST}`

test.each<[string, OpenSharedProjectIntent | null]>([
  [`tallvine://share/${share}`, { shareId: share }],
  [`tallvine://share/${share}/`, { shareId: share }],
  [`${web.toUpperCase()}/share/${share}`, { shareId: share }],
  [`tallvine://project/${project}`, { projectId: project }],
  [`${web}/projects/${project}/`, { projectId: project }],
  [`tallvine://share/${share.slice(1)}`, null],
  [`tallvine://share/${share}/more`, null],
  [`tallvine://SHARE/${share}`, null],
  [`tallvine://share/${share}?x=1`, null],
  [`tallvine://share/${share}#x`, null],
  [`tallvine://share:80/${share}`, null],
  [`tallvine://me@share/${share}`, null],
  [`https://elsewhere.test/share/${share}`, null],
  [`${web}/${share}`, null],
  [`http://${WEB_APP_HOST}/share/${share}`, null],
  [`tallvine://project/${project.replace('-4', '-9')}`, null],
  ['--flag', null],
])('%s opens %j', (href, intent) => {
  // The second reader is asked only after the first gives null, so a null row proves that both
  // refuse.
  expect(parseSharedProjectHref(href) ?? parseContributionProjectHref(href)).toEqual(intent)
})

test('an intent names one project and nothing else', () => {
  // Holds because both members of the union are strict; otherwise the extra key would be dropped
  // and the intent accepted.
  expect(OpenSharedProjectIntent.safeParse({ shareId: share, projectId: project }).success).toBe(false)
})

/**
 * The longest owner allowed: one first character and 62 more. One more "a" is refused.
 */
const long = 'a'.repeat(63)
test.each<[string, string | null]>([
  ['tallvine://open/Acme/Board-1', 'acme/board-1'],
  ['tallvine:open/acme/board/extra', 'acme/board'],
  ['tallvine:///open/acme/board', 'acme/board'],
  ['tallvine://acme/board/extra', 'board/extra'],
  ['tallvine:?catalog=%20Acme/board', 'acme/board'],
  ['tallvine://open/acme/board?catalog=other/entry', 'other/entry'],
  ['tallvine://open/acme/board?catalog=not_valid', null],
  ['tallvine://acme/board', null],
  [' open/acme/board ', 'acme/board'],
  ['/open/acme/board/', 'acme/board'],
  ['https://any.test/OPEN/acme/board', 'acme/board'],
  [`/open/${long}/board`, `${long}/board`],
  [`/open/${long}a/board`, null],
  ['/open/acme/board/extra', null],
  ['/usr/bin/app', null],
  ['https://', null],
  ['', null],
])('%j names the catalog entry %s', (href, catalogId) => {
  // A null expectation passes through "&&" unchanged.
  expect(parseOpenCatalogHref(href)).toEqual(catalogId && { catalogId, remix: false })
})

test('the first catalog link of a command line counts, and only remix=1 asks for a copy', () => {
  // The first two arguments resolve as paths of the website, but not below "/open/", so they are
  // passed over.
  const args = ['/usr/bin/app', '--flag', 'tallvine://open/acme/board?remix=1', 'open/other/entry']
  expect(findOpenCatalogArg(args)).toEqual({ catalogId: 'acme/board', remix: true })
  expect(findOpenCatalogArg(['open/acme/board?remix=true'])).toEqual({ catalogId: 'acme/board', remix: false })
})

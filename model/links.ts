import { WEB_APP_HOST, WEBSITE_ORIGIN } from '@orvenix/common/addresses'
import * as z from 'zod'
import { uuid } from './fields.ts'
import { ShareId } from './sharing.ts'

/** The scheme of links that open the application. */
export const TALLVINE_APP_PROTOCOL = 'tallvine'

/** Owner and slug of an entry of the open-hardware catalog. */
export const CATALOG_ID_RE = /^[a-z0-9][a-z0-9-]{0,62}\/[a-z0-9][a-z0-9-]{0,62}$/

const openPublishedProject = z.strictObject({ shareId: ShareId })
const openTeamProject = z.strictObject({ projectId: uuid })

/** Asks to open a published project, or a team project to which the user contributes. */
export const OpenSharedProjectIntent = z.union([openPublishedProject, openTeamProject])
export type OpenSharedProjectIntent = z.infer<typeof OpenSharedProjectIntent>

/** Asks to open a catalog entry, or to copy it into a new project. */
export const OpenCatalogIntent = z.object({ catalogId: z.string().regex(CATALOG_ID_RE), remix: z.boolean() })
export type OpenCatalogIntent = z.infer<typeof OpenCatalogIntent>

/** Reads "tallvine://share/ID" and the same link to the web application, "https://…/share/ID". */
export function parseSharedProjectHref(href: string): z.infer<typeof openPublishedProject> | null {
  return openPublishedProject.safeParse({ shareId: linkedId(href, 'share', '/share') }).data ?? null
}

/** Reads "tallvine://project/UUID" and the same link to the web application, "https://…/projects/UUID". */
export function parseContributionProjectHref(href: string): z.infer<typeof openTeamProject> | null {
  return openTeamProject.safeParse({ projectId: linkedId(href, 'project', '/projects') }).data ?? null
}

/**
 * Reads a link to a catalog entry: "tallvine://open/OWNER/SLUG", "tallvine:?catalog=OWNER/SLUG", or the path
 * "/open/OWNER/SLUG", alone or at any address.
 */
export function parseOpenCatalogHref(href: string): OpenCatalogIntent | null {
  const link = href.trim()
  const ownScheme = link.startsWith(`${TALLVINE_APP_PROTOCOL}:`)
  const url = link ? parseUrl(link, ownScheme ? undefined : WEBSITE_ORIGIN) : null
  if (!url) return null
  const named = ownScheme
    ? url.searchParams.get('catalog')?.trim() || entryOfPath(url.pathname)
    : entryOfPage(url.pathname)
  const intent = { catalogId: named?.toLowerCase(), remix: url.searchParams.get('remix') === '1' }
  return OpenCatalogIntent.safeParse(intent).data ?? null
}

/** The first catalog link of a command line. */
export function findOpenCatalogArg(args: readonly string[]): OpenCatalogIntent | null {
  for (const arg of args) {
    const intent = parseOpenCatalogHref(arg)
    if (intent) return intent
  }
  return null
}

/** The one segment that follows the host in a link of the application, or the folder in one of the web application. */
function linkedId(href: string, host: string, webFolder: string): string | undefined {
  const url = parseUrl(href)
  if (!url || url.username || url.password || url.port || url.search || url.hash) return undefined
  let path = ''
  if (url.protocol === `${TALLVINE_APP_PROTOCOL}:` && url.host === host) path = url.pathname
  if (url.protocol === 'https:' && url.host === WEB_APP_HOST && url.pathname.startsWith(`${webFolder}/`))
    path = url.pathname.slice(webFolder.length)
  return /^\/([^/]+)\/?$/.exec(path)?.[1]
}

/** "open" is the host in "tallvine://open/OWNER/SLUG", and a part of the path in "tallvine:open/OWNER/SLUG". */
function entryOfPath(path: string): string | undefined {
  const pieces = path.split('/').filter((piece) => piece !== '')
  if (pieces[0] === 'open' && pieces.length >= 3) return `${pieces[1]}/${pieces[2]}`
  return pieces.length === 2 ? pieces.join('/') : undefined
}

function entryOfPage(path: string): string | undefined {
  return /^\/open\/([^/]+\/[^/]+)\/?$/i.exec(path)?.[1]
}

function parseUrl(href: string, base?: string): URL | null {
  return URL.canParse(href, base) ? new URL(href, base) : null
}

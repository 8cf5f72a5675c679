import { PCB_PATH } from '@orvenix/model/project-files'
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isPortablePath } from '@orvenix/common/project-paths'
import { OpenCatalogEntry, type OpenSourceRemixResult } from '@orvenix/model/catalog'
import type { Projects } from '../projects/projects.ts'
import { Refusal } from '../base/refusal.ts'

/** Where the catalog lies. */
type Catalog = { samples: string }

/** The catalog's folder holds "<owner>/<slug>/" with "entry.json", a folder "project" and pictures. */
const folderOf = ({ samples }: Catalog, ...path: string[]) => join(samples, 'catalog', ...path)

/** The entries whose name, description or tags hold the words. */
export async function searchCatalog(catalog: Catalog, query: string): Promise<OpenCatalogEntry[]> {
  const words = query.trim().toLowerCase()
  const owners = await readdir(folderOf(catalog)).catch(() => [])
  const slugs = await Promise.all(
    owners.map(async (owner) => (await readdir(folderOf(catalog, owner))).map((slug) => [owner, slug] as const)),
  )
  const entries = await Promise.all(slugs.flat().map(([owner, slug]) => catalogEntry(catalog, owner, slug)))
  return entries.filter(({ name, description, tags = [] }) =>
    [name, description, ...tags].join('\n').toLowerCase().includes(words),
  )
}

export async function catalogEntry(catalog: Catalog, owner: string, slug: string): Promise<OpenCatalogEntry> {
  return OpenCatalogEntry.parse(JSON.parse((await catalogFile(catalog, owner, slug, 'entry.json')).toString()))
}

/** The picture of an entry as SVG, in both sizes the same. Not every entry has one. */
export const catalogPicture = (catalog: Catalog, owner: string, slug: string): Promise<Buffer> =>
  catalogFile(catalog, owner, slug, 'preview.svg')

/** Makes a new project of the entry's files. */
export async function remix(
  core: Catalog & { projects: Projects },
  owner: string,
  slug: string,
): Promise<OpenSourceRemixResult> {
  const { id, name } = await catalogEntry(core, owner, slug)
  const project = await core.projects.create({ name }, folderOf(core, owner, slug, 'project'))
  const detail = await core.projects.detail(project)
  return { project: detail, sourceId: id, pcbPath: detail.files.find(({ path }) => path === PCB_PATH)?.path }
}

async function catalogFile(catalog: Catalog, owner: string, slug: string, name: string): Promise<Buffer> {
  const missing = new Refusal(404, 'catalog_entry_not_found', 'The catalog has no such entry.')
  if (!isPortablePath(`${owner}/${slug}`) || `${owner}${slug}`.includes('/')) throw missing
  return readFile(folderOf(catalog, owner, slug, name)).catch(() => Promise.reject(missing))
}

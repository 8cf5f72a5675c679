import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { RouteRuns } from '../design/route-runs.ts'
import { MANIFEST } from '../projects/project.ts'
import type { Projects } from '../projects/projects.ts'

/** The file with the routing runs of the sample projects. What they have made lies in the projects. */
export const SAMPLE_RUNS = 'route-runs.json'

/** The ids of the sample projects: these are the same on every computer, but not the same projects. */
export async function sampleIds(samples: string): Promise<ReadonlySet<string>> {
  const folder = join(samples, 'projects')
  const names = await readdir(folder).catch(() => [])
  const idOf = async (name: string) =>
    (JSON.parse(await readFile(join(folder, name, MANIFEST), 'utf8')) as { id: string }).id
  // One that is damaged was never installed.
  const ids = await Promise.all(names.map((name) => idOf(name).catch(() => undefined)))
  return new Set(ids.filter((id) => id !== undefined))
}

/** Gives a new installation the sample projects. Folders that are there already stay as they are. */
export async function installSamples({
  samples,
  projects,
  routeRuns,
}: {
  samples: string
  projects: Projects
  routeRuns: RouteRuns
}): Promise<void> {
  const folder = join(samples, 'projects')
  for (const name of await readdir(folder).catch(() => [])) await projects.install(join(folder, name), name)
  routeRuns.install(join(samples, SAMPLE_RUNS))
}

import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { RouteRuns } from '../design/route-runs.ts'
import type { Projects } from '../projects/projects.ts'

/** The file with the routing runs of the sample projects. What they have made lies in the projects. */
export const SAMPLE_RUNS = 'route-runs.json'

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

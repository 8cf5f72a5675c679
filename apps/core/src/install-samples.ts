import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { Core } from './core.ts'

/** Gives a new installation the sample projects. Folders that are there already stay as they are. */
export async function installSamples({ samples, projects }: Pick<Core, 'samples' | 'projects'>): Promise<void> {
  const folder = join(samples, 'projects')
  for (const name of await readdir(folder).catch(() => [])) await projects.install(join(folder, name), name)
}

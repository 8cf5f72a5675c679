import { cp, readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { ProjectManifest } from '@orvenix/model/projects'
import type { Core } from './core.ts'
import { MANIFEST } from './projects/projects.ts'

/** Gives a new installation the sample projects. Folders that are there already stay as they are. */
export async function installSamples({ samples, projects }: Pick<Core, 'samples' | 'projects'>): Promise<void> {
  const folder = join(samples, 'projects')
  for (const name of await readdir(folder).catch(() => [])) {
    const manifest = ProjectManifest.parse(JSON.parse(await readFile(join(folder, name, MANIFEST), 'utf8')))
    const target = projects.place(manifest, name)
    await cp(join(folder, name), target, { recursive: true, force: false })
  }
}

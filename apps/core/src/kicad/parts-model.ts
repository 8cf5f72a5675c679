import { join } from 'node:path'
import { PCB_PATH } from '@orvenix/model/project-files'
import { type KicadFolder, readMade } from './run.ts'

/** KiCad's model of the board and its parts, and what it said meanwhile. With copper and print it is many times larger. */
export async function partsModel(at: KicadFolder): Promise<{ data: Uint8Array; said: string }> {
  const file = join(at.out, 'board.glb')
  // Without a project file beside the board, KiCad doesn't know this folder, in which the project's own models lie.
  const here = ['--define-var', `KIPRJMOD=${at.folder}`]
  const command = ['pcb', 'export', 'glb', '--force', '--subst-models', '--no-dnp', ...here, '-o', file]
  const said = await at.run([...command, join(at.folder, PCB_PATH)], { makes: file })
  return { data: await readMade(file), said }
}

import { openInKicad } from '@orvenix/model/project-files'
import type { ReadableProject } from '../projects/project.ts'

/** What belongs into the answer of whoever has saved these files, in sentences: KiCad may have them open. */
export async function notesBesideKicad(project: ReadableProject, saved: string[]): Promise<string[]> {
  const note = openInKicad(
    saved,
    (await project.files()).map(({ path }) => path),
  )
  return note === undefined ? [] : [note]
}

import { isPortablePath } from '@orvenix/common/project-paths'
import * as z from 'zod'

// Four forms of a path inside a project. Stored files rely on the looser ones: don't merge them.

/** A path inside a project: "/" between segments, none of them empty, "." or "..". It is never normalised. */
export const AssemblyRelativePath = z
  .string()
  .refine((path) => path.length >= 1 && path.length <= 1024 && isPortablePath(path), {
    error: 'Use a portable project-relative path without dot segments',
  })

/** A folder of a project; "." is its root. */
export const Directory = z.union([z.literal('.'), AssemblyRelativePath])

/** A board file of a project, as part links name it. */
export const PcbPath = z
  .string()
  .refine((path) => path.length <= 500 && /\.kicad_pcb$/i.test(path) && !path.includes('\0') && staysInside(path), {
    error: 'Choose a .kicad_pcb file inside this project',
  })

/** A file of a project, as an enclosure design names it. */
export const EnclosurePath = z
  .string()
  .refine((path) => path.length >= 1 && path.length <= 500 && !path.includes('\0') && staysInside(path), {
    error: 'Choose a file inside this project',
  })

/** The model of a mechanical assembly item: a file of the project, or a marker such as "@board-envelope". */
export const MechanicalItemPath = z
  .string()
  .refine((path) => path.length <= 500 && staysInside(path), { error: 'Choose a model file inside this project' })

/** Allows empty and "." segments, unlike a portable path. */
function staysInside(path: string): boolean {
  return !/^\/|[\\:]/.test(path) && !path.split('/').includes('..')
}

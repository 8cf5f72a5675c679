import * as z from 'zod'

const PORTABLE_PATH_MESSAGE = 'Use a portable project-relative path without dot segments'

/** A path inside a project: "/" between segments, none of them empty, "." or "..". It is never normalised. */
export const AssemblyRelativePath = z
  .string()
  .refine((path) => path.length >= 1 && path.length <= 1024 && isPortable(path), { error: PORTABLE_PATH_MESSAGE })

/** A folder of a project; "." is its root. */
export const Directory = z.union([z.literal('.'), AssemblyRelativePath])

function isPortable(path: string): boolean {
  return (
    !/[\\:\0]/.test(path) && path.split('/').every((segment) => segment !== '' && segment !== '.' && segment !== '..')
  )
}

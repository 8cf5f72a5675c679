/*
 * Picks from a project's file list the KiCad files that a board could use, by path alone and
 * without reading them. A path must lie in the board's folder and have the right ending, outside
 * tool folders and the folders of other boards.
 */
import { compareTexts } from '@orvenix/common/collate'
import { directoryPrefix } from '@orvenix/common/project-paths'
import type { ProjectBoardSources } from '@orvenix/model/assembly'

const ENDINGS = { pcb: '.kicad_pcb', schematic: '.kicad_sch' }
/**
 * Compared with every segment of a path, so "a/renders/b.kicad_pcb" is left out as well.
 */
const NOT_SOURCES = new Set(['.git', '.orvenix', 'reports', 'renders', 'exports', 'placement', 'backups'])
const MAX_CANDIDATES = 30

/** The files that could serve as the board's missing KiCad file. */
export function nativeSourceCandidates(
  files: readonly { path: string }[],
  kind: keyof typeof ENDINGS,
  directory = '.',
  boards?: ProjectBoardSources | null,
): string[] {
  // A board in the project root is passed over here: its prefix begins every path, so it would
  // rule out all candidates of a board in a subfolder.
  const otherMembers = (boards?.sources ?? []).flatMap(({ source }) =>
    source.location === 'project' && source.directory !== directory && source.directory !== '.'
      ? directoryPrefix(source.directory)
      : [],
  )
  return files
    .map(({ path }) => path)
    .filter(
      (path) =>
        path.startsWith(directoryPrefix(directory)) &&
        path.toLowerCase().endsWith(ENDINGS[kind]) &&
        !path.split('/').some((segment) => NOT_SOURCES.has(segment)) &&
        !otherMembers.some((prefix) => path.startsWith(prefix)),
    )
    .toSorted(compareTexts)
    .slice(0, MAX_CANDIDATES)
}

/** Whether the folder has sheets in the format before KiCad 6, which nothing here reads. */
export const hasOldSheets = (files: readonly { path: string }[], directory: string): boolean =>
  files.some(({ path }) => path.startsWith(directoryPrefix(directory)) && path.endsWith('.sch'))

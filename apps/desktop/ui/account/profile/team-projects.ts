import type { TeamProjects } from '@orvenix/model/sharing'

type TeamProject = TeamProjects['projects'][number]

/** Those with boards that the account may edit. */
export const editableProjects = (projects: TeamProject[]): TeamProject[] =>
  projects.filter(({ publishedAt, role }) => publishedAt && role !== 'viewer')

/** The project whose boards show: the selected one, or else the first. One that was asked for has no substitute. */
export function chosenProject(
  editable: TeamProject[],
  selectedId: string,
  wantedId: string | undefined,
): TeamProject | undefined {
  const selected = editable.find(({ id }) => id === selectedId)
  return selected ?? (wantedId && selectedId === wantedId ? undefined : editable[0])
}

import { useProject } from '../../../data/accessors/projects.ts'
import { placementBoardFiles } from '../drafts/placement-source.ts'
import type { PlacementController } from '../workspace/controller.ts'

/** The boards of the project that a draft can be opened from: on the canvas only the one that is on show there. */
export function useBoardFiles({ baseline, canvas }: PlacementController): string[] {
  const files = useProject(baseline.projectId).data?.files ?? []
  return canvas ? files.map(({ path }) => path).filter((path) => path === baseline.path) : placementBoardFiles(files)
}

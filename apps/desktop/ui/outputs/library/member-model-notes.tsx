/*
 * Shows the export warnings of a member board's model in two steps: the board sources must first
 * show that the path is that board's own model file, then the model is inspected and its warnings
 * are drawn. Where a step finds nothing fitting, nothing is drawn.
 */
import { directoryPrefix } from '@orvenix/common/project-paths'
import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { BOARD_MODEL_PATH } from '@orvenix/model/project-files'
import { certain } from '../../../data/accessors/certain.ts'
import { useBoardSources } from '../../../data/accessors/projects.ts'
import { useAssemblyBoardModel } from '../../../data/inspections/inspections.ts'
import { ModelExportNotes } from '../../mechanical/embed/model-export-notes.tsx'

interface Props {
  projectId: string
  sourceId: string
  path: string
}

/** What the model of a member board lacks. Other models of the same board have no notes. */
export function MemberModelExportDetails({ projectId, sourceId, path }: Props) {
  const boards = certain(useBoardSources(projectId))
  if (!boards?.manifestSha256 || boards.mode !== 'assembly') return null
  const row = boards.sources.find(({ source }) => source.id === sourceId)
  if (row?.status !== 'available' || row.source.location !== 'project') return null
  if (path !== directoryPrefix(row.source.directory) + BOARD_MODEL_PATH) return null
  // A component of its own because hooks can't be called conditionally: this way the inspection is
  // asked for only after the checks above have passed.
  return <VerifiedMemberNotes projectId={projectId} board={{ sourceId, manifestSha256: boards.manifestSha256 }} />
}

/** Only of a model that is known to be the board's own. */
function VerifiedMemberNotes({ projectId, board }: { projectId: string; board: BoardSourceSelection }) {
  const { data: found, isError } = useAssemblyBoardModel(projectId, board)
  if (!found || isError || found.warnings.length === 0) return null
  // In any other state nothing is drawn, even if there are warnings.
  if (found.state !== 'source-unchanged' && found.state !== 'source-changed') return null
  return <ModelExportNotes projectId={projectId} path={found.path} warnings={found.warnings} {...board} />
}

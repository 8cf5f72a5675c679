import { BOARD_MODEL_REVISION_PATH, BoardModelRevision } from '@orvenix/model/receipts'
import { certain } from '../../../data/accessors/certain.ts'
import { useProjectJson } from '../../../data/accessors/projects.ts'
import { useBoardModelRevision } from '../../../data/inspections/inspections.ts'

/** How the project's board model stands, and its receipt: only while that is known to belong to the saved file. */
export function useTrustedReceipt(projectId: string, { enabled }: { enabled?: boolean } = {}) {
  const revision = useBoardModelRevision(projectId, { enabled })
  const { data: json } = useProjectJson(projectId, BOARD_MODEL_REVISION_PATH)
  const state = certain(revision)
  const isTrusted = state === 'source-unchanged' || state === 'source-changed'
  return { revision, receipt: isTrusted ? BoardModelRevision.safeParse(json).data : undefined }
}

import type { EnclosureDesigner } from '../design/designer.ts'
import { PREVIEW_GONE } from '../design/project-files.ts'

/** Checks the fit once more, of boards and a case that others may have changed. Runs within `designer.run`. */
export async function recheck(designer: EnclosureDesigner): Promise<void> {
  const { design } = designer.view.getState()
  if (!design) return
  const result = await designer.call('check', { design })
  if (designer.signal.aborted) return
  designer.acceptSourceRevision(result)
  const { preview } = designer.view.getState()
  const isCurrent = preview !== null && preview.revision === result.revision
  designer.update({
    focusedIssue: null,
    focusedTarget: null,
    fitBoards: result.boards ?? null,
    fitError: '',
    fitState: 'Fit checked',
    baseReport: (isCurrent ? preview : result).report ?? null,
    ...(preview && !isCurrent && PREVIEW_GONE),
  })
}

import {
  BOARD_MODEL_PATH,
  DRC_REPORT_PATH,
  ENCLOSURE_PATH,
  ERC_REPORT_PATH,
  PCB_SVG_PATH,
} from '@orvenix/model/project-files'
import { PRODUCT_VIDEO_PATHS } from '@orvenix/model/receipts'
import { certain } from '../../../data/accessors/certain.ts'
import { useProjectOrder } from '../../../data/accessors/project-order.ts'
import {
  useBoardModelRevision,
  useEnclosureSourceRevision,
  usePcbCheckRevision,
  usePcbPreviewRevision,
  useVideoInputRevision,
} from '../../../data/inspections/inspections.ts'
import { caseNeedsReview } from '../../../data/inspections/printed-case.ts'
import { videoInputsNeedReview } from '../../../data/inspections/video-check.ts'

const OUTDATED: readonly unknown[] = ['source-changed', 'checked-otherwise', 'artifact-changed', 'missing-source']

/** What was made from sources that have changed since, by name. Only what carries a receipt is looked at. */
export function useOutdatedArtifacts(projectId: string, paths: ReadonlySet<string>, hasPcb: boolean) {
  const has = (path: string) => ({ enabled: paths.has(path) })
  const video = useVideoInputRevision(
    projectId,
    Object.values(PRODUCT_VIDEO_PATHS).find((path) => paths.has(path)),
  )
  const drawing = usePcbPreviewRevision(projectId, has(PCB_SVG_PATH))
  const model = useBoardModelRevision(projectId, has(BOARD_MODEL_PATH))
  const enclosure = useEnclosureSourceRevision(projectId, has(ENCLOSURE_PATH))
  const check = usePcbCheckRevision(projectId, has(DRC_REPORT_PATH))
  const order = useProjectOrder(projectId)
  const isOutdated = (path: string, state: unknown) => paths.has(path) && (!hasPcb || OUTDATED.includes(state))
  const changed = {
    'Product video': videoInputsNeedReview(certain(video)),
    'PCB preview': isOutdated(PCB_SVG_PATH, drawing.data),
    '3D model': isOutdated(BOARD_MODEL_PATH, model.data),
    Enclosure: paths.has(ENCLOSURE_PATH) && caseNeedsReview(enclosure.data),
    'PCB checks': isOutdated(DRC_REPORT_PATH, check.data),
    'Schematic checks': paths.has(ERC_REPORT_PATH) && certain(order)?.checks.erc === 'stale',
  }
  return {
    names: Object.entries(changed).flatMap(([name, needsReview]) => (needsReview ? [name] : [])),
    drawing,
    order,
  }
}

import { PART_LINKS_PATH } from '@orvenix/model/part-links'
import { knownReason } from '../../../data/connection/http-error.ts'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { DamagedFile } from '../pairs/damaged-file.tsx'

interface Props {
  projectId: string
  error: Error | null
  onRetry: () => void
}

const TITLE = 'Could not read part links'
const REPAIR = `Repair ${PART_LINKS_PATH} without losing any connection in it. Tell me what was wrong.`

/** Whether the file of connections is at fault, and not the way to it. */
const isDamaged = (error: Error | null): error is Error => error?.message.includes(PART_LINKS_PATH) === true

/** Why the saved connections can't be shown. */
export const UnreadLinks = ({ projectId, error, onRetry }: Props) =>
  isDamaged(error) ? (
    <DamagedFile
      {...{ projectId, onRetry }}
      path={PART_LINKS_PATH}
      title={TITLE}
      reason={error.message}
      repair={REPAIR}
    />
  ) : (
    <LoadError title={TITLE} reason={knownReason(error)} onRetry={onRetry} />
  )

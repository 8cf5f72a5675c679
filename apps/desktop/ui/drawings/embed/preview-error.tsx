import { messageOf } from '@orvenix/common/message-of'
import { PreviewInTrashError } from '../../../data/connection/preview-cache.ts'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { useUiStore } from '../../state/ui-store.ts'

interface Props {
  error: unknown
  retry: () => void
}

/** The way on after a preview could not be made. What lies in the trash has to be restored first. */
export function PreviewRecovery({ error, retry }: Props) {
  if (!(error instanceof PreviewInTrashError)) {
    return (
      <Button size="sm" onClick={retry}>
        Retry preview
      </Button>
    )
  }
  return (
    <Button size="sm" onClick={() => useUiStore.getState().setBoardTab('renders')}>
      Open outputs
    </Button>
  )
}

/** Stands in the place of the preview. */
export const PreviewError = ({ error, retry }: Props) => (
  <EmptyState icon="warning" title={messageOf(error)} action={<PreviewRecovery error={error} retry={retry} />} />
)

import { Button } from '../../../kit/button.tsx'
import { EmptyState } from '../../../kit/feedback/empty-state.tsx'
import { basename } from '../../../kit/file-kinds.ts'

interface Props {
  message: string
  busy?: boolean
  onRetry: () => void
  /** The bytes, where they are there. */
  url?: string
  path?: string
}

export const PdfUnavailable = ({ message, busy = false, onRetry, url, path = '' }: Props) => (
  <div role="alert" className="h-full w-full">
    <EmptyState
      icon="warning"
      title="PDF preview unavailable"
      action={
        <div className="zq-actions pt-2">
          <Button size="sm" disabled={busy} onClick={onRetry}>
            Retry preview
          </Button>
          {url && (
            <a href={url} download={basename(path)} className="text-accent underline">
              Download PDF
            </a>
          )}
        </div>
      }
    >
      <p>{message}</p>
      <p>The saved file is unchanged. You can download it and open it in another PDF reader.</p>
    </EmptyState>
  </div>
)

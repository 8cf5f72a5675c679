import { PreviewInTrashError } from '../../../data/connection/preview-cache.ts'
import { Button } from '../../kit/button.tsx'
import { PreviewRecovery } from '../embed/preview-error.tsx'

// What the strips above both kinds of drawing have in common.

export const StripButton = (props: { label: string; disabled?: boolean; onClick: () => void }) => (
  <Button variant="ghost" size="sm" disabled={props.disabled} onClick={props.onClick}>
    {props.label}
  </Button>
)

/** The way on after the drawing could not be made anew. */
export const StripRecovery = ({ error, disabled, retry }: { error: unknown; disabled: boolean; retry: () => void }) =>
  error instanceof PreviewInTrashError ? (
    <PreviewRecovery error={error} retry={retry} />
  ) : (
    <StripButton label="Retry preview" disabled={disabled} onClick={retry} />
  )

export const PreviewFailure = ({ error }: { error: Error | null }) =>
  error && (
    <p role="alert" className="text-sm text-danger">
      {error.message}
    </p>
  )

import { Button } from '../../kit/button.tsx'

// What the strips above both kinds of drawing have in common.

export const StripButton = (props: { label: string; disabled?: boolean; onClick: () => void }) => (
  <Button variant="ghost" size="sm" disabled={props.disabled} onClick={props.onClick}>
    {props.label}
  </Button>
)

export const PreviewFailure = ({ error }: { error: string | null }) =>
  error && (
    <p role="alert" className="text-sm text-danger">
      {error}
    </p>
  )

import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'

interface Props {
  disabled?: boolean
  /** What it will do, or why it is off. */
  hint: string
  onClick: () => void
}

/** Leads from an item of a finding to its place on the board. */
export const ShowOnPcb = ({ disabled, hint, onClick }: Props) => (
  <Tooltip text={hint}>
    <Button
      size="sm"
      disabled={disabled}
      onClick={(event) => {
        event.stopPropagation()
        onClick()
      }}
    >
      <Icon name="pin" width={16} height={16} aria-hidden />
      Show on PCB
    </Button>
  </Tooltip>
)

/*
 * Draws one of two buttons in the same place: stop while `showStop` is set, otherwise send, whose
 * wording and icon follow `isRunning`. It holds no state, so the parent decides which button
 * stands here and whether it can be pressed. Both carry the same test id, so a test has to tell
 * them apart by their label.
 */
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'

interface Props {
  /** How key hints name the modifier of commands. */
  mod: string
  isRunning: boolean
  sending: boolean
  stopping: boolean
  /** Whether it stops the agent instead of sending. */
  showStop: boolean
  /**
   * This alone disables the send button: `sending` merely changes its label and marks it busy.
   */
  canSend: boolean
  onSend: () => void
  onStop: () => void
}

/** The composer's main action: send, queue or stop, whichever is meant now. */
export function SendButton({ mod, isRunning, sending, stopping, showStop, canSend, onSend, onStop }: Props) {
  if (showStop) {
    return (
      <Tooltip text="Stop current run. Queued messages stay scheduled.">
        <Button
          variant="primary"
          className="zq-send"
          data-testid="send-message"
          aria-label="Stop current run; queued messages stay scheduled"
          aria-busy={stopping}
          disabled={stopping}
          onClick={onStop}
        >
          <Icon name="stop" width={14} height={14} aria-hidden />
        </Button>
      </Tooltip>
    )
  }
  // With `mod` as "Ctrl", a running agent gives the hint "Queue message (Enter). Stop current run
  // with Ctrl + .". The click calls `onSend` in either case.
  const [label, title] = isRunning
    ? ['Queue message', `Queue message (Enter). Stop current run with ${mod} + .`]
    : ['Send message', 'Send message (Enter)']
  return (
    <Tooltip text={title}>
      <Button
        variant="primary"
        className="zq-send"
        data-testid="send-message"
        aria-label={sending ? 'Sending message' : label}
        aria-busy={sending}
        disabled={!canSend}
        onClick={onSend}
      >
        <Icon name={isRunning ? 'queue' : 'arrowUp'} aria-hidden />
      </Button>
    </Tooltip>
  )
}

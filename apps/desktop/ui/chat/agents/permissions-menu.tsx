/*
 * Shows the approval mode of one chat as a button and lets the user change it in a menu anchored
 * to that button. The mode comes from the thread record, the doctor query tells whether the agent
 * supports approval pauses, and the settings decide whether an extra hint appears. A click on an
 * option goes through `choose`, which saves a changed mode and closes the menu once the save has
 * succeeded. Local state holds just the open flag and the last error, so the mode on show follows
 * the thread prop and not the click.
 */
import type { RuntimeMode } from '@orvenix/model/agents'
import type { ThreadRecord } from '@orvenix/model/threads'
import { messageOf } from '@orvenix/common/message-of'
import { useRef, useState } from 'react'
import { useDoctor, useSettings } from '../../../data/accessors/service.ts'
import { useSetRuntimeMode } from '../../../data/accessors/threads.ts'
import { AnchoredMenu } from '../../kit/popups/anchored-menu.tsx'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Icon, type IconName } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'

interface Option {
  mode: RuntimeMode
  icon: IconName
  className: string
  label: string
  description: string
}

/**
 * The menu lists these in this order. The button finds its icon and label here by mode and asserts
 * a match, so every runtime mode needs an entry.
 */
const OPTIONS: readonly Option[] = [
  {
    mode: 'supervised',
    icon: 'shield',
    className: 'text-success',
    label: 'Ask for approval',
    description: 'Pause supported writes for your approval.',
  },
  {
    mode: 'full',
    icon: 'warning',
    className: 'text-warning',
    label: 'Run without approval',
    description: 'Let the agent run without approval pauses.',
  },
]

/** Agents may be told in their settings to ask for nothing at all. */
const STILL_ASKS = 'Still asks before the first command of a chat, and for anything outside the project’s folder.'

/** Whether the chat's agent asks before it changes something. Mount it anew for another chat. */
export function PermissionsMenu({ thread }: { thread: ThreadRecord }) {
  const { data: doctor, isPending: isChecking, isError: hasFailed, refetch } = useDoctor()
  const { data: settings } = useSettings()
  const { mutateAsync: save, isPending: isSaving } = useSetRuntimeMode()
  const [isOpen, setOpen] = useState(false)
  const [error, setError] = useState('')
  const anchorRef = useRef<HTMLButtonElement>(null)

  // A thread without a stored mode counts as `full`, so its button reads "Run without approval".
  const mode = thread.runtimeMode ?? 'full'
  const current = OPTIONS.find((option) => option.mode === mode)!
  // Comparing with `true` makes this false while the doctor's data is missing and when the agent
  // isn't in it, so `supervised` stays closed until support is confirmed.
  const canAsk = doctor?.agents.find(({ id }) => id === thread.agentId)?.supportsSupervised === true
  // Under `bypass` the agent doesn't ask even for the cases in STILL_ASKS, so that hint is left
  // out.
  const asksNothing = settings?.agents[thread.agentId]?.permissionMode === 'bypass'
  const isAvailable = (option: Option) => !isSaving && (option.mode === 'full' || canAsk)

  function toggle() {
    // Opening the menu again is the retry after a failed check, as the hint under the option tells
    // the user. Closing it doesn't fetch.
    if (!isOpen && hasFailed) void refetch()
    setOpen(!isOpen)
  }

  async function choose(option: Option) {
    // The buttons carry `aria-disabled`, not `disabled`, so they can still be focused and clicked;
    // this check is what stops an unavailable choice.
    if (!isAvailable(option)) return
    // Choosing the mode that already applies just closes the menu, with no request.
    if (option.mode === mode) return setOpen(false)
    setError('')
    try {
      await save({ threadId: thread.id, runtimeMode: option.mode })
      setOpen(false)
    } catch (failure) {
      // The menu stays open after a failure, so the message can be read and the choice repeated.
      setError(messageOf(failure) || 'Could not update permissions. Try again.')
    }
  }

  function description(option: Option): string {
    // The order matters: "not available" comes last, so it is reached only when the check is
    // neither pending nor failed.
    if (option.mode === 'full' || canAsk) return option.description
    if (isChecking) return 'Checking whether this agent supports approval pauses…'
    if (hasFailed) return 'Could not check approval support. Close and reopen this menu to retry.'
    return 'Approval pauses are not available for this agent yet. Your selected agent and model will stay unchanged.'
  }

  return (
    <>
      <Tooltip text={`Permissions: ${current.label}`}>
        <Button
          ref={anchorRef}
          size="sm"
          variant="ghost"
          className="px-2 text-muted"
          data-testid="permissions"
          aria-label={`Permissions: ${current.label}`}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          onClick={toggle}
        >
          <Icon name={current.icon} width={16} height={16} className={current.className} aria-hidden />
          <span className="zq-composer-label">{current.label}</span>
          <Icon name="chevronDown" width={14} height={14} className="zq-composer-label" aria-hidden />
        </Button>
      </Tooltip>
      {isOpen && (
        <AnchoredMenu
          anchorRef={anchorRef}
          label="Chat permissions"
          busy={isSaving}
          className="w-[360px]"
          align="start"
          reserve={14}
          maxHeight={360}
          onClose={() => setOpen(false)}
        >
          <p className="px-2.5 pt-1.5 font-semibold">How should actions be approved?</p>
          <p className="zq-menu-caption">Changes apply to the next run.</p>
          {OPTIONS.map((option) => (
            <button
              key={option.mode}
              type="button"
              role="menuitemradio"
              className="zq-menu-item items-start aria-disabled:opacity-50"
              aria-checked={option.mode === mode}
              aria-disabled={!isAvailable(option)}
              onClick={() => void choose(option)}
            >
              <Icon name={option.icon} className={cn('mt-0.5', option.className)} aria-hidden />
              <span className="flex-1">
                {option.label}
                <span className="zq-hint block font-normal">{description(option)}</span>
                {option.mode === 'full' && !asksNothing && (
                  <span className="zq-hint block font-normal">{STILL_ASKS}</span>
                )}
              </span>
              {option.mode === mode && <Icon name="check" width={16} height={16} className="flex-none" aria-hidden />}
            </button>
          ))}
          {isSaving && (
            <p role="status" className="zq-menu-caption">
              Saving permissions…
            </p>
          )}
          {error && (
            <p role="alert" className="flex items-start gap-2 px-2.5 py-1.5 text-sm text-danger">
              <Icon name="warning" width={16} height={16} className="flex-none" aria-hidden />
              {error}
            </p>
          )}
        </AnchoredMenu>
      )}
    </>
  )
}

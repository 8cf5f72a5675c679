/*
 * Shows a failure as a notice with a title, buttons that lead on and folded details. `errorHelp`
 * turns the error into a title, a message, a severity and perhaps a suggested action, and
 * `errorPayload` yields the raw text and the reason; a title, description or tone from the caller
 * takes precedence. The agent comes from a prop or else from a context, the way back to the prompt
 * only from a context. A suggested action is looked up in a table and changes the UI store.
 */
import { createContext, useContext } from 'react'
import type { AgentId } from '@orvenix/model/agents'
import { errorHelp, type ErrorHelpResult, errorPayload } from '../../data/connection/error-help.ts'
import { CoreHttpError } from '../../data/connection/http-error.ts'
import { SCREENS, type Screens } from '../state/screens.ts'
import { type UiState, useUiStore } from '../state/ui-store.ts'
import { Button, IconButton } from '../kit/button.tsx'
import { DisclosureSummary } from '../kit/disclosure-summary.tsx'
import { Icon } from '../kit/icon.tsx'

/** The agent whose run the surrounding view shows. */
export const ErrorAgentContext = createContext<AgentId | null>(null)

/** Puts the user's last prompt back into the message field. */
export const ErrorRetryContext = createContext<(() => void) | null>(null)

interface Props {
  /**
   * Whatever was thrown; a plain string or `undefined` is explained too.
   */
  error: unknown
  /** The agent whose run failed. */
  agentId?: AgentId | null
  /** Replaces the explanation's title, and what it would offer to do. */
  title?: string
  /** Replaces the explanation's message. */
  description?: string
  /** Further technical text for the details. */
  diagnostics?: string
  /**
   * Without it the severity of the explanation decides. It also sets the role: `status` for a
   * warning, `alert` for an error.
   */
  tone?: 'warning' | 'error'
  /**
   * This button and the two below appear only when their handlers are given.
   */
  onRetry?: (() => void) | undefined
  onRestart?: (() => void) | undefined
  onDismiss?: (() => void) | undefined
}

/**
 * Derived from the result type, so an action added there doesn't compile until `ACTIONS` has a row
 * for it.
 */
type SuggestedAction = NonNullable<ErrorHelpResult['action']>

/**
 * `on` names the screen that must be registered for the button to appear. `models` and `agents`
 * open the same picker and differ only in their label.
 */
const ACTIONS: Record<SuggestedAction, { label: string; on: keyof Screens; open: (ui: UiState) => void }> = {
  projects: { label: 'Choose project', on: 'projectPicker', open: (ui) => ui.setProjectPickerOpen(true) },
  models: { label: 'Choose model', on: 'conversation', open: (ui) => ui.setAgentPickerOpen(true) },
  agents: { label: 'Switch agent', on: 'conversation', open: (ui) => ui.setAgentPickerOpen(true) },
  auth: { label: 'Account settings', on: 'profile', open: (ui) => ui.setSettingsOpen(true, 'auth') },
  kicad: { label: 'KiCad settings', on: 'settings', open: (ui) => ui.setSettingsOpen(true, 'kicad') },
}

/** Longer ones wait in the details. */
const LONGEST_REASON = 120

/** Explains a failure where it happened, and leads on from it. */
export function ErrorNotice({ error, title, description, diagnostics, tone, ...props }: Props) {
  const ambientAgent = useContext(ErrorAgentContext)
  const reviewPrompt = useContext(ErrorRetryContext)
  // With `??` an `agentId` of `null` falls back to the surrounding agent as well, not only a
  // missing one.
  const help = errorHelp(error, { agentId: props.agentId ?? ambientAgent })
  // Any given title, even an empty one, drops the suggested action, and with it the buttons for
  // the prompt and the agent settings.
  const action = title === undefined ? help.action : undefined
  const isWarning = (tone ?? help.severity) === 'warning'
  const message = description ?? help.message
  const { raw, message: reason } = errorPayload(error)
  // The reason stands beside the title only if it is short and the explanation opens with it. "The
  // disk is full" has 16 characters, well within the 120, and is shown there.
  const saysReason =
    title === undefined && reason.length <= LONGEST_REASON && reason !== '' && help.message.startsWith(reason)
  // Raw text that the message already contains isn't repeated. Next to a caller's description it
  // is shown regardless, because the explanation's own message is then replaced.
  const showsRaw = raw !== '' && (description !== undefined || !message.includes(raw))
  return (
    <div className="zq-error-notice" role={isWarning ? 'status' : 'alert'} data-tone={isWarning ? 'warning' : 'error'}>
      <Icon name="warning" width={17} height={17} aria-hidden />
      <b>
        {title ?? help.title}
        {saysReason && <span className="font-normal text-muted"> · {reason}</span>}
      </b>
      {props.onRetry && <Action label="Retry" onClick={props.onRetry} />}
      {props.onRestart && <Action label="Restart core" onClick={props.onRestart} />}
      {action && SCREENS[ACTIONS[action].on] && (
        <Action label={ACTIONS[action].label} onClick={() => ACTIONS[action].open(useUiStore.getState())} />
      )}
      {reviewPrompt && (action === 'agents' || action === 'models') && (
        <Action label="Review prompt" onClick={reviewPrompt} />
      )}
      <details>
        <DisclosureSummary icon="info" label="Details" variant="compact" />
        <div className="flex flex-col items-start gap-2 py-2 text-sm select-text">
          <p>{message}</p>
          {help.command && (
            <p>
              Sign in with <code>{help.command}</code> in your terminal.
            </p>
          )}
          {action === 'agents' && SCREENS.settings && (
            <Action label="Agent settings" onClick={() => useUiStore.getState().setSettingsOpen(true, 'agents')} />
          )}
          {diagnostics && <TechnicalText text={diagnostics} />}
          {showsRaw && (
            <TechnicalText text={error instanceof CoreHttpError ? `HTTP ${error.status} ${error.path}\n${raw}` : raw} />
          )}
        </div>
      </details>
      {props.onDismiss && (
        <IconButton title="Dismiss error notice" size="sm" onClick={props.onDismiss}>
          <Icon name="close" width={15} height={15} />
        </IconButton>
      )}
    </div>
  )
}

/**
 * Calls the handler without the click event, so one with optional parameters can't mistake the
 * event for an argument.
 */
const Action = ({ label, onClick }: { label: string; onClick: () => void }) => (
  <Button size="sm" onClick={() => onClick()}>
    {label}
  </Button>
)

/**
 * Long output scrolls within its own box and may break anywhere, so an endless line doesn't widen
 * the notice.
 */
const TechnicalText = ({ text }: { text: string }) => (
  <pre className="max-h-48 w-full overflow-auto rounded-md bg-code p-2 wrap-anywhere whitespace-pre-wrap">{text}</pre>
)

/*
 * Draws the dictation controls: a status line that follows the phase of the voice state, and a
 * microphone button that works by holding or by clicking. Neither keeps state of its own; they
 * render from their props and report what the user does through callbacks. The caller has to pass
 * the changed state back in before anything looks different. While recording, the line shows the
 * draft text beside a small level meter.
 */
import type { PushToTalkMode } from '@orvenix/model/settings'
import type { KeyboardEvent, PointerEvent } from 'react'
import { Button, IconButton } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Icon } from '../../kit/icon.tsx'
import { formatVoiceShortcut, parseVoiceShortcut } from './voice-shortcut.ts'
import { voiceDraft, type VoiceState } from './voice-state.ts'

interface VoiceBarProps {
  /**
   * Phase, error and level are read from here, and so is the draft while recording.
   */
  state: VoiceState
  /** As the settings hold it. */
  shortcut: string
  platform: string
  onCancel: () => void
  /**
   * Offered only when the transcription failed; other errors lead just to the settings.
   */
  onRetry: () => void
  onOpenSettings: () => void
}

/** How dictation goes, in one line above the message. */
export function VoiceBar({ state, shortcut, platform, onCancel, onRetry, onOpenSettings }: VoiceBarProps) {
  const { phase, error, errorKind, level } = state
  // An idle bar is shown only for an error, so the idle branch below can count on having one.
  // After sending or cancelling the bar is gone even if an error is set.
  if (phase === 'sent' || phase === 'cancelled' || (phase === 'idle' && !error)) return null
  return (
    <div
      role="status"
      data-testid="voice-bar"
      className={cn(
        'flex min-h-9 items-center gap-2 px-3 pt-2 text-sm @max-sm:gap-1.5 @max-sm:px-2.5',
        error ? 'text-warning' : 'text-muted',
      )}
    >
      {phase === 'recording' && (
        <>
          <span className="zq-dot animate-pulse" data-tone="danger" />
          <LevelMeter level={level} />
          <span className="min-w-0 flex-1 truncate text-fg">{voiceDraft(state).trim() || 'Listening…'}</span>
          <span className="flex-none">Esc cancels · {formatVoiceShortcut(parseVoiceShortcut(shortcut), platform)}</span>
        </>
      )}
      {phase === 'transcribing' && (
        <>
          <span className="zq-dot animate-pulse" data-tone="accent" />
          <span className="flex-1 text-fg">Transcribing…</span>
        </>
      )}
      {(phase === 'recording' || phase === 'transcribing') && (
        <Button size="sm" variant="ghost" className="-me-1.5 h-7 px-2" onClick={onCancel}>
          Cancel
        </Button>
      )}
      {phase === 'editing' && (
        <>
          <Icon name="mic" width={14} height={14} aria-hidden />
          Edit the transcript, then send.
        </>
      )}
      {phase === 'idle' && (
        <>
          <span className="flex-1">{error}</span>
          {errorKind === 'transcribe_failed' && (
            <Button size="sm" className="h-7 px-2" onClick={onRetry}>
              Try again
            </Button>
          )}
          <Button size="sm" className="-me-1.5 h-7 px-2" onClick={onOpenSettings}>
            Voice settings
          </Button>
        </>
      )}
    </div>
  )
}

/**
 * Pixels. The heights also serve as React keys, so they have to differ from each other.
 */
const BAR_HEIGHTS = [6, 8, 10, 12, 14, 16]

export function LevelMeter({ level }: { level: number }) {
  // With six bars, a level of 0.5 lights 3, and 0.05 gives 0.3, which rounds to none. Above 1 all
  // are lit.
  const lit = Math.round(level * BAR_HEIGHTS.length)
  return (
    <span aria-hidden className="flex flex-none items-end gap-px">
      {BAR_HEIGHTS.map((height, index) => (
        <span key={height} className={cn('w-[3px]', index < lit ? 'bg-accent' : 'bg-border')} style={{ height }} />
      ))}
    </span>
  )
}

/** The keys that press a button. */
const isPressKey = ({ key }: KeyboardEvent) => key === ' ' || key === 'Enter'

interface MicButtonProps {
  /**
   * Shown as the pressed state and in the danger colours; it doesn't affect which handlers are
   * attached.
   */
  active: boolean
  disabled: boolean
  title: string
  /**
   * 'toggle' works by clicks, and any other value means holding.
   */
  mode: PushToTalkMode
  onHoldStart: () => void
  onHoldEnd: () => void
  onToggle: () => void
}

/** Speaks while it is held, or from one click to the next. */
export function MicButton({ active, disabled, title, mode, onHoldStart, onHoldEnd, onToggle }: MicButtonProps) {
  // Just one set is attached. When holding there is no click handler, so the click that follows a
  // release doesn't toggle as well.
  const handlers =
    mode === 'toggle'
      ? { onClick: onToggle }
      : {
          onPointerDown: (event: PointerEvent<HTMLButtonElement>) => {
            // 0 is the main mouse button, and also a touch or pen contact. Others don't start a
            // take.
            if (event.button !== 0) return
            // Keeps the browser from sending the matching mouse events after the pointer event.
            event.preventDefault()
            event.currentTarget.setPointerCapture(event.pointerId) // the release counts wherever the pointer is by then
            onHoldStart()
          },
          onPointerUp: onHoldEnd,
          onPointerCancel: onHoldEnd,
          onKeyDown: (event: KeyboardEvent) => {
            // A key that is held down keeps sending `keydown`; without the check on `repeat` each
            // one would start another hold.
            if (isPressKey(event) && !event.repeat) onHoldStart()
          },
          onKeyUp: (event: KeyboardEvent) => {
            // The same keys end the hold, so letting go of another key, such as Shift, leaves it
            // running.
            if (isPressKey(event)) onHoldEnd()
          },
        }
  return (
    <IconButton
      {...handlers}
      title={title}
      aria-pressed={active}
      disabled={disabled}
      className={cn('size-8', active ? 'bg-danger/15 text-danger' : 'text-muted')}
    >
      <Icon name="mic" width={16} height={16} aria-hidden />
    </IconButton>
  )
}

/*
 * Shows one state in words, with a glyph or spinner before them and optional buttons after. A
 * state listed in FACES brings its own icon and tone; 'checking' gets the spinner and 'changed'
 * has neither. The words' element stays the same from one state to the next, so a result that
 * replaces 'checking' is announced politely although the checking itself was silent.
 */
import type { ReactNode } from 'react'
import { Button } from '../button.tsx'
import { cn } from '../cn.ts'
import { Icon, type IconName } from '../icon.tsx'
import { Spinner } from '../marks.tsx'

/**
 * The literal keys become part of the state prop's type, so an entry added here is accepted as a
 * state at once.
 */
const FACES = {
  saved: { icon: 'check', tone: 'success' },
  missing: { icon: 'info', tone: undefined },
  unsaved: { icon: 'compose', tone: undefined },
  outdated: { icon: 'warning', tone: 'warning' },
  failed: { icon: 'warning', tone: 'danger' },
} as const satisfies Record<string, { icon: IconName; tone: string | undefined }>

interface Props {
  /** "changed" tells what was just done. */
  state: keyof typeof FACES | 'checking' | 'changed'
  /** The words. */
  children: ReactNode
  /** The way on. */
  action?: { label: string; onClick: () => void; disabled?: boolean } | undefined
  onUndo?: (() => void) | undefined
  className?: string
}

/** How things stand on a screen: saved, unsaved, out of date. It has one place there, beside the actions. */
export function Status({ state, children, action, onUndo, className }: Props) {
  // Ruling out the two states without a face also narrows the type enough to index FACES.
  const face = state === 'checking' || state === 'changed' ? undefined : FACES[state]
  return (
    <span className={cn('zq-status', className)} data-tone={face?.tone}>
      {face && <Icon name={face.icon} width={14} height={14} aria-hidden />}
      {state === 'checking' && <Spinner aria-hidden />}
      <span role="status" aria-live={state === 'checking' ? 'off' : 'polite'}>
        {children}
      </span>
      {action && (
        <Button variant="ghost" size="sm" disabled={action.disabled} onClick={action.onClick}>
          {action.label}
        </Button>
      )}
      {onUndo && (
        <Button variant="ghost" size="sm" onClick={onUndo}>
          <Icon name="undo" width={14} height={14} aria-hidden />
          Undo
        </Button>
      )}
    </span>
  )
}

/*
 * Draws the floating panel where the user picks a router and starts a routing run. What it shows
 * of routers, board and run comes through the routing prop, and choices go back through that
 * object's methods. The panel focuses the router field when it appears. The close button, Escape
 * and the start button share one closing function, which tells the parent and then returns focus
 * to the opener.
 */
import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'
import { Button, IconButton } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Field, Select } from '../../kit/fields/field.tsx'
import { modalDialogs } from '../../kit/focus/focus.ts'
import { Icon } from '../../kit/icon.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { FailureNotice } from './failure-notice.tsx'
import type { Routing } from './routing.ts'
import { boardNote, routerNote } from './setup-notes.ts'

interface Props {
  routing: Routing
  /** What has opened it, and gets the focus back. */
  openerRef: RefObject<HTMLElement | null>
  /**
   * Only handed on to the failure notice, which appears when a saved run has a failure.
   */
  onOpenPcb: () => void
  onClose: () => void
}

/** What a run needs to know before it begins. */
export function SetupPanel({ routing, openerRef, onOpenPcb, onClose }: Props) {
  const { sourceName, options, router, routers, run, failure, isBusy, canStart } = routing
  const routerField = useRef<HTMLSelectElement>(null)
  // The empty dependency list makes this happen on mount only, so later renders don't pull focus
  // back to the field.
  useEffect(() => routerField.current?.focus(), [])
  const close = () => {
    onClose()
    openerRef.current?.focus()
  }
  // An effect event sees the newest props, so the listener below can be registered once and still
  // call the current close.
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    // A press that another handler has already claimed, or one made while a modal dialog is open,
    // is left alone. Otherwise a single Escape could close two layers.
    if (event.key !== 'Escape' || event.defaultPrevented || modalDialogs().length > 0) return
    event.preventDefault()
    close()
  })
  // Listening on the window lets Escape work wherever the focus is. Adding and removing need the
  // same function object, hence the local constant.
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event)
    addEventListener('keydown', listener)
    return () => removeEventListener('keydown', listener)
  }, [])

  // Null means nothing stands against the router, and its own hint shows instead. When the
  // availability query has failed, neither shows, because the alert below the field explains it.
  const note = routerNote(routing)
  return (
    <section
      aria-label="Routing setup"
      data-testid="routing-setup"
      className="zq-float zq-panel absolute top-1 right-(--zq-canvas-gutter) z-1 max-h-[calc(100%-8px)]"
    >
      <header className="zq-head">
        <div className="min-w-0 flex-1">
          <h2>Routing</h2>
          <p className="zq-hint truncate">{sourceName ?? 'Saved PCB'} · Board-level routing</p>
        </div>
        <IconButton title="Close setup" size="sm" onClick={close}>
          <Icon name="close" width={16} height={16} />
        </IconButton>
      </header>
      <div className="zq-body flex flex-col gap-3 pt-2">
        <Field label="Router" hint={routers.isError ? undefined : (note ?? router?.hint)}>
          <Select
            ref={routerField}
            value={router?.id}
            disabled={isBusy}
            onChange={(event) => routing.chooseRouter(event.currentTarget.value)}
          >
            {options.map(({ id, label, disabled, hint, note: reason }) => (
              <option key={id} value={id} disabled={disabled} title={hint}>
                {disabled ? `${label} (${reason ?? 'not installed'})` : label}
              </option>
            ))}
          </Select>
        </Field>
        {routers.isError && (
          <p role="alert" className="text-sm">
            Router availability could not be checked.{' '}
            <Button size="sm" onClick={() => void routers.refetch()}>
              Retry
            </Button>
          </p>
        )}
        <details>
          <DisclosureSummary icon="settings" label="Router options" variant="compact" />
          <Button size="sm" onClick={() => useUiStore.getState().setSettingsOpen(true, 'router')}>
            Manage routers
          </Button>
        </details>
        {run && (
          <section className="border-t border-line pt-3">
            <h3 className="mb-1">Saved run</h3>
            {failure === null ? (
              <p className="text-sm text-muted">
                Recorded {run.status || 'run'} · inspect playback before starting another run.
              </p>
            ) : (
              <FailureNotice routing={routing} onOpenPcb={onOpenPcb} />
            )}
          </section>
        )}
      </div>
      <footer>
        <p role="status" className="zq-hint mb-2">
          {boardNote(routing)}
        </p>
        <Button
          variant="primary"
          className="w-full"
          disabled={!canStart}
          data-testid="routing-start"
          onClick={() => {
            // The promise is not awaited: the panel closes at once, without waiting for the start
            // to succeed or fail.
            void routing.startRouting()
            close() // the film needs the room
          }}
        >
          {isBusy ? 'Routing…' : 'Start routing'}
        </Button>
      </footer>
    </section>
  )
}

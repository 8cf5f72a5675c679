/*
 * Draws one row for each pin of the source part, with a button that makes the pin active and a
 * select that names its partner on the target part. The table holds no choice itself: pin map and
 * active pin come in as props, and changes leave through onPin and onActivePin. In a long table
 * only the active row gets the full list of target pins, so touching or focusing a select makes
 * its row active first. Arrow keys move between the pin buttons, and other keys go to the roving
 * focus handler.
 */
import type { BoardPart } from '@orvenix/model/board-workspace'
import { netName } from '@orvenix/model/net-names'
import { type PartPin, partPins, type PinKind, type PinMap, type PinMapCheck } from '@orvenix/model/pin-map'
import { type KeyboardEvent, useMemo, useRef } from 'react'
import { cn } from '../../kit/cn.ts'
import { Select } from '../../kit/fields/field.tsx'
import { useRovingFocus } from '../../kit/focus/roving-focus.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'

interface Props {
  source: BoardPart
  target: BoardPart
  /**
   * Leads from a source pin to a target pin. A missing entry and an empty one both read as not
   * connected.
   */
  pinMap: PinMap
  check: PinMapCheck
  /** The pin that waits for its partner. */
  activePin: string | null
  busy: boolean
  onActivePin: (pin: string | null) => void
  /** An empty target takes the pin's partner away. */
  onPin: (pin: string, target: string) => void
}

/** Beyond it a choice lists its pins only in the row in use: all choices of all rows would be hundreds of thousands. */
const MOST_OPTIONS = 4000

/**
 * Any other key yields undefined, which onKeyDown takes as "not mine".
 */
const STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 }

/** Where each pin of a part goes. */
export function PinTable({ source, target, pinMap, check, activePin, busy, onActivePin, onPin }: Props) {
  const boxRef = useRef<HTMLDivElement>(null)
  const onToolKeyDown = useRovingFocus(boxRef)
  const pins = useMemo(() => partPins(source), [source])
  const targets = useMemo(() => partPins(target), [target])
  // Keyed by `a`, so the rows of the check must have the source part's pin there, whichever end of
  // the saved link the source is.
  const kinds = new Map(check.rows.map(({ a, kind }) => [a, kind]))
  // Two parts of 60 pins make 3600 options and stay short; two of 64 make 4096 and count as long.
  const isLong = pins.length * targets.length > MOST_OPTIONS

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const step = STEPS[event.key]
    // Only buttons are collected. A key pressed in a select therefore has index -1 and is passed
    // on, which leaves the select its own arrow keys.
    const buttons = [...event.currentTarget.querySelectorAll('button')]
    const index = buttons.findIndex((button) => button === event.target)
    if (!step || index < 0) return onToolKeyDown(event)
    event.preventDefault()
    // Above the first and below the last button there is no element, so the focus stays where it
    // is.
    buttons[index + step]?.focus()
  }
  return (
    <div
      ref={boxRef}
      role="group"
      aria-label={`Pins from ${source.ref} to ${target.ref}`}
      className="-mx-1 mt-1 flex flex-col gap-0.5"
      onKeyDown={onKeyDown}
    >
      {pins.map((pin) => {
        const isActive = pin.pin === activePin
        // The empty string is the value of "Not connected", and it also keeps a row without a
        // partner from getting a kind.
        const to = pinMap[pin.pin] ?? ''
        return (
          <PinRow
            key={pin.pin}
            {...{ pin, to, isActive, busy, onActivePin, onPin }}
            targetRef={target.ref}
            targets={isLong && !isActive ? targets.filter((entry) => entry.pin === to) : targets}
            isStop={!isLong || isActive}
            kind={to ? kinds.get(pin.pin) : undefined}
          />
        )
      })}
    </div>
  )
}

interface RowProps extends Pick<Props, 'busy' | 'onActivePin' | 'onPin'> {
  pin: PartPin
  /**
   * The partner's pin, or an empty string. A pin that the target doesn't list gets an extra option
   * marked as missing, so that the select can still show it.
   */
  to: string
  kind: PinKind | undefined
  targetRef: string
  /**
   * In a long table an inactive row gets only its present partner here, or nothing.
   */
  targets: readonly PartPin[]
  isActive: boolean
  /** Whether Tab stops at the choice. */
  isStop: boolean
}

/**
 * An unnamed pair stays uncoloured, just like a pin without a partner, since neither says anything
 * about the nets.
 */
const COLOURS: Record<PinKind, string | undefined> = {
  match: 'text-success',
  differs: 'text-warning',
  conflict: 'text-danger',
  unnamed: undefined,
}

const WARNINGS: Partial<Record<PinKind, string>> = {
  conflict: 'Different power or ground nets',
  differs: 'Net names differ',
}

/**
 * `on` gathers the two callbacks that are left over, onActivePin and onPin.
 */
function PinRow({ pin: { pin, net }, to, kind, targetRef, targets, isActive, isStop, busy, ...on }: RowProps) {
  const colour = kind && COLOURS[kind]
  const warning = kind && WARNINGS[kind]
  // Runs on pointer down and on focus, which may both come from one click; the test keeps an
  // active row from reporting itself again. In a long table this is what brings in the full list
  // of options.
  const activate = () => {
    if (!isActive) on.onActivePin(pin)
  }
  return (
    <div
      role="group"
      aria-label={`Pin ${pin}`}
      aria-current={isActive || undefined}
      data-kind={kind}
      className="zq-pin-row [contain-intrinsic-size:auto_38px] [content-visibility:auto]"
    >
      <Tooltip text={net} className="min-w-0">
        <button
          type="button"
          className={cn('zq-row zq-ref min-h-8 bg-transparent px-1.5', colour)}
          aria-pressed={isActive}
          disabled={busy}
          onClick={() => on.onActivePin(isActive ? null : pin)}
        >
          <b className="min-w-5 flex-none font-semibold">{pin}</b>
          <span className={cn('truncate', !net && 'text-muted')}>{net ? netName(net) : 'No net'}</span>
        </button>
      </Tooltip>
      <span className="text-muted" aria-hidden>
        →
      </span>
      <Select
        size="sm"
        className="zq-ref w-full"
        aria-label={`Pin on ${targetRef} for pin ${pin}`}
        tabIndex={isStop ? undefined : -1}
        disabled={busy}
        value={to}
        onPointerDown={activate}
        onFocus={activate}
        onChange={({ target }) => on.onPin(pin, target.value)}
      >
        <option value="">Not connected</option>
        {to && !targets.some((entry) => entry.pin === to) && <option value={to}>{`${to} · missing`}</option>}
        {targets.map((entry) => (
          <option key={entry.pin} value={entry.pin}>
            {entry.net ? `${entry.pin} · ${netName(entry.net)}` : entry.pin}
          </option>
        ))}
      </Select>
      {warning && <p className={cn('col-span-3 pt-0.5 pb-1 pl-8.5 text-xs', colour)}>{warning}</p>}
    </div>
  )
}

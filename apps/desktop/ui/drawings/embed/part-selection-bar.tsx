import { type ReactNode, use, useMemo, useRef } from 'react'
import { createPortal } from 'react-dom'
import { BRIEF, useSettledValue } from '../../../data/accessors/settled-value.ts'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Select } from '../../kit/fields/field.tsx'
import { useRovingFocus } from '../../kit/focus/roving-focus.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { ComparisonControls } from '../selection/comparison-controls.ts'

interface Props {
  /** The selected part. */
  reference: string | null
  /** The parts to choose from. */
  references: readonly string[]
  onSelect: (reference: string) => void
  onClear: () => void
  /** Without it the selected part isn't in this view. */
  onFocus?: (() => void) | undefined
  onActions?: (() => void) | undefined
  /** What stands in the way of selecting. */
  notice?: string | undefined
  /** What is being done with a part, in place of all that could be done. */
  status?: ReactNode
  onRetry?: (() => void) | undefined
  retrying?: boolean
  /** Where to stand instead of in its own place; null while that isn't there yet. */
  target?: HTMLElement | null | undefined
}

/** Which part is selected, in all views of the board, and what one can do with it here. */
export function PartSelectionBar(now: Props) {
  const pane = use(ComparisonControls)
  const notice = useSettledValue(now.notice, BRIEF)
  const props = { ...now, notice, onRetry: notice === now.notice ? now.onRetry : undefined }
  if (pane) return pane.target && createPortal(<PaneBar {...props} label={pane.label} />, pane.target)
  if (props.target === undefined) return <SelectionBar {...props} />
  return props.target && createPortal(<SelectionBar {...props} />, props.target)
}

function SelectionBar({ reference, references, onSelect, onClear, notice, status, target, ...actions }: Props) {
  const boxRef = useRef<HTMLDivElement>(null)
  const onKeyDown = useRovingFocus(boxRef)
  // Hundreds of them, and the bar is drawn anew with each step of a part that is dragged.
  const options = useMemo(() => references.map((name) => <option key={name}>{name}</option>), [references])
  const invitation = target === undefined ? 'Click a part to highlight it across views' : ''
  const hasActions = reference !== null || actions.onRetry
  return (
    <div
      ref={boxRef}
      role="toolbar"
      aria-label="Selected part"
      className="zq-float zq-toolbar min-w-0"
      onKeyDown={onKeyDown}
    >
      <Select
        aria-label="Selected component across views"
        className="flex-none"
        disabled={references.length === 0}
        value={reference !== null && references.includes(reference) ? reference : ''}
        onChange={({ target: { value } }) => (value ? onSelect(value) : onClear())}
      >
        <option value="">Select a part…</option>
        {options}
      </Select>
      {status || (
        <>
          <Status
            notice={notice}
            text={notice ?? (reference === null ? invitation : `${reference} selected across views`)}
            isPassing={references.length === 0 && !actions.onRetry}
          />
          {hasActions && <hr />}
          <Retry {...actions} name="Retry component inspection" />
          {reference !== null && (
            <>
              {actions.onActions && <Action onClick={actions.onActions}>Actions</Action>}
              <Action onClick={actions.onFocus}>Focus selected</Action>
              <Action
                onClick={() => {
                  onClear()
                  boxRef.current?.querySelector('select')?.focus() // the button goes, and the focus with it
                }}
              >
                Clear
              </Action>
            </>
          )}
        </>
      )}
    </div>
  )
}

/** In the head of a comparison's pane: the list and "Clear" stand above all panes. */
function PaneBar({ reference, notice, status, label, onActions, onFocus, ...retry }: Props & { label: string }) {
  if (status) return status
  return (
    <>
      <Status notice={notice} text={notice ?? ''} />
      <Retry {...retry} name={`Retry component inspection in ${label}`} />
      {reference !== null && (
        <>
          {onActions && (
            <Action aria-label={`Actions for selected part in ${label}`} onClick={onActions}>
              Actions
            </Action>
          )}
          <Action aria-label={`Focus selected in ${label}`} onClick={onFocus}>
            Focus
          </Action>
        </>
      )}
    </>
  )
}

/** Its place stays when there is nothing to say, so that screen readers hear what comes next. */
const Status = ({
  notice,
  text,
  isPassing = false,
}: {
  notice: string | undefined
  text: string
  /** It shows at each change of the view until the parts are known: too often to be read aloud. */
  isPassing?: boolean
}) => (
  <Tooltip cut text={notice} className="min-w-0">
    {/* In a narrow window a long notice would push what follows the bar into another line, and the board with it. */}
    <span
      role="status"
      aria-live={isPassing ? 'off' : 'polite'}
      className={cn(
        'block truncate px-2 text-sm text-muted empty:hidden max-lg:max-w-60',
        notice === undefined && 'max-[480.01px]:sr-only', // the list says it already
      )}
    >
      {text}
    </span>
  </Tooltip>
)

const Retry = ({ name, onRetry, retrying = false }: Pick<Props, 'onRetry' | 'retrying'> & { name: string }) =>
  onRetry && (
    <Action aria-label={name} disabled={retrying} onClick={onRetry}>
      {retrying ? 'Retrying…' : 'Retry'}
    </Action>
  )

const Action = ({
  onClick,
  disabled = !onClick,
  ...rest
}: {
  onClick: (() => void) | undefined
  disabled?: boolean
  'aria-label'?: string
  children: ReactNode
}) => <Button {...rest} variant="ghost" size="sm" className="flex-none" disabled={disabled} onClick={onClick} />

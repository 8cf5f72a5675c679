/*
 * Building blocks for settings pages: rows that join a label and a hint to controls, and a list of
 * network addresses. Both kinds of row derive the ids of label and hint from one generated id and
 * share the markup for the texts. They differ in where the references go: through a context to a
 * single control, or onto the group itself. The address list is independent of the rows and keeps
 * its own state for what is unfolded.
 */
import type { CoreEndpoint } from '@orvenix/model/devices'
import type { EndpointKind } from '@orvenix/model/endpoints'
import { type ReactNode, useId, useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { FieldContext } from '../../kit/fields/field.tsx'
import { Badge } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { canBecomeDefault, endpointLabel, KIND_LABEL } from '../remote/endpoint-labels.ts'

interface RowProps {
  label: string
  hint?: ReactNode
  /** One control. */
  children: ReactNode
}

/** One setting: what it is called, what it does, and its control. Only what it is called is its name. */
export function Row({ label, hint, children }: RowProps) {
  const id = useId()
  const [labelId, hintId] = [`${id}label`, `${id}hint`]
  // Because the label element wraps everything, the hint would become part of the control's name.
  // The explicit `aria-labelledby` takes precedence and limits the name to the label's text.
  return (
    <label className="zq-settings-row">
      <RowLabel {...{ id: labelId, hintId, label, hint }} />
      <span className="flex min-w-0">
        <FieldContext value={{ 'aria-labelledby': labelId, 'aria-describedby': hint ? hintId : undefined }}>
          {children}
        </FieldContext>
      </span>
    </label>
  )
}

/** The same for several controls. Each has a name of its own. */
export function RowGroup({ label, hint, children, ...rest }: RowProps & { 'data-relay-state'?: string }) {
  const id = useId()
  const [labelId, hintId] = [`${id}label`, `${id}hint`]
  // RowLabel draws no hint element when there is no hint, so the reference is left out rather than
  // pointing at nothing.
  const texts = { 'aria-labelledby': labelId, 'aria-describedby': hint ? hintId : undefined }
  // A label element can name just one control, hence a div with a role. `rest` comes first, so the
  // names, role and class set here win over it.
  return (
    <div {...rest} {...texts} role="group" className="zq-settings-row">
      <RowLabel {...{ id: labelId, hintId, label, hint }} />
      <div className="flex min-w-0 flex-wrap items-center gap-2">{children}</div>
    </div>
  )
}

/**
 * Puts the ids on the elements that the rows refer to. It is built from inline elements, since Row
 * places it inside a label, where block elements are not valid.
 */
const RowLabel = ({ id, hintId, label, hint }: Pick<RowProps, 'label' | 'hint'> & { id: string; hintId: string }) => (
  <span>
    <b id={id} className="block font-medium">
      {label}
    </b>
    {hint && (
      <span id={hintId} className="zq-hint block">
        {hint}
      </span>
    )}
  </span>
)

interface EndpointListProps {
  endpoints: CoreEndpoint[]
  /** The kind that the user has put first. */
  current?: EndpointKind | null | undefined
  /** Without it there is nothing to choose. */
  onMakeDefault?: (kind: EndpointKind) => void
}

/** Where devices reach this computer: the default address, and the others on demand. */
export function EndpointList({ endpoints, current, onMakeDefault }: EndpointListProps) {
  const [showsAll, setShowsAll] = useState(false)
  // Without a marked default the first entry stands in front, so `first` is missing only for an
  // empty list.
  const first = endpoints.find((endpoint) => endpoint.default) ?? endpoints[0]
  if (!first) return <p className="text-muted">No network address found.</p>
  // Compared by identity: a second entry that is also marked as default still lands among the
  // others.
  const others = endpoints.filter((endpoint) => endpoint !== first)
  // With three endpoints this shows one row and `+2 more`. Unfolding keeps the first on top
  // wherever it stood in the input. Host and port together form the key, so that pair has to be
  // unique in the list.
  return (
    <>
      <ul>
        {[first, ...(showsAll ? others : [])].map((endpoint) => (
          <li key={`${endpoint.host} ${endpoint.port}`} className="flex min-h-8 flex-wrap items-center gap-2">
            <Tooltip
              text={endpoint.hostname && endpoint.hostname !== endpoint.host ? endpoint.host : undefined}
              className="min-w-0"
            >
              <span className="zq-ref break-all select-text">{endpointLabel(endpoint)}</span>
            </Tooltip>
            <Tooltip text={endpoint.iface || undefined}>
              <Badge tone={endpoint.kind === 'loopback' ? 'warning' : endpoint.default ? 'accent' : 'neutral'}>
                {KIND_LABEL[endpoint.kind]}
              </Badge>
            </Tooltip>
            {endpoint.default && <small className="text-muted">default</small>}
            {onMakeDefault && canBecomeDefault(endpoint, current) && (
              <Button variant="ghost" size="sm" className="ms-auto" onClick={() => onMakeDefault(endpoint.kind)}>
                Make default
              </Button>
            )}
          </li>
        ))}
      </ul>
      {others.length > 0 && (
        <Button variant="ghost" size="sm" className="-ms-2" onClick={() => setShowsAll(!showsAll)}>
          {showsAll ? 'Show fewer' : `+${others.length} more`}
        </Button>
      )}
    </>
  )
}

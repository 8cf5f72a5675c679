/*
 * Shows whether the saved files of a project allow an order, above the buttons that lead to the
 * checks and the order review. The outer component turns the query into plain props, and the view
 * works from those alone. The answer informs but does not lock anything: the buttons follow
 * `disabled`, and retrying also waits for a running check.
 */
import type { OrderReadiness } from '@orvenix/model/orders'
import { useProjectOrder } from '../../../data/accessors/project-order.ts'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'

interface Ways {
  disabled: boolean
  onChecks: () => void
  onOrder: () => void
}

/** Says before an order whether the saved files allow one. */
export function ManufacturingHandoff({ projectId, ...ways }: Ways & { projectId: string }) {
  const order = useProjectOrder(projectId)
  return (
    <ManufacturingHandoffView
      {...ways}
      readiness={order.data}
      // What is known stays while it is checked again: or else each saved file would move the buttons below, and be read aloud.
      checking={order.isPending || (order.isFetching && order.isError)}
      failed={order.isError}
      onRetry={() => void order.refetch()}
    />
  )
}

interface ViewProps extends Ways {
  /**
   * Undefined until a first answer has come.
   */
  readiness: Pick<OrderReadiness, 'ready' | 'reasons'> | undefined
  checking: boolean
  failed: boolean
  onRetry: () => void
}

export function ManufacturingHandoffView(props: ViewProps) {
  const { readiness, checking, failed, disabled, onChecks, onOrder, onRetry } = props
  // After a failed check the query can still hold an earlier answer. It is dropped here, so that
  // an old verdict does not stand beside the failure.
  const known = !checking && !failed ? readiness : undefined
  // Compared with `false` on purpose: an unknown readiness is undefined and must keep the neutral
  // tone, not the warning.
  const isBlocked = known?.ready === false
  // Checking comes first, so a retry after a failure changes the heading at once although `failed`
  // is still true.
  const heading = checking
    ? 'Checking saved design readiness…'
    : !known
      ? 'Order readiness unavailable'
      : isBlocked
        ? 'Not ready to order'
        : 'Review before ordering'
  return (
    <section
      aria-label="Before ordering"
      className="zq-feedback"
      data-tone={isBlocked ? 'warning' : 'info'}
      data-blocked={isBlocked || undefined}
    >
      <div role="status">
        <Icon name={isBlocked ? 'warning' : 'checklist'} width={20} height={20} aria-hidden />
        <div className="min-w-0 flex-1">
          <b>{heading}</b>
          {isBlocked && (
            <ul className="list-disc ps-5">
              {known.reasons.map((reason) => (
                <li key={reason}>{reason}</li>
              ))}
            </ul>
          )}
          {known?.ready && (
            <p>
              The saved-file order gate allows review. Confirm component stock, assembly mapping and the manufacturer’s
              preview separately.
            </p>
          )}
          <p className="zq-hint mt-1">
            You can export draft files now. Creating an export does not approve the design for manufacture.
          </p>
        </div>
      </div>
      <div className="zq-actions">
        <Button disabled={disabled} onClick={onChecks}>
          Review design checks
        </Button>
        <Button variant="ghost" disabled={disabled} onClick={onOrder}>
          Order review
        </Button>
        {failed && (
          <Button variant="ghost" disabled={disabled || checking} onClick={onRetry}>
            Retry readiness check
          </Button>
        )}
      </div>
    </section>
  )
}

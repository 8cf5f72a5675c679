/*
 * Checks whether a project can be ordered, names what is missing and gets instructions for a
 * chosen manufacturer. Readiness comes from a query by project, the plan from a mutation that a
 * click on a manufacturer starts. Readiness governs the plan: when it is lost the plan is
 * withdrawn, and a new click is needed afterwards. The same description of the screen is
 * registered for the assistant and sent along with the question from the ask button.
 */
import { messageOf } from '@orvenix/common/message-of'
import type { OrderVendorId } from '@orvenix/model/orders'
import { useEffect, useState } from 'react'
import { useProjectOrder, useStartOrder } from '../../../data/accessors/project-order.ts'
import { Button } from '../../kit/button.tsx'
import { AskButton } from '../../kit/bars/ask-button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Icon } from '../../kit/icon.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { PageHead } from '../../kit/page-head.tsx'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { type AssistantSurface, useUiStore } from '../../state/ui-store.ts'
import { Manufacturers } from './manufacturers.tsx'
import { Findings, Preparation } from './preparation.tsx'

/** Leads from a finished design to the manufacturer's website. Nothing is uploaded, ordered or paid here. */
export function OrderFlow() {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  // Keyed by project, so the chosen manufacturer and its plan end with the project they were made
  // for.
  if (projectId) return <OrderReview key={projectId} projectId={projectId} />
  return (
    <EmptyState
      title="Choose a project before ordering"
      action={<Button onClick={() => useUiStore.getState().setProjectPickerOpen(true)}>Choose project</Button>}
    />
  )
}

function OrderReview({ projectId }: { projectId: string }) {
  const order = useProjectOrder(projectId)
  const start = useStartOrder()
  const [vendor, setVendor] = useState<OrderVendorId | null>(null)
  const { data: readiness, isPending, isError } = order
  // Undefined while the check is loading or has failed, which counts as not ready.
  const isReady = readiness?.ready === true
  // Taken out so that the effect depends on this function and not on the whole of start.
  const { reset: withdrawPlan } = start
  // Another board has other measures and another package, also once it can be ordered in its turn.
  useEffect(() => {
    // Passing no plan while the order isn't ready would merely hide it: without the reset the old
    // one would be back as soon as isReady turns true again.
    if (!isReady) withdrawPlan()
  }, [isReady, withdrawPlan])

  // Kept in a variable because it is used twice, for the registration and for the ask button.
  // Until readiness has been read, ready, blockers and warnings are undefined and JSON.stringify
  // leaves them out, while a vendor not yet chosen is told as null.
  const surface: AssistantSurface = {
    projectId,
    scope: 'order',
    label: 'Manufacturing / Order review',
    priority: 10,
    details: JSON.stringify({
      loading: isPending,
      readinessCheckFailed: isError,
      ready: readiness?.ready,
      blockers: readiness?.reasons,
      warnings: readiness?.warnings,
      selectedVendor: vendor,
      preparingVendorInstructions: start.isPending,
      vendorInstructionsAvailable: start.data !== undefined,
      instruction:
        'This screen prepares vendor instructions. It does not confirm an order, quote, upload or payment. Review the saved manufacturing outputs and readiness before ordering.',
    }),
  }
  useAssistantSurface(surface)

  const choose = (id: OrderVendorId) => {
    setVendor(id)
    // The same condition that turns the buttons off, held here as well so that no second request
    // starts beside a running one. A failure isn't thrown here but arrives as start.error and is
    // shown among the manufacturers.
    if (isReady && !start.isPending) start.mutate({ projectId, vendor: id })
  }

  // Pending and failed are dealt with first, so readiness is there in the last branch. The plan is
  // also held back by isReady, because the effect above runs after the render: the first render
  // that isn't ready would still show the old instructions.
  return (
    <div data-testid="order-flow" className="zq-page h-full">
      <div className="zq-float zq-toolbar mt-0.5 w-fit">
        <Button variant="ghost" size="sm" onClick={() => useUiStore.getState().setOrderFlowOpen(false)}>
          <Icon name="chevronLeft" width={16} height={16} aria-hidden />
          Back to project
        </Button>
        {readiness && !isError && <span className="px-2 text-sm text-muted">Manufacturing</span>}
      </div>
      {isPending ? (
        <p role="status" className="zq-late mt-16 flex items-center justify-center gap-2 text-muted">
          <Spinner aria-hidden />
          Checking ordering requirements…
        </p>
      ) : isError ? (
        <LoadError title="Could not check ordering requirements" onRetry={() => void order.refetch()} />
      ) : (
        <div className="mt-4.5 flex flex-col gap-5">
          <PageHead
            title="Order review"
            text="Prepare your files, review the design, then continue with a manufacturer."
          >
            <AskButton about="Ask about preparing this order" onClick={() => askAboutSurface(surface, QUESTION)} />
          </PageHead>
          <Preparation />
          <Findings readiness={readiness} />
          <Manufacturers
            vendors={readiness.vendors ?? []}
            isReady={isReady}
            chosen={vendor}
            onChoose={choose}
            isPreparing={start.isPending}
            plan={isReady ? start.data : undefined}
            failure={start.error && messageOf(start.error)}
          />
        </div>
      )}
    </div>
  )
}

/**
 * Declared below its use, which works because it is read on a click, long after the module has
 * been evaluated.
 */
const QUESTION =
  'Help me understand what remains before I order this board. Review the saved check blockers, and explain the manufacturing and assembly files, quantities and sourcing approvals that are needed. Do not upload files, place an order or make a payment.'

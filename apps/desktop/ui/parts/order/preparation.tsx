/*
 * Two separate panels for the time before an order: a fixed checklist with buttons that lead to
 * the export files and the parts list, and a list of what blocks the order or should be known
 * about it. Neither keeps state of its own. The checklist takes no props, while the findings come
 * wholly from the `readiness` passed in. The buttons only set areas and tabs in the shared UI
 * store.
 */
import type { ProjectOrder } from '@orvenix/model/orders'
import { Button } from '../../kit/button.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { Icon } from '../../kit/icon.tsx'
import { useUiStore } from '../../state/ui-store.ts'

/**
 * Constant text that isn't measured against the project, so a step doesn't vanish once it is done.
 * The titles serve as React keys and must differ from each other.
 */
const PREPARATION = [
  {
    title: 'Review the design',
    text: 'Resolve check failures and review warnings after the final PCB and schematic changes.',
  },
  {
    title: 'Prepare manufacturing files',
    text: 'Gerbers and drills describe the bare PCB. Assembly also needs a BOM and placement list in your manufacturer’s format.',
  },
  {
    title: 'Confirm assembly parts',
    text: 'Check supplier IDs, immediate assembly stock for your board quantity, polarity and rotations. Review any required sourcing exceptions.',
  },
]

/** What is to be done before an order, and where. */
export function Preparation() {
  // Read with `getState()` instead of the hook: the component needs the actions alone, and so
  // doesn't subscribe to the store or render again when it changes.
  const { setBoardTab, setWorkspaceArea, setWorkspaceTab } = useUiStore.getState()
  const openExports = () => {
    setWorkspaceArea('outputs')
    setWorkspaceTab('files')
  }
  return (
    <section aria-label="Manufacturing preparation" className="flex flex-col gap-3">
      <ul className="grid gap-4 @min-[700px]:grid-cols-3">
        {PREPARATION.map(({ title, text }) => (
          <li key={title}>
            <b className="font-medium">{title}</b>
            <p className="text-muted">{text}</p>
          </li>
        ))}
      </ul>
      <div className="flex flex-wrap gap-2">
        <Button onClick={openExports}>Open export files</Button>
        <Button onClick={() => setBoardTab('bom')}>Review Parts & BOM</Button>
      </div>
    </section>
  )
}

/** What stands in the way of the order, and what doesn't but should be known. */
export function Findings({ readiness: { ready, reasons, warnings } }: { readiness: ProjectOrder }) {
  // The blockers hang on `ready`, not on how many `reasons` there are. Warnings are independent of
  // both: a ready order with two warnings shows just those two lines, and one without warnings
  // renders nothing.
  return (
    <>
      {!ready && (
        <div data-testid="order-blockers">
          <FeedbackNotice
            tone="error"
            title="Resolve these requirements before continuing"
            actions={<Button onClick={() => useUiStore.getState().setBoardTab('drc')}>Review board checks</Button>}
          >
            <ul className="list-disc ps-5">
              {reasons.map((reason) => (
                <li key={reason}>{reason}</li>
              ))}
            </ul>
          </FeedbackNotice>
        </div>
      )}
      {warnings.length > 0 && (
        <ul data-testid="order-warnings" aria-label="Warnings" className="flex flex-col gap-1">
          {warnings.map((warning) => (
            <li key={warning} className="flex items-start gap-2 text-warning">
              <Icon name="warning" width={16} height={16} className="mt-0.5 flex-none" aria-hidden />
              {warning}
            </li>
          ))}
        </ul>
      )}
    </>
  )
}

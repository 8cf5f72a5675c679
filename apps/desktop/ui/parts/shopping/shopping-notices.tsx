/*
 * Turns the state of a shopping list's requests into notices. Problems and removed drafts stack in
 * an area that scrolls and is hidden when empty; a success is a separate notice, shown only while
 * there is no failure. Both read the same `Shopping` object.
 */
import type { CartItem } from '@orvenix/model/core-answers'
import { Button } from '../../kit/button.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { cloudErrorMessage } from './cloud-failure.ts'
import { CloudProblem } from './cloud-problem.tsx'
import { RemovedDrafts } from './removed-drafts.tsx'
import type { Shopping } from './use-shopping.ts'

interface Props {
  items: readonly CartItem[]
  shopping: Shopping
  editsKey: string
}

/** What went wrong, and what somebody else has taken away. */
export const ShoppingNotices = ({ items, shopping, editsKey }: Props) => {
  // `failure` can come from reading, starting or syncing the list, but "Try again" only reads the
  // list again. The button is therefore tied to `list.error` and is missing for the other two.
  const { list, suppliers, options, failure, addItem } = shopping
  return (
    <div className="mt-3 grid max-h-[40%] flex-none gap-2 overflow-auto empty:hidden">
      <CloudProblem />
      {failure && (
        <FeedbackNotice
          tone="error"
          title="Shopping list needs attention"
          actions={list.error && <Retry query={list} />}
        >
          {cloudErrorMessage(failure)}
        </FeedbackNotice>
      )}
      {suppliers.isError && (
        <FeedbackNotice tone="warning" title="Couldn’t refresh suppliers" actions={<Retry query={suppliers} />}>
          Your current supplier and standard suppliers remain available.
        </FeedbackNotice>
      )}
      <RemovedDrafts items={items} options={options} editsKey={editsKey} onAdd={addItem} />
    </div>
  )
}

/** In one line, so that it fits beside the filters: the list would jump under whoever goes on to its next item. */
export const SuccessNotice = ({ shopping: { failure, success, setSuccess } }: Pick<Props, 'shopping'>) =>
  !failure &&
  success && (
    <FeedbackNotice
      tone="success"
      title="Shopping list updated"
      className="ms-auto py-1 text-sm [&>.zq-tip]:top-0.5 [&>[role]>div]:flex [&>[role]>div]:gap-2 [&>[role]]:items-center"
      onDismiss={() => setSuccess('')}
    >
      {success}
    </FeedbackNotice>
  )

/**
 * Asks only for `isFetching` and `refetch`, so it serves the list and the suppliers alike. It is
 * disabled during a fetch, so that a second click can't ask again.
 */
const Retry = ({ query }: { query: { isFetching: boolean; refetch: () => unknown } }) => (
  <Button size="sm" disabled={query.isFetching} onClick={() => void query.refetch()}>
    Try again
  </Button>
)

/*
 * Shows the project's parts list and the sources it was read from, and asks for consent where that
 * list is incomplete, before it is synced into shopping. The snapshot's `revision` ties the steps
 * together: consent is given for one revision, and the sync request names the revision that was on
 * screen. The sync itself runs in the parent, which hands its state back as `busy` and `error`.
 * The assistant gets the same facts, both while the review is shown and along with a question.
 */
import { counted } from '@orvenix/common/counted'
import type { BomSourceCoverage, ProjectBomSnapshot } from '@orvenix/model/core-answers'
import type { BomSyncInput } from '@orvenix/model/shopping'
import { type ReactNode, useState } from 'react'
import { useProjectBom } from '../../../data/accessors/project-bom.ts'
import { Button, IconButton } from '../../kit/button.tsx'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { cloudErrorMessage } from './cloud-failure.ts'

interface Props {
  projectId: string
  open: boolean
  /** Whether a sync runs. */
  busy: boolean
  /** Why the last one failed. */
  error: Error | null
  /**
   * Also called before the user is led to the assistant or the Design BOM, not just on cancelling.
   */
  onClose: () => void
  onOpenBom: () => void
  /**
   * Returns nothing to wait for: progress and failure come back through `busy` and `error`.
   */
  onSync: (input: BomSyncInput) => void
}

const QUESTION =
  'Help me review this BOM’s source coverage and quantities before importing it into Shopping. Identify missing sources and preserve existing supplier and order details.'

/** Shows what the parts list was read from before the team's shopping list follows it. */
export const ShoppingBomDialog = ({ open, busy, onClose, ...rest }: Props) => (
  <Dialog
    open={open}
    title="Review parts before syncing"
    closeDisabled={busy}
    fallbackFocus={() => document.querySelector<HTMLElement>('[data-testid="shopping-sync-bom"]')} // that of the new list
    onClose={onClose}
  >
    <BomReview {...rest} busy={busy} onClose={onClose} />
  </Dialog>
)

/**
 * Two failures are kept apart. One in reading the sources takes the place of the list and offers a
 * retry; `error` is that of the sync and shows below, whatever the reading does. A read in
 * progress hides both an earlier list and an earlier reading failure.
 */
function BomReview({ projectId, busy, error, onClose, onOpenBom, onSync }: Omit<Props, 'open'>) {
  const bom = useProjectBom(projectId)
  const { data, isFetching, isError } = bom
  // Holds the revision agreed to instead of a yes or no. After a tick on "r1", a snapshot "r2" no
  // longer matches, and the consent is dropped during rendering, before the new list could appear
  // with the old tick. Undefined means that nothing was agreed to.
  const [partialOf, setPartialOf] = useState<string>()
  // Whoever agreed to an incomplete list agreed to that one only.
  if (data && partialOf !== undefined && partialOf !== data.revision) setPartialOf(undefined)
  // While there is `data`, this can only concern its own revision, as consent to another has just
  // been dropped.
  const allowPartial = partialOf !== undefined

  // Used twice: registered for as long as the review is shown, and sent with the question.
  // `JSON.stringify` leaves out undefined values, so before the first snapshot the details hold
  // just `ordering` and, after a failed sync, `error`.
  const surface = {
    projectId,
    label: 'Shopping / Review BOM import',
    details: JSON.stringify({
      snapshotRevision: data?.revision,
      coverage: data?.coverage,
      importParts: data?.lines.length,
      partialCoverage: data && !data.complete,
      ordering: 'not performed',
      error: error?.message,
    }),
  }
  useAssistantSurface({ ...surface, priority: 20 })

  // A repeated read counts as unread even if `data` still holds the earlier snapshot, so no sync
  // starts from a list that is about to be replaced.
  const isRead = data !== undefined && !isFetching && !isError
  // Twelve lines with `complete` false need the tick, and twelve with it true don't. An empty list
  // can't be synced either way.
  const canSync = isRead && !busy && data.lines.length > 0 && (data.complete || allowPartial)
  return (
    <div className="flex flex-col gap-3">
      {isFetching ? (
        <p role="status" className="flex items-center gap-2 text-muted">
          <Spinner aria-hidden /> Reading saved design sources…
        </p>
      ) : isError ? (
        <div className="flex flex-wrap items-center gap-3">
          <p role="alert" className="min-w-0 flex-1 text-danger">
            {cloudErrorMessage(bom.error) || 'Could not read the project BOM.'}
          </p>
          <Button size="sm" onClick={() => void bom.refetch()}>
            Retry source check
          </Button>
        </div>
      ) : (
        data && (
          <Coverage bom={data}>
            <CheckLine
              label="Sync only the listed parts"
              hint="Coverage is incomplete or netlist-only. Unmatched saved items will be kept so missing sources cannot remove them."
              disabled={busy}
              checked={allowPartial}
              onChange={(isTicked) => setPartialOf(isTicked ? data.revision : undefined)}
            />
          </Coverage>
        )
      )}
      {error && (
        <p role="alert" className="text-danger">
          {cloudErrorMessage(error)}
        </p>
      )}
      <p className="zq-hint">
        This updates the shopping list. It does not place an order or establish electrical checks.
      </p>
      <div className="zq-actions">
        <IconButton
          title="Ask about these BOM sources"
          disabled={busy}
          onClick={() => {
            onClose() // it would cover the question
            askAboutSurface(surface, QUESTION)
          }}
        >
          <Icon name="sparkles" width={16} height={16} />
        </IconButton>
        <span className="flex-1" />
        <Button
          disabled={busy}
          onClick={() => {
            // The dialog goes first, and the tab is chosen before `onOpenBom`, so the parts list
            // is already selected when the parent takes over.
            onClose()
            useUiStore.getState().setBoardTab('bom')
            onOpenBom()
          }}
        >
          Open Design BOM
        </Button>
        <Button
          variant="primary"
          disabled={!canSync}
          onClick={() => data && onSync({ expectedRevision: data.revision, allowPartial })}
        >
          {busy ? 'Syncing…' : 'Sync shopping list'}
        </Button>
      </div>
    </div>
  )
}

/** What the snapshot covers. `children` ask about one that isn't complete. */
const Coverage = ({ bom, children }: { bom: ProjectBomSnapshot; children: ReactNode }) => (
  <>
    <p>
      {bom.lines.length} listed items from your Design BOM. Matching suppliers, order status and notes stay saved;
      manual items are kept.
    </p>
    <ul className="grid max-h-60 gap-2 overflow-auto">
      {bom.coverage.map((source) => (
        <li key={source.sourceId ?? ''} className="zq-lines rounded-md border border-line px-3 py-2">
          <b>{source.name}</b>
          <small className="whitespace-normal">{sourceText(source)}</small>
        </li>
      ))}
      {bom.hardwareIssue && (
        <li className="zq-lines rounded-md border border-line px-3 py-2">
          <b>Extra hardware</b>
          <small className="whitespace-normal">{bom.hardwareIssue}</small>
        </li>
      )}
    </ul>
    {!bom.complete && children}
    {bom.manifestSha256 === null && (
      <p className="zq-hint">
        Parts are listed for 1 build. If the list has no PCB item, an editable fabrication line defaults to 5 boards.
        Review that quantity in Shopping.
      </p>
    )}
    {bom.manifestSha256 && (
      <p className="zq-hint">
        Assembly PCB orders stay separate; this imports component quantities without adding a generic project PCB order.
      </p>
    )}
  </>
)

/**
 * Only a native schematic is described by its counts. Any other source is told by its reason, or
 * by the bare status if it has none.
 */
function sourceText({ status, multiplier, componentCount, reason }: BomSourceCoverage): string {
  if (status !== 'native-schematic') return reason || status
  // `componentCount` is for one board: 30 components on 2 declared boards make 60 included parts.
  return `${counted(multiplier, 'declared board')} · ${componentCount * multiplier} included parts`
}

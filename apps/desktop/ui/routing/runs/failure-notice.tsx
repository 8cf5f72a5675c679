/*
 * Shows a stopped run as a notice, with its reason and the next steps. The wording comes from
 * runFailureNotice, the facts from the shared routing state. A click on the ask button hands the
 * recorded outcome to the assistant together with a fixed question.
 */
import { Button } from '../../kit/button.tsx'
import { AskButton } from '../../kit/bars/ask-button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Icon } from '../../kit/icon.tsx'
import { askAboutSurface } from '../../state/assistant.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { Routing } from './routing.ts'
import { runFailureNotice } from './run-text.ts'

const QUESTION =
  'Explain why this routing run stopped and review its reported constraints or collisions. Propose the next step before changing the PCB or its design rules.'

/** Why the shown run has stopped, and what can be done now. Shows nothing of one that hasn't. */
export function FailureNotice({ routing, onOpenPcb }: { routing: Routing; onOpenPcb: () => void }) {
  const { run, failure, routerIsOff, projectId, board, isFree } = routing
  // Compared with null on purpose: an empty failure text still brings up the notice.
  if (!run || failure === null) return null
  // isWanted decides the tone. A wanted stop is a calm status with an info icon; any other is an
  // alert that also names the router.
  const { title, hint, isWanted } = runFailureNotice(run, routerIsOff)
  // The details are put together at the click, from the run shown then. Without a result,
  // diagnostics and endpointCollisions are undefined, and JSON.stringify leaves those keys out.
  const ask = () => {
    const { diagnostics, endpointCollisions } = run.result ?? {}
    const details = JSON.stringify({
      board,
      runId: run.id,
      router: run.router,
      status: run.status,
      failure,
      diagnostics,
      endpointCollisions,
      instruction: 'Recorded result only; inspect current saved inputs before proposing changes.',
    })
    askAboutSurface({ projectId, label: 'Routing / Stopped run', details }, QUESTION)
  }
  return (
    <div
      className="zq-error-notice"
      role={isWanted ? 'status' : 'alert'}
      data-tone={isWanted ? undefined : 'error'}
      data-testid="routing-failure"
    >
      <Icon name={isWanted ? 'info' : 'warning'} width={17} height={17} aria-hidden />
      <b>
        {isWanted ? title : `${title} using ${run.router}.`} <span className="font-normal text-muted">{hint}</span>
      </b>
      <Button size="sm" disabled={!isFree} onClick={onOpenPcb}>
        Review PCB
      </Button>
      {routerIsOff && (
        <Button size="sm" onClick={() => useUiStore.getState().setSettingsOpen(true, 'router')}>
          Manage routers
        </Button>
      )}
      <AskButton about="Ask about this routing result" onClick={ask} />
      <details>
        <DisclosureSummary icon="info" label="Failure details" variant="compact" />
        <p className="px-2 pb-1 wrap-anywhere select-text">{failure}</p>
      </details>
    </div>
  )
}

/*
 * Turns a fit report into a list of cards that open one at a time. `fitProblemGroups` splits the
 * issues into problems, with a card for each group, and method issues, which share the last card.
 * The open card follows from `focusedIssue`, which the parent holds: opening a card reports an
 * issue through `onShowIssue`, closing it calls `onClearIssue`, and the new focus comes back as a
 * prop. Kept here are only whether the card without an issue is open and which finding each group
 * showed last.
 */
import type { EnclosureFitIssue, EnclosureFitReport } from '@orvenix/model/enclosure-fit'
import { PCB_PATH } from '@orvenix/model/project-files'
import { type ReactNode, useState } from 'react'
import { Button, IconButton } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { enclosureFileLabel } from '../geometry/board-files.ts'
import { FitProblem } from './fit-problem.tsx'
import { enclosureIssueSummary, fitProblemTitle, guidance, type IssueGuidance } from './issue-codes.ts'
import { fitIssueBoardPath, fitProblemGroups, isUnexplained, type ProblemGroup } from './issue-groups.ts'

interface Props {
  report: EnclosureFitReport
  /** What the case still needs. */
  detail?: string
  /**
   * Compared by identity, so it has to be the very object from `report.issues`, or `COVERAGE`; an
   * equal copy would open no problem card.
   */
  focusedIssue: EnclosureFitIssue | null
  /** Chooses among the places of the issue that is looked at. */
  partPicker?: ReactNode
  /**
   * Where it is false, the card has no "Show in 3D" button.
   */
  canShowIssue: (issue: EnclosureFitIssue) => boolean
  onShowIssue: (issue: EnclosureFitIssue) => void
  onClearIssue: () => void
  /** Leads to the control that mends it. */
  onNavigate: (destination: IssueGuidance['destination'], issue: EnclosureFitIssue) => void
}

/** Stands for how the checks work when the report tells nothing of it. */
const COVERAGE: EnclosureFitIssue = {
  code: 'coverage',
  severity: 'review',
  message: 'Physical fit needs checking on the assembled parts.',
}

/** The findings of a fit check, a card for each kind. The card of the issue that is looked at is open. */
export function EnclosureFitReview(props: Props) {
  const { report, detail, focusedIssue, onShowIssue, onClearIssue } = props
  // The card for an unexplained report has no issue that could be focused, so its state can't come
  // from `focusedIssue`.
  const [isStatusOpen, setStatusOpen] = useState(false)
  // Index of the last shown finding by group key. It outlives the focus, so a card that is opened
  // again goes on where it was left.
  const [shown, setShown] = useState<Record<string, number>>({})
  // One pending issue is enough to hold back all the cards, whatever else the report lists. The
  // return comes after the hooks, which must run in the same order at each render.
  if (report.issues.some(({ code }) => code === 'verification-pending')) {
    return (
      <section aria-label="Fit review">
        <p role="status">Checking fit... Export is available when checks finish.</p>
      </section>
    )
  }
  const { problems, methodIssues } = fitProblemGroups(report.issues)
  // The code is checked as well because `COVERAGE` is not among the report's issues, and
  // `includes` alone would leave its card shut.
  const isMethod = focusedIssue !== null && (focusedIssue.code === 'coverage' || methodIssues.includes(focusedIssue))
  // Every card with an issue opens through here, which shuts the unexplained one, so that it
  // doesn't spring open again when the focus is cleared.
  const show = (issue: EnclosureFitIssue) => {
    setStatusOpen(false)
    onShowIssue(issue)
  }
  return (
    <section aria-label="Fit review">
      {isUnexplained(report) && (
        <FitProblem
          title="Fit check needs attention"
          blocked
          expanded={isStatusOpen && !focusedIssue}
          onExpandedChange={(isOpen) => {
            setStatusOpen(isOpen)
            // The card is open only while nothing is focused, so without this it would stay shut
            // when another card was open before.
            onClearIssue()
          }}
        >
          <p>{detail ?? 'Run the fit check again before exporting.'}</p>
        </FitProblem>
      )}
      {problems.map((group) => (
        <ProblemCard
          key={group.key}
          {...props}
          group={group}
          index={shown[group.key] ?? 0}
          onShowIssue={(issue) => {
            // Stepping from the first finding to the second stores 1 under the group's key, and
            // the card then opens at "2 of 2" next time.
            setShown((before) => ({ ...before, [group.key]: group.issues.indexOf(issue) }))
            show(issue)
          }}
        />
      ))}
      <FitProblem
        title="Physical fit needs checking"
        expanded={isMethod}
        onExpandedChange={(isOpen) => (isOpen ? show(methodIssues[0] ?? COVERAGE) : onClearIssue())}
      >
        <HowChecksWork issues={methodIssues} isClosed={report.geometry?.closed ?? false} />
      </FitProblem>
    </section>
  )
}

type CardProps = Props & {
  group: ProblemGroup
  /** Which of its findings was shown last. */
  index: number
}

/**
 * Shows one finding of its group at a time: the focused one while the card is open, else the one
 * it would open with. Title, severity, summary and help all come from that finding, so they can
 * change while stepping.
 */
function ProblemCard(props: CardProps) {
  const { report, group, focusedIssue, partPicker, canShowIssue, onShowIssue, onClearIssue, onNavigate } = props
  const { issues } = group
  // Is -1 when nothing is focused or the focused issue belongs to another card, and the card is
  // then closed.
  const focused = focusedIssue ? issues.indexOf(focusedIssue) : -1
  const isOpen = focused >= 0
  // A new report can have fewer findings than the remembered index allows for: with 2 left, an
  // index of 3 becomes 1. The group must not be empty, since the index would then be -1 and there
  // would be no issue to read.
  const index = isOpen ? focused : Math.min(props.index, issues.length - 1)
  const issue = issues[index]!
  const title = fitProblemTitle(issue)
  // Not every code has guidance or a summary. Without guidance there is no action button; without
  // a summary the message stands in the open instead of under "Details".
  const help = guidance[issue.code]
  const summary = enclosureIssueSummary[issue.code]
  // Looks for a board of the report in the message text; null leaves the board's name out.
  const path = fitIssueBoardPath(issue.message, Object.keys(report.boardRevisions))
  return (
    <FitProblem
      title={title}
      blocked={issue.severity === 'error'}
      count={issues.length}
      expanded={isOpen}
      onExpandedChange={(opens) => (opens ? onShowIssue(issue) : onClearIssue())}
    >
      {summary && <p>{summary}</p>}
      {issues.length > 1 && (
        <Findings title={title} index={index} count={issues.length} onStep={(next) => onShowIssue(issues[next]!)} />
      )}
      {path !== null && (
        <Tooltip text={path} className="w-fit">
          <b className="text-sm font-medium">{path === PCB_PATH ? 'Project PCB' : enclosureFileLabel(path)}</b>
        </Tooltip>
      )}
      {isOpen && partPicker}
      {summary ? (
        <details key={`${index} ${issue.message}`}>
          <DisclosureSummary variant="compact" icon="info" label="Details" />
          <Message issue={issue} />
        </details>
      ) : (
        <Message issue={issue} />
      )}
      <div className="flex flex-wrap gap-2">
        {help && (
          <Button
            size="sm"
            onClick={() => {
              // The issue gets the focus first, and only then is the user led to its control, so
              // `onNavigate` runs with this finding as the last one shown.
              onShowIssue(issue)
              onNavigate(help.destination, issue)
            }}
          >
            {help.action}
            <Icon name="chevronRight" width={16} height={16} aria-hidden />
          </Button>
        )}
        {canShowIssue(issue) && (
          <Button variant="ghost" size="sm" aria-pressed={isOpen} onClick={() => onShowIssue(issue)}>
            <Icon name="search" width={16} height={16} aria-hidden />
            Show in 3D
          </Button>
        )}
      </div>
    </FitProblem>
  )
}

/**
 * Messages can contain file paths, which offer few places to break, so they may wrap anywhere.
 */
const Message = ({ issue }: { issue: EnclosureFitIssue }) => (
  <p className="text-sm wrap-anywhere text-muted">{issue.message}</p>
)

interface FindingsProps {
  title: string
  /**
   * Counts from zero and is shown with one added: 0 of 2 findings reads "1 of 2".
   */
  index: number
  count: number
  /**
   * Gets an index from 0 to `count - 1`, because the buttons are disabled at both ends. The caller
   * relies on that when it reads `issues[next]`.
   */
  onStep: (index: number) => void
}

/** Steps through findings of one kind. */
const Findings = ({ title, index, count, onStep }: FindingsProps) => (
  <div role="group" aria-label={`${title} findings`} className="-ms-1.5 flex items-center gap-1">
    <IconButton title="Previous finding" size="sm" disabled={index === 0} onClick={() => onStep(index - 1)}>
      <Icon name="chevronLeft" width={16} height={16} aria-hidden />
    </IconButton>
    <span aria-live="polite" className="text-sm tabular-nums">
      {index + 1} of {count}
    </span>
    <IconButton title="Next finding" size="sm" disabled={index === count - 1} onClick={() => onStep(index + 1)}>
      <Icon name="chevronRight" width={16} height={16} aria-hidden />
    </IconButton>
  </div>
)

/**
 * The general advice is there even without issues. The line about joined geometry stands under
 * "What was checked", so it needs at least one issue to appear, even when `isClosed` is true.
 */
function HowChecksWork({ issues, isClosed }: { issues: EnclosureFitIssue[]; isClosed: boolean }) {
  return (
    <>
      <p>Try a test print before making the final case. The preview cannot guarantee a perfect fit.</p>
      <ul className="grid list-disc gap-1 ps-4">
        <li>Close the lid without pressing on parts or cables.</li>
        <li>Check that screws or holders keep the boards in place.</li>
        <li>Try your actual plugs and cables.</li>
      </ul>
      <p>Your printer may make openings slightly smaller or larger.</p>
      {issues.length > 0 && (
        <details>
          <DisclosureSummary variant="compact" icon="info" label="What was checked" />
          <div className="grid gap-1 text-sm text-muted">
            {isClosed && <p>Case geometry is joined; this does not prove physical fit.</p>}
            {issues.map((issue, index) => (
              <p key={`${index} ${issue.code}`} className="wrap-anywhere">
                {issue.message}
              </p>
            ))}
          </div>
        </details>
      )}
    </>
  )
}

/*
 * Draws the floating dialog that lists a project's jobs under three filters and lets one cancel a
 * job, open its result or ask the assistant about it. The jobs arrive already divided by filter in
 * `activity`; the panel folds the chosen list into groups, cuts them at a limit and hands each job
 * to a row. The jobs on show also feed the details that the assistant surface gets. Failed cancels
 * and refused openings share one `problem` state, which the footer shows until it is dismissed or
 * replaced.
 */
import { type RefObject, useEffect, useEffectEvent, useId, useRef, useState } from 'react'
import { certain } from '../../../data/accessors/certain.ts'
import { projectJobBoard, type ProjectJobRow, useCancelJob } from '../../../data/accessors/jobs.ts'
import { useBoardSources, useProject } from '../../../data/accessors/projects.ts'
import { useToolManifest } from '../../../data/accessors/service.ts'
import { Button, IconButton } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { liesOver } from '../../kit/focus/focus.ts'
import { Icon } from '../../kit/icon.tsx'
import { NoRows } from '../../kit/lists/list-state.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Tabs } from '../../kit/bars/tabs.tsx'
import { useFocusReturn } from '../../kit/focus/use-focus-return.ts'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { activityArtifacts, activityGroups, activityTitle } from './activity.ts'
import { jobDetails, jobQuestion, panelDetails } from './asking.ts'
import { JobRow } from './job-row.tsx'
import { openResult, resultPlace } from './job-result.ts'
import { type Activity, type ActivityFilter, firstFilter } from './use-activity.ts'
import { WorkingConversations } from './working-conversations.tsx'

/**
 * Counts groups, not jobs: a fold of 15 reads takes one of the 20 places. It is both the first
 * limit and the step, so the limit goes 20, 40, 60.
 */
const PAGE = 20

const EMPTY: Record<ActivityFilter, [title: string, text: string]> = {
  active: [
    'No background tasks running',
    'Renders, exports and checks will appear here. You can keep working on another page.',
  ],
  attention: [
    'No recorded concerns',
    'Failed tasks, incomplete parts lists and reported check findings appear here. This is not a design-readiness check.',
  ],
  recent: ['No recent tasks', 'Finished, cancelled and failed tasks appear here.'],
}

interface Props {
  projectId: string
  activity: Activity
  openerRef: RefObject<HTMLElement | null>
  onClose: () => void
}

/** Stands beside the work: a press elsewhere leaves it open. */
export function ActivityPanel({ projectId, activity, openerRef, onClose }: Props) {
  const { endpoint, saved, jobs, conversations } = activity
  const { data: tools = [] } = useToolManifest()
  const project = useProject(projectId)
  const sources = useBoardSources(projectId)
  const cancelJob = useCancelJob()
  // Null until a tab is pressed. Until then the filter is worked out on each render and may move
  // as jobs change; after a press the choice holds for as long as the panel stays mounted.
  const [chosen, setChosen] = useState<ActivityFilter | null>(null)
  const [limit, setLimit] = useState(PAGE)
  const [problem, setProblem] = useState<unknown>(null)
  // Holds one id, the last job whose cancel was accepted. The row keeps saying so while the job is
  // still active, since the accepted request comes before the job's own status changes.
  const [stoppedId, setStoppedId] = useState<string | null>(null)
  const panelRef = useRef<HTMLElement>(null)
  const titleId = useId()

  useFocusReturn(panelRef, { openerRef })
  // Taken out of the query objects so that the effect below depends on the two functions alone.
  // With the whole objects as dependencies it would run again whenever they change, and pull the
  // focus back to the panel each time.
  const { refetch: readJobs } = saved
  const { refetch: readProject } = project
  const refresh = () => void Promise.all([readJobs(), readProject()])
  // Focus goes to the section itself, which tabIndex -1 allows. From there Escape reaches its key
  // handler at once, without a press inside first. Opening also rereads both the jobs and the
  // project, whose file list decides which saved files a row can offer.
  useEffect(() => {
    panelRef.current?.focus()
    void Promise.all([readJobs(), readProject()])
  }, [readJobs, readProject])

  // It stays open while one works beside it, and gives way to what the keyboard comes to below it.
  const giveWay = useEffectEvent(({ target }: FocusEvent) => {
    // Being an effect event, this sees the latest `onClose` although the listener below is
    // registered once.
    if (panelRef.current && target instanceof Element && liesOver(panelRef.current, target)) onClose()
  })
  // `focusin` bubbles up to the window, unlike `focus`, so one listener hears of focus landing
  // anywhere in the page. The cleanup must remove the same function that was added, hence the
  // named `listener`.
  useEffect(() => {
    const listener = (event: FocusEvent) => giveWay(event)
    addEventListener('focusin', listener)
    return () => removeEventListener('focusin', listener)
  }, [])

  const filter = chosen ?? firstFilter(activity)
  // Folding comes before the cut, so the limit can't split a run of reads. With 25 groups and a
  // limit of 20, five stay back and the button for more appears.
  const groups = activityGroups(jobs[filter], tools)
  const shown = groups.slice(0, limit)
  // Used twice: registered as it is while the panel is open, and spread in `onAsk` with the label
  // and details of a single job.
  const surface = {
    projectId,
    label: 'Project activity',
    priority: 50,
    details: panelDetails(endpoint, filter, conversations, shown.flat()),
  }
  useAssistantSurface(surface)

  // A cancel can fail in two ways: the service answers with `ok` false, or the call throws. Both
  // end in `problem`, so the promise doesn't reject and callers may drop it with `void`. The
  // earlier problem is cleared first, so that an old message doesn't stand over a new attempt.
  async function requestCancel({ id }: ProjectJobRow) {
    setProblem(null)
    try {
      const { ok } = await cancelJob.mutateAsync(id)
      if (ok) setStoppedId(id)
      else
        setProblem(
          'This task could not be cancelled. It may have already finished; refresh its status before trying again.',
        )
    } catch (error) {
      setProblem(error)
    }
  }

  const known = certain(project)
  const boards = certain(sources)

  const row = (job: ProjectJobRow) => {
    const title = activityTitle(job, tools)
    // Without the project's folder and file list no path can be matched, so the list stays empty
    // and a row offers no saved file until the project is known.
    const artifacts = known ? activityArtifacts(job, projectId, known.path, known.files) : []
    const place = resultPlace(job, artifacts)
    const board = projectJobBoard(job)
    // False when no cancel is pending, which lets the `||` below fall through to `stoppedId`.
    // While j1 is being cancelled, its row gets "asked" and j2 gets "off"; once accepted, j1 gets
    // "accepted" and j2 null.
    const asked = cancelJob.isPending && (cancelJob.variables === job.id ? 'asked' : 'off')
    return (
      <JobRow
        key={job.id}
        job={job}
        title={title}
        board={sources.data?.sources.find(({ source }) => source.id === board?.sourceId)?.source.name}
        cancelling={asked || (stoppedId === job.id ? 'accepted' : null)}
        onCancel={() => void requestCancel(job)}
        result={
          place && {
            label: place.label,
            // The panel closes only when the result has opened. A refusal is text for the user, so
            // the panel stays to show it.
            onOpen: () => {
              const refusal = openResult(job, place, artifacts, boards)
              if (refusal === null) onClose()
              else setProblem(refusal)
            },
          }
        }
        onAsk={() => {
          // The question carries its own copy of the surface, so it doesn't depend on the panel
          // still being there.
          onClose()
          askAboutSurface(
            { ...surface, label: `Activity · ${title}`, details: jobDetails(job) },
            jobQuestion(job, title),
          )
        }}
      />
    )
  }

  const [emptyTitle, emptyText] = EMPTY[filter]
  // A count is told only once the history has been read. Before that the label is plain "Active",
  // since "Active · 0" would claim that nothing is running.
  const tab = (id: ActivityFilter, name: string) => ({
    id,
    label: saved.data ? `${name} · ${jobs[id].length}` : name,
  })
  return (
    <section
      ref={panelRef}
      role="dialog"
      aria-labelledby={titleId}
      tabIndex={-1}
      className="zq-panel zq-float absolute top-[calc(100%+20px)] right-0 max-h-[calc(100vh-84px)] w-105 max-w-[calc(100vw-24px)] [app-region:no-drag] max-[780px]:fixed max-[780px]:top-16 max-[780px]:right-3"
      onKeyDown={(event) => {
        // An Escape that something inside has already used is left alone, so one press doesn't
        // close two things. Otherwise the press ends here and doesn't reach React handlers further
        // up.
        if (event.key !== 'Escape' || event.defaultPrevented) return
        event.preventDefault()
        event.stopPropagation()
        onClose()
      }}
    >
      <div className="zq-head">
        <h2 id={titleId}>Project activity</h2>
        <IconButton title="Close Project activity" size="sm" onClick={onClose}>
          <Icon name="close" width={16} height={16} aria-hidden />
        </IconButton>
      </div>
      <div className="zq-body">
        <p className="zq-hint pb-3">Follow work while using the canvas.</p>
        {conversations.length > 0 && <WorkingConversations conversations={conversations} onLeave={onClose} />}
        <div className="flex items-center gap-1 pb-2">
          <Tabs
            className="flex-1"
            value={filter}
            onChange={(id) => {
              // The limit starts over with the tab; otherwise a list grown to 60 groups would make
              // the next one start at 60 too.
              setChosen(id)
              setLimit(PAGE)
            }}
            tabs={[tab('active', 'Active'), tab('attention', 'Needs attention'), tab('recent', 'Recent')]}
          />
          <IconButton title="Refresh activity" size="sm" disabled={saved.isFetching} onClick={refresh}>
            <Icon name="refresh" width={16} height={16} aria-hidden />
          </IconButton>
        </div>
        {saved.isError && <LoadError title="Could not refresh task history" onRetry={() => void readJobs()} />}
        {shown.length === 0 && !saved.isError && (
          <NoRows
            loading={saved.isPending && 'Loading tasks…'}
            empty={<EmptyState title={emptyTitle}>{emptyText}</EmptyState>}
          />
        )}
        {shown.map(([first, ...others]) =>
          others.length === 0 ? (
            row(first)
          ) : (
            <details key={first.id} className="border-t border-line py-1">
              <DisclosureSummary
                icon="activity"
                label={
                  <span className="zq-lines">
                    <b>{activityTitle(first, tools)}</b>
                    <small>{others.length + 1} consecutive reads · expand to inspect each result</small>
                  </span>
                }
              />
              {[first, ...others].map(row)}
            </details>
          ),
        )}
        {groups.length > limit && (
          <Button size="sm" className="mt-1 w-full" onClick={() => setLimit(limit + PAGE)}>
            Show more tasks
          </Button>
        )}
      </div>
      {problem !== null && (
        <footer role="presentation">
          <ErrorNotice error={problem} onDismiss={() => setProblem(null)} />
        </footer>
      )}
    </section>
  )
}

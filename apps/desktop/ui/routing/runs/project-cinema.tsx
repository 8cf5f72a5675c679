/*
 * Lays out the routing of one board: a bar with the actions, the feedback, the stage with the film
 * or the saved board, and the playback bar. useRouting holds the runs, the film and what is going
 * on, and its result goes as one object to the parts, which act through its methods. Kept here is
 * only what concerns the view, such as whether setup is open. The painted shapes come back from
 * the canvas and go on to the playback bar.
 */
import { type RefObject, useRef, useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Select } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Loading } from '../../kit/feedback/loading.tsx'
import { AskButton } from '../../kit/bars/ask-button.tsx'
import { TaskButton } from '../../kit/bars/task-button.tsx'
import { ViewLine } from '../../kit/bars/view-line.tsx'
import { dayText, exactTimeText } from '../../kit/times.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { useFocusReturn } from '../../kit/focus/use-focus-return.ts'
import { useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { useBoardGround } from '../playback/board-ground.ts'
import { CinemaCanvas } from '../playback/cinema-canvas.tsx'
import { PlaybackBar } from '../playback/playback-bar.tsx'
import { usePlaying } from '../playback/playing.ts'
import { RouteCandidateReview } from './route-candidate-review.tsx'
import { FailureNotice } from './failure-notice.tsx'
import { type RoutedBoard, type Routing, useRouting } from './routing.ts'
import { askAboutRouting, routingSurface } from './routing-surface.ts'
import { RoutingFeedback } from './routing-feedback.tsx'
import { RoutingReference } from './routing-reference.tsx'
import { optionOfRun } from './router-options.ts'
import { runStateText } from './run-text.ts'
import { SetupPanel } from './setup-panel.tsx'
import './routing.css'

interface Props extends RoutedBoard {
  /** Shows the saved board. */
  onOpenPcb?: () => void
  /** Whether the view stands on the canvas. */
  canvas?: boolean
}

/** Routes one board, and shows its runs as films. */
export function ProjectCinema({ onOpenPcb, canvas = false, ...routed }: Props) {
  const routing = useRouting(routed)
  const { film, projectId } = routing
  const [isSetupOpen, setSetupOpen] = useState(false)
  const [isDetailed, setDetailed] = useState(true)
  // Reported by the canvas. The playback bar gets 0 instead while the film has no frames, so a
  // number left from an earlier film isn't shown.
  const [shapes, setShapes] = useState(0)
  const setupOpener = useRef<HTMLButtonElement>(null)
  usePlaying(film !== undefined)
  useAssistantSurface(routingSurface(routing, isSetupOpen))

  // The caller's way comes first, since a member board has to be chosen before the tab changes.
  // Without one, switching to the PCB tab is enough.
  const openPcb = () => {
    if (!isActiveProject(projectId)) return
    if (onOpenPcb) onOpenPcb()
    else useUiStore.getState().setBoardTab('pcb')
  }
  // data-film is present as an empty attribute while there is a film and absent otherwise, because
  // React leaves out undefined.
  return (
    <section aria-label="Board routing" data-testid="routing" className="zq-routing" data-film={film && ''}>
      <ViewLine
        rows={2}
        status={
          <div className="zq-float zq-toolbar flex-none">
            {canvas && <AskButton about="Ask about routing this board" onClick={() => askAboutRouting(projectId)} />}
            {film && (
              <TaskButton
                icon="fileLayers"
                label="Layers and run details"
                aria-pressed={isDetailed}
                onClick={() => setDetailed(!isDetailed)}
              />
            )}
            <Button
              ref={setupOpener}
              variant={film || isSetupOpen ? 'ghost' : 'primary'}
              size="sm"
              aria-expanded={isSetupOpen}
              data-testid="routing-setup-toggle"
              onClick={() => setSetupOpen(!isSetupOpen)}
            >
              {isSetupOpen ? 'Close setup' : film ? 'New run' : 'Set up routing'}
            </Button>
            {routing.cancelState && <CancelRun routing={routing} successor={setupOpener} />}
            <Candidate routing={routing} isMain={!isSetupOpen} onOpenPcb={openPcb} />
          </div>
        }
      >
        <h1 className="flex-none text-lg">{routing.sourceName ? `Routing · ${routing.sourceName}` : 'Routing'}</h1>
        <Tooltip
          cut
          text={headline(routing)}
          className="min-w-0 max-[780px]:basis-[calc(100%-5rem)] min-[780.01px]:max-w-[calc(100%-34rem)]"
        >
          <p
            role="status"
            className="truncate text-sm text-muted max-[780px]:line-clamp-3 max-[780px]:whitespace-normal"
          >
            {headline(routing)}
          </p>
        </Tooltip>
      </ViewLine>
      <RoutingFeedback routing={routing}>
        {!isSetupOpen && <FailureNotice routing={routing} onOpenPcb={openPcb} />}
      </RoutingFeedback>
      <div className="relative min-h-0 flex-1">
        <Stage routing={routing} onPainted={setShapes} />
        {isSetupOpen && (
          <SetupPanel
            routing={routing}
            openerRef={setupOpener}
            onOpenPcb={openPcb}
            onClose={() => setSetupOpen(false)}
          />
        )}
      </div>
      {film && (
        <PlaybackBar run={film} detailed={isDetailed} shapes={film.frames.length > 0 ? shapes : 0}>
          <RunChoice routing={routing} />
        </PlaybackBar>
      )}
    </section>
  )
}

/** Once the run has ended, the focus goes on to the way to the next one. */
function CancelRun({ routing, successor }: { routing: Routing; successor: RefObject<HTMLButtonElement | null> }) {
  const ref = useRef<HTMLButtonElement>(null)
  // The cancel button goes away when cancelState does, and would take the focus with it. The setup
  // button stays mounted, so it can receive it.
  useFocusReturn(ref, { openerRef: successor })
  return (
    <Button
      ref={ref}
      size="sm"
      disabled={routing.cancelState === 'pending'}
      data-testid="routing-cancel"
      onClick={() => void routing.cancel()}
    >
      <Icon name="stop" width={14} height={14} aria-hidden />
      Cancel run
    </Button>
  )
}

/**
 * The order decides: a loaded film wins over any loading, and the loading texts win over the
 * general ones. A router that is missing from the options is named by its id.
 */
function headline({ film, run, history, recording, isBusy, options }: Routing): string {
  if (film && run)
    return `${optionOfRun(options, run.router)?.label ?? run.router} · ${runStateText(run)} · Current saved PCB coverage unverified`
  if (history.isLoading) return 'Loading recorded runs…'
  if (run && recording.state === 'loading') return 'Loading this run’s recorded frames…'
  return isBusy ? 'Routing…' : 'Start a run when your board is ready for copper routing.'
}

function Candidate({ routing, isMain, onOpenPcb }: { routing: Routing; isMain: boolean; onOpenPcb: () => void }) {
  const { run, isRunning, isFree, isApplying, projectId, project, board, sourceName } = routing
  // While a run is under way there is nothing to review, even if the record already names a
  // candidate.
  if (!run?.candidate?.available || isRunning) return null
  // The key gives each run its own review, so that an error or an open dialog doesn't pass to the
  // next one. An applied candidate is no longer the main action. enabled also holds during an
  // apply, whatever isFree says, so the review isn't switched off by its own work.
  return (
    <RouteCandidateReview
      key={run.id}
      projectId={projectId}
      runId={run.id}
      isMain={isMain && !run.applied}
      board={board}
      sourceName={sourceName ?? project.data?.name}
      enabled={isFree || isApplying}
      onBusyChange={routing.setApplying}
      onChanged={() => void routing.refreshAll()}
      onOpenPcb={onOpenPcb}
    />
  )
}

/** The film, or the saved board where there is none. */
function Stage({ routing, onPainted }: { routing: Routing; onPainted: (shapes: number) => void }) {
  const { film, failure, isRunning, hasDrawing, hasPcb, projectId, prefix, scopeReady, history, run, recording } =
    routing
  const ground = useBoardGround(routing, run)
  // True for a run that ended with a failure before any frame was recorded, if there is a saved
  // drawing to show instead. Without a film the length is undefined, so this is false. A run still
  // under way keeps its canvas, as frames may yet arrive.
  const hasNothingToShow = film?.frames.length === 0 && !isRunning && failure !== null && hasDrawing
  if (film && !hasNothingToShow) return <CinemaCanvas run={film} ground={ground} onPainted={onPainted} />
  // Reached without a film here, since an empty film gives way only when there is a drawing. As
  // long as the history or the frames are loading, the invitation to start would be premature.
  if (!hasDrawing) {
    if (history.isLoading || (run && recording.state === 'loading')) return <Loading />
    return (
      <EmptyState icon="pcb" title={hasPcb ? 'Saved PCB' : 'Start with a saved PCB'}>
        Choose Set up routing to review router options and requirements.
      </EmptyState>
    )
  }
  // Either there is no film, or it is empty; only the second case needs the explanation.
  return (
    <>
      <RoutingReference {...{ projectId, prefix, scopeReady }} />
      {hasNothingToShow && (
        <p role="status" className="zq-float absolute inset-x-0 top-1 mx-auto w-fit px-3 py-2 text-sm">
          This run has no recorded frames. Showing the saved PCB preview.
        </p>
      )}
    </>
  )
}

/** The board's runs, when there are several. */
function RunChoice({ routing: { runs, run, comingRunId, chooseRun } }: { routing: Routing }) {
  if (!run) return null
  // The shown run may be missing from the list. It is then put in front, as the select would
  // otherwise have no option for its value: run r5 with the list r4 gives r5, r4.
  const choices = runs.some(({ id }) => id === run.id) ? runs : [run, ...runs]
  // Counted after the addition, so one listed run and a different shown one already make a choice.
  // The value prefers comingRunId, so the select names the chosen run while the view still shows
  // the previous one.
  if (choices.length < 2) return null
  return (
    <Tooltip text="Run">
      <Select
        aria-label="Recorded run"
        value={comingRunId ?? run.id}
        onChange={(event) => chooseRun(event.currentTarget.value)}
      >
        {choices.map(({ id, startedAt }) => (
          <option key={id} value={id}>
            {startedAt ? `${dayText(startedAt)}, ${exactTimeText(startedAt)}` : id}
          </option>
        ))}
      </Select>
    </Tooltip>
  )
}

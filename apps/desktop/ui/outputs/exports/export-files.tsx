/*
 * Lays out the export screen of a project and wires its parts together. useFileExports supplies
 * the chosen board, format and progress, and useFileDownload the downloads; the controls, the
 * feedback and the help share these, so they act on the same selection. A project with a single
 * board gets the order handoff, while an assembly gets a board selector and a reminder to review.
 * The current selection is also described to the assistant, which the buttons can ask about it.
 */
import { ASSEMBLY_MANIFEST_PATH } from '@orvenix/model/assembly'
import type { FileEntry } from '@orvenix/model/projects'
import { boardPath } from '../../../data/connection/board-ref.ts'
import { isUnreadable, knownReason } from '../../../data/connection/http-error.ts'
import { Button } from '../../kit/button.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { Icon } from '../../kit/icon.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { PageHead } from '../../kit/page-head.tsx'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject, type OutputSource } from '../../state/navigation.ts'
import { type BoardTab, stencilThicknessMm, useUiStore } from '../../state/ui-store.ts'
import { SourceSelect } from '../../widgets/source-select.tsx'
import { useFileDownload } from '../../widgets/use-file-download.ts'
import { AssembledOrderHelp } from './assembled-order-help.tsx'
import { ExportFeedback } from './export-feedback.tsx'
import { FileExportControls } from './file-export-controls.tsx'
import { ManufacturingHandoff } from './manufacturing-handoff.tsx'
import { SourceReference } from './source-reference.tsx'
import { useFileExports } from './use-file-exports.ts'

const EXPORT_QUESTION =
  'Help me choose and export the files I need for this board. Review its saved source and existing outputs first.'
/**
 * "This selected board" means the one that the details of the surface name, which go along with
 * the question.
 */
const ASSEMBLY_QUESTION =
  'Help me prepare an assembled board order. Review this selected board’s saved checks, BOM, placements and manufacturing exports. Explain what is still missing, verify supplier IDs and immediate assembly stock for the intended quantity, and flag any required Basic / Extended exceptions. Do not place an order, upload files or change the design without review.'

/** Makes the files with which a board is manufactured. */
export function ExportFiles({ projectId }: { projectId: string }) {
  const exports = useFileExports(projectId)
  const download = useFileDownload(projectId)
  // Kept by project in the UI store, so projects don't share a thickness and the choice outlives
  // this component.
  const thickness = useUiStore((ui) => ui.stencilThicknessByProject[projectId])
  const { project, source, hasPcb, scopeReady, choices, kind, busy } = exports
  const { assembly } = source

  // Built anew on each render, so a question carries the board, format and error of that moment.
  // Both the registration and the ask buttons below use this same object.
  const surface = {
    projectId,
    label: 'Outputs / Export files',
    priority: 10,
    details: JSON.stringify({
      board: source.board.selection,
      source: source.row,
      sourceReady: source.ready,
      format: kind,
      outputDirectory: boardPath(source.board, 'exports/'),
      busy,
      error: exports.error,
    }),
  }
  // Hooks must run in the same order on each render, so this stands before the early returns. The
  // surface is therefore registered while the project still loads.
  useAssistantSurface(surface)

  // Tested before the missing data: a project that failed to load may have none either, and would
  // show the spinner without a way to retry.
  if (isUnreadable(project))
    return <LoadError title="Could not load project files" onRetry={() => void project.refetch()} />
  // Past this point project.data is set, which the file list for UnknownBoards relies on.
  if (!project.data) {
    return (
      <div className="grid h-full place-items-center">
        <Spinner />
      </div>
    )
  }

  // Returns a handler, so to('drc') is called while rendering and switches the tab on a click. The
  // project is compared at the click, because the tab belongs to the shared UI store and another
  // project may be active by then.
  const to = (tab: BoardTab) => () => {
    if (isActiveProject(projectId)) useUiStore.getState().setBoardTab(tab)
  }
  // Needs the same check as the tabs, since the order flow is also opened in the shared store.
  const toOrder = () => {
    if (isActiveProject(projectId)) useUiStore.getState().setOrderFlowOpen(true)
  }
  // The library is the tab named 'renders'. The page head and the feedback both lead there.
  const toLibrary = to('renders')
  // The notices depend on the source. A single board with a PCB gets ManufacturingHandoff once the
  // boards are known, an assembly gets MemberReview once its source is ready, and a failed board
  // list shows UnknownBoards in either case. The controls stay in place throughout and tell by
  // their note why nothing can be exported.
  return (
    // Else the browser holds what lies below an unfolded row in place, and pushes the row itself out of sight.
    <div className="zq-page flex h-full flex-col gap-4 [overflow-anchor:none]" data-testid="export-files">
      <PageHead
        title="Export files"
        text={
          assembly
            ? 'Choose a board, then select the files to export.'
            : hasPcb
              ? 'Choose the files to export from this board. Exported files appear in Library.'
              : 'Add a saved KiCad PCB to create manufacturing files.'
        }
      >
        <Button variant="ghost" size="sm" onClick={() => askAboutSurface(surface, EXPORT_QUESTION)}>
          <Icon name="sparkles" width={16} height={16} aria-hidden />
          Ask about these export settings
        </Button>
        <Button size="sm" onClick={toLibrary}>
          <Icon name="library" width={16} height={16} aria-hidden />
          Saved outputs
        </Button>
      </PageHead>
      {assembly && (
        <SourceSelect
          aria-label="Board source for exports"
          sources={source.data?.sources ?? []}
          value={source.sourceId}
          unavailable="source unavailable"
          disabled={!scopeReady || busy}
          onChoose={source.choose}
        />
      )}
      <div className="grid items-start gap-5 @min-[760px]:grid-cols-[minmax(0,5fr)_minmax(0,8fr)]">
        <SourceReference projectId={projectId} exports={exports} />
        <section aria-label="Export options" className="flex min-w-0 flex-col gap-5">
          {source.sources.isError && <UnknownBoards sources={source.sources} files={project.data.files} />}
          {!assembly && scopeReady && hasPcb && (
            <ManufacturingHandoff projectId={projectId} disabled={busy} onChecks={to('drc')} onOrder={toOrder} />
          )}
          {assembly && source.ready && <MemberReview disabled={busy} onChecks={to('drc')} />}
          <FileExportControls
            choices={choices}
            kind={kind}
            onKind={exports.request}
            thicknessMm={stencilThicknessMm(thickness)}
            onThickness={(millimetres) => useUiStore.getState().setStencilThickness(projectId, millimetres)}
            laserForm={exports.laserForm}
            onLaserForm={exports.setLaserForm}
            busy={busy}
            canExport={exports.canExport}
            note={exports.note}
            folder={boardPath(source.board, 'exports/')}
            onExport={() => {
              // Clears the message of an earlier failed download first, so that it doesn't stand
              // below the outcome of the new export.
              download.forgetFailure()
              // Not awaited: progress and failure come back through the exports state that
              // ExportFeedback reads.
              void exports.exportFiles()
            }}
          />
          <ExportFeedback exports={exports} download={download} onOpenLibrary={toLibrary} />
          <AssembledOrderHelp
            disabled={busy}
            hasPartsList={exports.hasPartsList}
            onParts={to('bom')}
            onPlacements={choices.includes('export_pos') ? () => exports.request('export_pos') : undefined}
            onAsk={() => askAboutSurface(surface, ASSEMBLY_QUESTION)}
          />
        </section>
      </div>
    </div>
  )
}

/** Without knowing the project's boards nothing can be exported. What is wrong with their list is for the user to mend. */
const UnknownBoards = ({ sources, files }: { sources: OutputSource['sources']; files: readonly FileEntry[] }) => (
  <FeedbackNotice
    tone="error"
    title="Board sources could not be checked"
    actions={
      <>
        <Button disabled={sources.isFetching} onClick={() => void sources.refetch()}>
          Retry source check
        </Button>
        {files.some(({ path }) => path === ASSEMBLY_MANIFEST_PATH) && (
          <Button variant="ghost" onClick={() => useUiStore.getState().openProjectFile(ASSEMBLY_MANIFEST_PATH)}>
            Review source files
          </Button>
        )}
      </>
    }
  >
    {knownReason(sources.error)}
  </FeedbackNotice>
)

/**
 * Takes the place of ManufacturingHandoff when the board is a member of an assembly. It is a fixed
 * reminder that reads no check or order state, so it says nothing about whether the board is
 * ready. Without onChecks the button is left out.
 */
const MemberReview = ({ disabled, onChecks }: { disabled: boolean; onChecks: (() => void) | undefined }) => (
  <section aria-label="Before ordering" className="zq-feedback" data-tone="info">
    <div role="note">
      <Icon name="checklist" width={20} height={20} aria-hidden />
      <div className="min-w-0 flex-1">
        <b>Review this board before ordering</b>
        <p className="text-muted">
          Exports use this selected source. They do not verify other boards, assembly connections or component stock.
        </p>
      </div>
    </div>
    {onChecks && (
      <div className="zq-actions">
        <Button disabled={disabled} onClick={onChecks}>
          Review board checks
        </Button>
      </div>
    )}
  </section>
)

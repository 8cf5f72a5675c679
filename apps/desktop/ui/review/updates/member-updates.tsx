/*
 * Shows the sources, generated outputs and saved checks of one board design, and opens the places
 * where they can be renewed. The row tells which design it is and whether its preview is current;
 * `saved` brings the state of its model, check, image and video. These become table rows whose
 * buttons either open the board in a tab or show a saved file in a dialog. Questions leave by two
 * routes: askAboutBoard describes this board alone, while onAsk passes on the surface of the whole
 * review. While `unavailable` is set, the table buttons are disabled and the openers do nothing.
 */
import { ASSEMBLY_MANIFEST_PATH, type ProjectBoardSources } from '@orvenix/model/assembly'
import { useState } from 'react'
import { restoreAssemblySelection } from '../../../data/inspections/assembly.ts'
import { Button, type ButtonProps } from '../../kit/button.tsx'
import { OutputPreviewDialog } from '../../outputs/embed/output-preview-dialog.tsx'
import { askAboutSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { type AssistantSurface, type BoardTab, useUiStore } from '../../state/ui-store.ts'
import type { AssemblyReviewRow } from './assembly-review-rows.ts'
import { MemberSources } from './member-sources.tsx'
import type { useMemberFiles } from './use-member-files.ts'
import { ReviewKeepNote, type ReviewUpdateRow, ReviewUpdateTable } from './widgets.tsx'

interface Props {
  projectId: string
  data: ProjectBoardSources
  row: AssemblyReviewRow
  saved: ReturnType<typeof useMemberFiles>
  /** What the assistant is told of the review. */
  surface: AssistantSurface
  /**
   * While the drawing is being checked it isn't called outdated, and "Open board" waits, so the
   * button doesn't turn primary on a state that may be about to change.
   */
  isCheckingDrawing: boolean
  /** Nothing can be said of any board now. */
  unavailable: boolean
}

/** What was made from one board of an assembly, and the ways to renew it. */
export function MemberUpdates({ projectId, data, row, saved, surface, isCheckingDrawing, unavailable }: Props) {
  const { sourceId, name, board, selection } = row
  const { source, hasSchematic, isCompared, report, model, drc, image, video } = saved
  /** Whether the board has to be opened for a new drawing. */
  const isOutdated = board !== null && !row.previewCurrent && !isCheckingDrawing
  // Keeps the path and not the output, so the open dialog follows the current status of the file.
  // The parent keys this component by sourceId, so another board starts without a preview.
  const [previewPath, setPreviewPath] = useState<string | null>(null)
  // The dialog closes while the sources are unavailable, or when neither output has this path any
  // longer. The path itself is kept, so the dialog comes back once the output can be found again.
  const previewed = !unavailable && [image, video].find((output) => output && output.path === previewPath)

  const openDefinition = () => {
    if (isActiveProject(projectId) && !unavailable) useUiStore.getState().openProjectFile(ASSEMBLY_MANIFEST_PATH)
  }
  const openSource = (tab: BoardTab) => {
    // A row may come without a selection; then there is no board to open.
    if (!isActiveProject(projectId) || unavailable || !selection) return
    const { assemblyBoardByProject, setAssemblyBoard, setBoardTab } = useUiStore.getState()
    // Several boards can share one design. If indoor and outdoor both come from sensor and the
    // user chose outdoor, opening sensor finds the same sourceId and leaves outdoor in place;
    // after a choice from another design, the row's own selection is stored.
    const chosen = restoreAssemblySelection(data, assemblyBoardByProject[projectId])
    if (chosen?.sourceId !== sourceId) setAssemblyBoard(selection) // else the one that the user has chosen stays
    // Comes after the board is set, so the tab opens on the right one.
    setBoardTab(tab)
  }
  const askAboutBoard = (question: string) => {
    // The manifest hash goes along with the source, so the question names the state of the
    // assembly that it was asked about.
    const details = JSON.stringify({
      board,
      sourceId,
      manifestSha256: data.manifestSha256,
      source,
      request:
        'Inspect native sources and shared ownership before proposing changes. Artifact freshness does not establish electrical compatibility.',
    })
    askAboutSurface({ projectId, label: `Review / ${name}`, details }, question)
  }

  // The props are spread last and replace the defaults. A caller that passes its own `disabled`
  // must therefore repeat the conditions from here, as "Open board" does before adding its own.
  const view = (label: string, tab: BoardTab, props?: ButtonProps) => (
    <Button size="sm" disabled={unavailable || !selection} onClick={() => openSource(tab)} {...props}>
      {label}
    </Button>
  )
  const preview = (label: string, path: string) => (
    <Button size="sm" disabled={unavailable} onClick={() => setPreviewPath(path)}>
      {label}
    </Button>
  )
  // The spread of `model` stands before the note and the actions, so the texts written here win
  // over fields of the same name; the image, video and check rows keep to the same order.
  const outputs: ReviewUpdateRow[] = [
    {
      key: 'model',
      item: '3D model',
      icon: 'cube',
      ...model,
      note: 'External component models and physical fit remain unverified.',
      actions: view('Review model', '3d'),
    },
    {
      key: 'preview',
      item: 'Board preview',
      icon: 'image',
      status: unavailable ? 'Source check unavailable' : row.status,
      warning: row.warning,
      note: source?.previewPath ? 'Saved PCB drawing · electrical checks stay separate.' : undefined,
      actions: view('Open board', 'pcb', {
        variant: isOutdated ? 'primary' : 'secondary',
        disabled: unavailable || !selection || isCheckingDrawing,
      }),
    },
  ]
  // Image and video get a row only if they exist, whereas the model and the preview are listed
  // even when there is nothing saved.
  if (image) {
    outputs.push({
      key: 'image',
      item: image.kind === 'top' ? 'Top board image' : 'Board image',
      icon: 'image',
      ...image,
      note: 'Review the saved image and its inputs; component models and appearance remain unverified.',
      actions: preview('Review image', image.path),
    })
  }
  if (video) {
    outputs.push({
      key: 'video',
      item: 'Review video',
      icon: 'play',
      ...video,
      note: 'Recorded video and model inputs only; captions, scene content and external dependencies need separate review.',
      actions: preview('Preview video', video.path),
    })
  }
  // Stands in for the whole list of outputs when the row has no board. Its button opens the
  // assembly manifest, where the source is declared.
  const withoutBoard: ReviewUpdateRow = {
    key: 'unavailable',
    item: 'Board outputs',
    icon: 'folder',
    status: row.status,
    warning: true,
    note: 'Resolve the native source to review its saved outputs.',
    actions: (
      <Button size="sm" disabled={unavailable} onClick={openDefinition}>
        Source details
      </Button>
    ),
  }
  // Shown with or without a board. The note appears only when there is a report to name, and keeps
  // a matching source apart from a passed check.
  const check: ReviewUpdateRow = {
    key: 'pcb-checks',
    item: 'PCB checks',
    icon: 'checkCircle',
    ...drc,
    note: report && `${report}. A matching source is not a passed check.`,
    actions: view('Review findings', 'drc'),
  }
  // At most one of two buttons is primary. With an outdated drawing it is "Open board", and the
  // question about the sources becomes secondary; otherwise, also without a board, the question
  // leads.
  return (
    <>
      <MemberSources
        {...{ row, source, hasSchematic, isCompared, unavailable }}
        isMainAction={!isOutdated}
        onAskAboutBoard={askAboutBoard}
        onAsk={(question) => askAboutSurface(surface, question)}
        onOpenDefinition={openDefinition}
        onOpenSchematic={() => openSource('schematic')}
      />
      <ReviewUpdateTable title="Generated outputs" rows={board ? outputs : [withoutBoard]} />
      <ReviewKeepNote />
      <ReviewUpdateTable
        title="Saved checks"
        rows={[check]}
        collapsed
        summaryStatus={drc.status}
        summaryWarning={drc.warning}
      />
      {previewed && (
        <OutputPreviewDialog
          key={`${projectId} ${previewed.path}`}
          projectId={projectId}
          output={{
            path: previewed.path,
            kind: previewed === video ? 'videos' : 'images',
            sourceId,
            sourceName: name,
          }}
          status={previewed.status}
          warning={previewed.warning}
          onClose={() => setPreviewPath(null)}
        />
      )}
    </>
  )
}

/*
 * Shows the update review for a project with one board: its sources, its generated outputs and its
 * saved checks, with a status and a way on for each row. The outer component waits for the
 * project's file list; the inner one hands that list to `useSavedFiles` and builds the rows from
 * the standings it returns. Buttons built here switch the board tab or open a preview, whose path
 * is the only state. The same states are also described to the assistant.
 */
import type { FileEntry } from '@orvenix/model/projects'
import { useState } from 'react'
import { useProject } from '../../../data/accessors/projects.ts'
import { isUnreadable, knownReason } from '../../../data/connection/http-error.ts'
import type { KeptOutputKind } from '../../../data/inspections/kept-outputs.ts'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Loading } from '../../kit/feedback/loading.tsx'
import { OutputPreviewDialog } from '../../outputs/embed/output-preview-dialog.tsx'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { type BoardTab, useUiStore } from '../../state/ui-store.ts'
import { KeepSavedOutput } from './keep-saved-output.tsx'
import { SingleBoardSources } from './single-board-sources.tsx'
import type { PcbOutputStanding } from './single-board-status.ts'
import { UpdatesPage } from './updates-page.tsx'
import { useSavedFiles } from './use-saved-files.ts'
import { ReviewKeepNote, type ReviewUpdateRow, ReviewUpdateTable } from './widgets.tsx'

interface Props {
  projectId: string
  /** Whether the project is known to have one board. */
  scopeReady: boolean
  /** Called when the user has everything looked at again. */
  onRecheck: () => void
}

/** What was made from the project's one board, and whether it still belongs to it. */
export function SingleBoardUpdates(props: Props) {
  const project = useProject(props.projectId)
  const { data, error, refetch } = project
  if (isUnreadable(project)) {
    return (
      <LoadError title="Could not load project updates" reason={knownReason(error)} onRetry={() => void refetch()} />
    )
  }
  // Mounted only once the files are known, so the hooks in `Updates` run with a real list and in
  // the same order on each render.
  return data ? <Updates {...props} files={data.files} /> : <Loading />
}

function Updates({ projectId, scopeReady, onRecheck, files }: Props & { files: readonly FileEntry[] }) {
  const saved = useSavedFiles(projectId, files, scopeReady)
  // Holds the path, not the output itself, so that an open dialog follows the current status of
  // its file.
  const [previewPath, setPreviewPath] = useState<string | null>(null)
  const { hasPcb, hasSchematic, drawing, model, image, video, enclosure, drc, erc } = saved

  // 'artifact-changed' is left out: such a file is no longer what the PCB produced, so the note in
  // its row would be untrue.
  const isDrawnFromPcb = drawing.state === 'matches-source' || drawing.state === 'source-changed'

  // One object serves both the registration and the questions asked from the sources section, so
  // the assistant gets the same facts either way. Without a video, JSON.stringify drops
  // `savedVideo`, while a missing image is written as null. The fixed `sourceComparison` tells
  // that fresh outputs do not prove that schematic and PCB agree.
  const surface = {
    projectId,
    label: 'Review / Updates',
    priority: 10,
    details: JSON.stringify({
      sourceReady: scopeReady,
      nativePcb: hasPcb,
      nativeSchematic: hasSchematic,
      savedPreview: drawing.state,
      savedModel: model.state,
      savedChecks: drc.state,
      savedVideo: video?.state,
      savedImage: image ? { path: image.path, status: image.status } : null,
      sourceComparison: 'not established by artifact freshness',
    }),
  }
  useAssistantSurface(surface)

  // The caller is told first, then the saved files are asked again; neither is waited for.
  const recheck = () => {
    onRecheck()
    saved.recheck()
  }
  // Reads the store at the click instead of subscribing to it, so this helper gives the page no
  // further reason to render.
  const open = (label: string, tab: BoardTab, disabled = false) => (
    <Button size="sm" disabled={disabled} onClick={() => useUiStore.getState().setBoardTab(tab)}>
      {label}
    </Button>
  )
  // The user may have switched projects between render and click; then nothing opens.
  const preview = (label: string, path: string) => (
    <Button size="sm" disabled={!scopeReady} onClick={() => isActiveProject(projectId) && setPreviewPath(path)}>
      {label}
    </Button>
  )
  /** For what the views make anew by themselves. */
  const renew = (
    { isWithoutSource, mayBeKept }: PcbOutputStanding,
    kind: KeptOutputKind,
    label: string,
    tab: BoardTab,
  ) => (
    <>
      <KeepSavedOutput {...{ projectId, kind }} eligible={scopeReady && mayBeKept} />
      {isWithoutSource ? open('Open project files', 'files', !scopeReady) : open(label, tab, !scopeReady)}
    </>
  )

  // Model and drawing are listed even when not generated, so that there is a way to the view that
  // makes them. The spread brings status and warning into the row. `renew` leads to the project
  // files instead when the PCB is missing, and offers keeping only if the scope is known and
  // `mayBeKept` holds.
  const outputs: ReviewUpdateRow[] = [
    {
      key: 'Board 3D model',
      item: '3D model',
      icon: 'cube',
      ...model,
      note: 'Component dependencies and fit are unverified.',
      details: 'External component models and physical fit are not verified.',
      actions: renew(model, 'board-model', 'Open model', '3d'),
    },
    {
      key: 'PCB preview',
      item: 'PCB preview',
      icon: 'image',
      ...drawing,
      note: isDrawnFromPcb ? 'Drawing generated from the saved PCB.' : undefined,
      details: 'Updates the drawing from the saved PCB. Electrical checks stay separate.',
      actions: renew(drawing, 'pcb-preview', 'Open board', 'pcb'),
    },
  ]
  // Listed only if one is saved. Its button opens a preview and, unlike the rows above, it offers
  // no keeping.
  if (image) {
    outputs.push({
      key: 'Board image',
      item: 'Board image',
      icon: 'image',
      ...image,
      note: 'Review the saved inputs before updating.',
      details: 'Review the saved image and its inputs. Component models and appearance remain unverified.',
      actions: preview('Preview image', image.path),
    })
  }
  if (video) {
    outputs.push({
      key: 'Product video',
      item: 'Review video',
      icon: 'play',
      ...video,
      note: 'Recorded inputs only; review the saved scene before sharing.',
      details:
        'Checks recorded model inputs and video bytes, including the PCB source of a tracked board model. Captions, newly added scene content and external model dependencies need separate review. Your saved video stays until you choose Make video.',
      actions: preview('Preview video', video.path),
    })
  }
  // `enclosure` is false without a saved case. Its button does not wait for `scopeReady`, unlike
  // those of the other outputs.
  if (enclosure) {
    outputs.push({
      key: 'Generated enclosure',
      item: 'Generated enclosure',
      icon: 'cube',
      ...enclosure,
      note: 'Review the saved inputs before updating.',
      details: 'Review dimensions and fit before deliberately regenerating the case.',
      actions: open('Review enclosure', 'cad'),
    })
  }
  // Both rows lead to the same tab. Their own warnings speak of outdated or missing sources; a
  // failed DRC reaches the table through `hasFindings`.
  const checks: ReviewUpdateRow[] = [
    {
      key: 'PCB checks',
      item: 'PCB checks',
      icon: 'checkCircle',
      ...drc,
      note: 'Source freshness and check findings are separate.',
      details: 'Matching source is not a pass. Review findings, ERC and schematic parity separately.',
      actions: open('Open checks', 'drc'),
    },
    {
      key: 'Schematic checks',
      item: 'Schematic checks',
      icon: 'schematic',
      ...erc,
      note: 'Source freshness and check findings are separate.',
      details:
        'Re-run ERC against the current saved schematic when needed. This checks electrical rules; it does not synchronize the schematic with the PCB.',
      actions: open('Open checks', 'drc'),
    },
  ]
  // Looked up anew on each render: if the file disappears or the scope is no longer known, the
  // dialog goes away without having been closed. The path stays in state, so the dialog comes back
  // together with the file. A null path matches no output.
  const previewed = scopeReady && [image, video].find((output) => output && output.path === previewPath)

  // The checks are passed as `collapsed`, so their summary has to carry the warning of either row
  // as well as the findings. For a video the dialog prefers `inPreview`, which is not replaced by
  // the checking text during a recheck. Comparing with `video` by identity works because
  // `previewed` is one of those very objects. The key gives each project and path a fresh dialog.
  return (
    <UpdatesPage
      scope={<b className="font-medium text-fg">Main board</b>}
      onRecheck={recheck}
      actions={
        <Button variant="ghost" size="sm" onClick={() => useUiStore.getState().setBoardTab('renders')}>
          <Icon name="library" width={16} height={16} aria-hidden />
          Browse all saved outputs
        </Button>
      }
    >
      <SingleBoardSources
        {...{ projectId, hasPcb, hasSchematic }}
        isCompared={saved.isCompared}
        onAsk={(question) => askAboutSurface(surface, question)}
      />
      <ReviewUpdateTable title="Generated outputs" rows={outputs} />
      <ReviewUpdateTable
        title="Saved checks"
        rows={checks}
        collapsed
        summaryStatus={saved.hasFindings ? 'Findings need review' : 'PCB & schematic'}
        summaryWarning={saved.hasFindings || drc.warning || erc.warning}
      />
      <ReviewKeepNote />
      {previewed && (
        <OutputPreviewDialog
          key={`${projectId} ${previewed.path}`}
          projectId={projectId}
          output={{ path: previewed.path, kind: previewed === video ? 'videos' : 'images' }}
          status={(previewed === video && video.inPreview) || previewed.status}
          warning={previewed.warning}
          onClose={() => setPreviewPath(null)}
        />
      )}
    </UpdatesPage>
  )
}

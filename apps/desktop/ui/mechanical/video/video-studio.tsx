/*
 * Brings together what is known about one board's video and hands it to `ProductVideoPanel`, which
 * displays it. The project's file list yields the model, the poster and the saved videos, while
 * the job activity and the component's own tool run tell what is under way. The settings live
 * here, so that the panel, the assistant and `makeVideo` work with the same ones. When a run has
 * ended the project is fetched again, and the new files reach the panel through the same list.
 */
import { directoryPrefix } from '@orvenix/common/project-paths'
import { BOARD_MODEL_PATH, PCB_PATH } from '@orvenix/model/project-files'
import { PRODUCT_VIDEO_POSTER_PATH } from '@orvenix/model/receipts'
import { type ReactNode, useState } from 'react'
import { type ProjectJobRow, useModelOutputActivity } from '../../../data/accessors/jobs.ts'
import { useProject } from '../../../data/accessors/projects.ts'
import { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { boardArguments, boardPath, type BoardRef } from '../../../data/connection/board-ref.ts'
import { toolFailure } from '../../../data/inspections/tool-reply.ts'
import { AutomaticPreviewStatus } from '../../drawings/embed/automatic-preview-status.tsx'
import { basename } from '../../kit/file-kinds.ts'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { useFileDownload } from '../../widgets/use-file-download.ts'
import { useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ModelCanvas } from '../embed/model-canvas.tsx'
import { ProductVideoPanel } from './product-video-panel.tsx'
import { DEFAULT_FORM, savedVideos } from './video.ts'

interface Props {
  /** What the screen is called, and whose outputs it shows. */
  heading: ReactNode
  board: BoardRef
  /** The member's PCB, as the user has seen it. */
  sourceSha256?: string | undefined
  /** Whether it is certain which board is meant. */
  isCertain: boolean
  isChecking: boolean
}

/** Makes and shows the product video of one board. */
export function VideoStudio({ heading, board, sourceSha256, isCertain, isChecking }: Props) {
  // `selection` decides between two ways through this component: which tool makes the video, how
  // downloads are named, and whether the model preview gets a selection source and a way to the 3D
  // tab.
  const { projectId, directory, selection } = board
  const [form, setForm] = useState(DEFAULT_FORM)
  const project = useProject(projectId)
  const activity = useModelOutputActivity(projectId, selection)
  const download = useFileDownload(projectId)
  const { run, state } = useRunTool()
  // Until the project has loaded the list is empty, so there is no model and no video, and
  // `canGenerate` is false.
  const files = project.data?.files ?? []
  const fileAt = (path: string) => files.find((file) => file.path === boardPath(board, path))

  const glb = fileAt(BOARD_MODEL_PATH)
  const videos = savedVideos(files, directoryPrefix(directory))
  const exporting = activity.model !== undefined
  // Either source is enough: `state` covers the run started here, `activity` a video job that is
  // reported for the board without it.
  const making = state.status === 'running' || activity.video !== undefined
  const canGenerate = isCertain && fileAt(PCB_PATH) !== undefined

  // `JSON.stringify` leaves out keys that are undefined, so without a saved model the details have
  // no `model` at all.
  useAssistantSurface({
    projectId,
    label: 'Outputs / Models & video',
    priority: 10,
    details: JSON.stringify({
      board: selection,
      sourceSha256,
      model: glb?.path,
      videos: videos.map(({ path }) => path),
      videoSettings: form,
      sourceReady: canGenerate,
      exportingModel: exporting,
      makingVideo: making,
    }),
  })

  async function makeVideo() {
    // Checked again at the moment of the call. Before `activity.ready` an export under way could
    // go unnoticed, and after a switch to another project a late click must not start work in this
    // one.
    if (!activity.ready || exporting || making || !canGenerate || !isActiveProject(projectId)) return
    // A selected board is named by its arguments, together with the hash of the PCB the user has
    // seen. Otherwise the project alone is named, with the three formats that `savedVideos`
    // recognises. The settings are spread, so `durationSec` and the others are arguments at the
    // top level.
    if (selection) {
      await run('render_product_video', { ...boardArguments(board), expectedSourceSha256: sourceSha256, ...form })
    } else await run('video', { projectId, ...form, formats: ['mp4', 'webm', 'gif'] })
    await project.refetch()
  }

  // A failed refetch leaves earlier data in place, and then the studio stays on screen.
  if (project.isError && !project.data)
    return <LoadError title="Could not load 3D export" onRetry={() => void project.refetch()} />
  // A run can be 'done' and still carry a failure, so `hasMade` needs both checks.
  return (
    <ProductVideoPanel
      projectId={projectId}
      heading={heading}
      glb={glb}
      videos={videos}
      poster={fileAt(PRODUCT_VIDEO_POSTER_PATH)}
      form={form}
      onForm={setForm}
      exporting={exporting}
      making={making}
      videoJob={activity.video}
      canGenerate={canGenerate}
      checkingSources={isChecking}
      activityReady={activity.ready}
      activityStatus={
        activity.isError ? (
          <LoadError title="Could not check export tasks" onRetry={() => void activity.refetch()} />
        ) : (
          !activity.ready && <p role="status">Checking export tasks…</p>
        )
      }
      modelStatus={<AutomaticPreviewStatus kind="model" board={board} enabled={isCertain} />}
      modelPreview={
        glb && (
          <ModelCanvas
            projectId={projectId}
            path={glb.path}
            selectionSource={selection ? undefined : { projectId, enabled: isCertain }}
          />
        )
      }
      exportNote={noteOf(activity.model)}
      exportError={download.failure && `Could not download ${basename(download.failure.path)}. Try again.`}
      makeError={toolFailure(state)}
      hasMade={state.status === 'done' && !toolFailure(state)}
      onPreviewGlb={!selection ? () => useUiStore.getState().setBoardTab('3d') : undefined}
      downloading={download.path}
      // All members call their files the same.
      onDownload={(path) => void download.download(path, selection && `${selection.sourceId}-${basename(path)}`)}
      onOpenVideoFile={(path) => isActiveProject(projectId) && useUiStore.getState().openProjectFile(path)}
      onMakeVideo={() => void makeVideo()}
    />
  )
}

/** What a job is at, and how far it has come. */
function noteOf(job: ProjectJobRow | undefined): string | undefined {
  // An undefined result means that no note is shown, also for a job whose note is empty.
  if (!job?.note) return undefined
  // Rounded down, so 0.995 reads 99 % and 100 % appears only at 1. A progress of 0 shows the note
  // alone.
  return job.progress ? `${job.note} · ${Math.floor(job.progress * 100)} %` : job.note
}

/*
 * Decides which board source the video studio works on, and shows the studio only while that
 * choice fits the loaded sources. One hook supplies the sources, the chosen row and the board,
 * from which the heading and the check are derived. The heading goes into the studio or above a
 * message, so that in an assembly another source can be chosen in either case.
 */
import { ASSEMBLY_MANIFEST_PATH } from '@orvenix/model/assembly'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { PageHead } from '../../kit/page-head.tsx'
import { useOutputSource } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { SourceSelect } from '../../widgets/source-select.tsx'
import { ReadError } from '../../widgets/read-error.tsx'
import { VideoStudio } from './video-studio.tsx'

/** The models and videos of a project, for one of its boards at a time. */
export function ModelsAndVideo({ projectId }: { projectId: string }) {
  const source = useOutputSource(projectId)
  const { sources, data, assembly, row, board, ready, choose } = source
  const heading = (
    <div className="grid gap-2">
      <PageHead
        title="Models & video"
        text={assembly && 'Create outputs for one board source. Assembly position and fit stay separate.'}
      />
      {assembly && data && (
        <SourceSelect
          aria-label="Board source for models and video"
          sources={data.sources}
          value={source.sourceId}
          disabled={sources.isFetching}
          onChoose={choose}
        />
      )}
    </div>
  )
  // Without an assembly, loaded data is enough. With one, the selection must carry the hash of the
  // manifest as it is now, and the row that of a PCB: a choice made under manifest A no longer
  // counts once the data tells of manifest B.
  const isUsable =
    data && (!assembly || (board.selection?.manifestSha256 === data.manifestSha256 && row?.pcbSha256 !== undefined))
  // The key holds the whole board, so another board or selection mounts a new studio, and no state
  // of the last one is carried over.
  return (
    <div className="zq-page h-full">
      {isUsable ? (
        <VideoStudio
          key={JSON.stringify(board)}
          heading={heading}
          board={board}
          sourceSha256={row?.pcbSha256}
          isCertain={ready}
          isChecking={sources.isFetching}
        />
      ) : (
        <>
          {heading}
          {unusable()}
        </>
      )}
    </div>
  )

  // The order matters: first a failure that left no data, then data still to come, then data that
  // doesn't fit. A failed recheck with older data at hand gets to the last case, whose text tells
  // of the failure.
  function unusable() {
    if (!data && sources.isError) {
      return <ReadError title="Board sources could not be verified" query={sources} />
    }
    if (!data) {
      return (
        <p role="status" className="mt-4 flex items-center gap-2">
          <Spinner aria-hidden />
          Checking sources…
        </p>
      )
    }
    // An available row can be chosen again to renew its selection. For others, the sources are
    // asked for anew.
    return (
      <EmptyState
        title="Select an available board source"
        action={
          <div className="zq-actions pt-2">
            {row?.status === 'available' ? (
              <Button onClick={() => choose(row.source.id)}>Select source again</Button>
            ) : (
              <Button onClick={() => void sources.refetch()}>Recheck sources</Button>
            )}
            <Button variant="ghost" onClick={() => useUiStore.getState().openProjectFile(ASSEMBLY_MANIFEST_PATH)}>
              Review source files
            </Button>
          </div>
        }
      >
        {sources.isError
          ? 'Board sources could not be verified. Recheck before creating outputs.'
          : 'Missing or changed source definitions must be resolved before generation.'}
      </EmptyState>
    )
  }
}

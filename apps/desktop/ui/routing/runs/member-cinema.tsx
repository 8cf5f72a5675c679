/*
 * Shows the routing of the board source chosen in an assembly. useOutputSource supplies the
 * sources, the chosen row and the way to choose; once the row is available and belongs to the
 * current manifest, ProjectCinema takes over with that board. Otherwise a notice offers to choose
 * or check again. The same description of the board serves the assistant in the background and the
 * ask button.
 */
import { directoryPrefix } from '@orvenix/common/project-paths'
import { ASSEMBLY_MANIFEST_PATH } from '@orvenix/model/assembly'
import { certain } from '../../../data/accessors/certain.ts'
import { Button } from '../../kit/button.tsx'
import { AskButton } from '../../kit/bars/ask-button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { useBoardWork } from '../../state/board-work.ts'
import { isActiveProject, type OutputSource, useOutputSource } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { SourceSelect } from '../../widgets/source-select.tsx'
import { ProjectCinema } from './project-cinema.tsx'

interface Props {
  projectId: string
  /** Whether the view stands on the canvas, in whose bar the board is chosen. */
  canvas: boolean
}

const INSTRUCTION =
  'Routing applies to the selected source, shared by its declared physical instances. Connections and electrical parity remain unverified.'
const QUESTION =
  'Review this board’s saved source and routing needs. Explain the remaining connections and router settings before proposing a candidate.'

/** The routing of one member board of an assembly, and the choice which one. */
export function MemberCinema({ projectId, canvas }: Props) {
  const source = useOutputSource(projectId)
  const { sources, data, row, ready, choose } = source
  const { directory, selection: board } = source.board
  // While work on a board is going on, the source can't be changed here.
  const isBusy = useBoardWork((work) => work.isBusy)
  // Passed on as the view's standing surface and again when the user asks, so both describe the
  // same board and the same readiness.
  const surface = {
    projectId,
    label: 'Routing / Board source',
    priority: 5,
    details: JSON.stringify({ board, source: row?.source, ready, instruction: INSTRUCTION }),
  }
  useAssistantSurface(surface)

  const openPcb = () => {
    // Nothing happens without a selection, or when the view's project is no longer the active one.
    if (!board || !isActiveProject(projectId)) return
    // The source is chosen before the tab changes, so the PCB tab opens on the board that was
    // being routed.
    choose(board.sourceId)
    useUiStore.getState().setBoardTab('pcb')
  }
  // Compares the manifest that the selection was made from with the one now loaded. With both
  // missing this is true as well, which is why the condition below also asks for the board itself.
  // The hash in ProjectCinema's key makes a changed manifest mount a new view even for the same
  // sourceId.
  const isCurrent = board?.manifestSha256 === data?.manifestSha256
  return (
    <div className="flex h-full flex-col">
      {!canvas && (
        <div className="flex flex-none items-center gap-2 border-b border-line px-3 py-1.5">
          <SourceSelect
            size="sm"
            aria-label="Board source for routing"
            label={null}
            sources={data?.sources ?? []}
            value={source.sourceId}
            unavailable="source unavailable"
            missing={null}
            disabled={isBusy || !certain(sources)}
            onChoose={choose}
          />
          <AskButton about="Ask about routing this board" onClick={() => askAboutSurface(surface, QUESTION)} />
        </div>
      )}
      <div className="min-h-0 flex-1">
        {board && isCurrent && row?.status === 'available' && row.pcbSha256 ? (
          <ProjectCinema
            key={`${board.sourceId} ${board.manifestSha256}`}
            projectId={projectId}
            scopeReady={ready}
            board={board}
            prefix={directoryPrefix(directory)}
            sourceSha256={row.pcbSha256}
            sourceName={row.source.name}
            onOpenPcb={openPcb}
            canvas={canvas}
          />
        ) : (
          <NoSource source={source} />
        )}
      </div>
    </div>
  )
}

function NoSource({ source: { sources, row, choose, data } }: { source: OutputSource }) {
  // An available row can still end up here when the selection stems from an earlier manifest.
  // Choosing the same source again is then enough; in the other cases the sources have to be
  // fetched anew.
  const canChoose = row?.status === 'available' && data !== undefined
  return (
    <EmptyState
      icon="pcb"
      title="Choose an available board source"
      action={
        <div className="mt-2 flex gap-2">
          {canChoose ? (
            <Button onClick={() => choose(row.source.id)}>Select source again</Button>
          ) : (
            <Button onClick={() => void sources.refetch()}>Recheck sources</Button>
          )}
          <Button onClick={() => useUiStore.getState().openProjectFile(ASSEMBLY_MANIFEST_PATH)}>
            Review source files
          </Button>
        </div>
      }
    >
      Missing or changed source definitions must be resolved before creating a routing candidate.
    </EmptyState>
  )
}

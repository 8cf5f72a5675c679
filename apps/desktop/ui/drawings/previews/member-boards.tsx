import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { useState } from 'react'
import { useBoardSources } from '../../../data/accessors/projects.ts'
import {
  availableSource,
  captureAssemblySelection,
  restoreAssemblySelection,
} from '../../../data/inspections/assembly.ts'
import { EmptyState } from '../../kit/empty-state.tsx'
import { Select } from '../../kit/field.tsx'
import { LoadError } from '../../kit/load-error.tsx'
import { Segment } from '../../kit/segment.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { BoardPreview } from '../embed/board-preview.tsx'
import { Loading } from './loading.tsx'
import { MemberSchematic } from './member-schematic.tsx'

const MODES = [
  { id: 'pcb', label: '2D' },
  { id: 'layers', label: 'Layers' },
  { id: 'schematic', label: 'Schematic' },
] as const

/** The boards of a project, one at a time. */
export function MemberBoards({ projectId }: { projectId: string }) {
  const boards = useBoardSources(projectId)
  const saved = useUiStore((ui) => ui.assemblyBoardByProject[projectId])
  const [mode, setMode] = useState<(typeof MODES)[number]['id']>('pcb')
  const { data, isFetching, isError } = boards
  if (!data) {
    if (!isError) return <Loading />
    return <LoadError title="Could not inspect board source" onRetry={() => void boards.refetch()} />
  }
  const isCertain = !isFetching && !isError
  if (data.mode === 'single') return <BoardPreview projectId={projectId} mode="pcb" enabled={isCertain} />

  const instances = data.assembly?.instances ?? []
  const chosen = restoreAssemblySelection(data, saved) ?? firstAvailable(data)
  const directory = chosen && availableSource(data, chosen.sourceId)?.source.directory
  const choose = (instanceId: string) => {
    const selection = captureAssemblySelection(data, instanceId)
    if (selection) useUiStore.getState().setAssemblyBoard(selection)
  }
  const tools = (
    <div className="zq-float zq-toolbar">
      <Select aria-label="Board" value={chosen?.instanceId ?? ''} onChange={({ target }) => choose(target.value)}>
        {instances.map(({ id, name, sourceId }) => (
          <option key={id} value={id} disabled={!availableSource(data, sourceId)}>
            {name}
          </option>
        ))}
      </Select>
      <hr />
      <Segment label="View" options={MODES} value={mode} onChange={setMode} />
    </div>
  )
  if (!chosen || !directory) {
    return (
      <EmptyState icon="pcb" title="No board to show yet">
        The files of this project’s boards are missing.
      </EmptyState>
    )
  }
  const { sourceId, manifestSha256 } = chosen
  const board = { sourceId, manifestSha256 }
  const shown = { projectId, directory, board, tools, enabled: isCertain }
  return mode === 'schematic' ? (
    <MemberSchematic key={`${sourceId} ${manifestSha256}`} {...shown} />
  ) : (
    <BoardPreview mode={mode} {...shown} />
  )
}

function firstAvailable(boards: ProjectBoardSources) {
  const instance = boards.assembly?.instances.find(({ sourceId }) => availableSource(boards, sourceId))
  return instance ? captureAssemblySelection(boards, instance.id) : null
}

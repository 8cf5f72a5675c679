import { directoryPrefix } from '@orvenix/common/project-paths'
import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { openInKicad, PCB_PATH } from '@orvenix/model/project-files'
import { useBoardSources, useProject } from '../../data/accessors/projects.ts'
import { Icon } from '../kit/icon.tsx'

interface Props {
  projectId: string
  /** Without one, the board at the project's root. */
  board: BoardSourceSelection | undefined
}

/** Why a board should not be saved here now: KiCad has it open, and would undo that. Undefined when it hasn’t. */
export function useOpenInKicad({ projectId, board }: Props): string | undefined {
  const project = useProject(projectId)
  const sources = useBoardSources(projectId)
  const member = board && sources.data?.sources.find(({ source }) => source.id === board.sourceId)?.source
  const prefix = member?.location === 'project' ? directoryPrefix(member.directory) : ''
  return openInKicad([prefix + PCB_PATH], project.data?.files.map(({ path }) => path) ?? [])
}

/** Stands where a board is about to be saved, or was just saved. */
export function OpenInKicad(props: Props) {
  const warning = useOpenInKicad(props)
  return (
    warning && (
      <p role="status" className="flex gap-2 text-sm text-warning">
        <Icon name="warning" width={16} height={16} className="mt-0.5 flex-none" aria-hidden />
        {warning}
      </p>
    )
  )
}

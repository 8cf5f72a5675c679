import { useEffect, useMemo } from 'react'
import { useMechanicalCore } from '../../../data/accessors/mechanical.ts'
import { useBoardSources } from '../../../data/accessors/projects.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { designerBoardId } from '../assembly/designer-boards.ts'
import { createWorkspace, type Workspace } from './workspace.ts'

/** The mechanical workspace of a project, open for as long as the caller is shown. */
export function useWorkspace(projectId: string, hasDesigner: boolean): Workspace {
  const core = useMechanicalCore()
  const withCase = useUiStore((ui) => !ui.canvasMode || !hasDesigner) // else the designer knows about its case
  const workspace = useMemo(
    () => createWorkspace({ core, projectId, withCase, hasDesigner }),
    [core, projectId, withCase, hasDesigner],
  )
  useEffect(() => {
    const { session } = workspace
    void session.open()
    return session.close
  }, [workspace])
  const boards = useBoardSources(projectId).data?.sources
  useEffect(() => {
    workspace.nameBoards(new Map(boards?.map(({ pcbPath = '', source }) => [designerBoardId(pcbPath), source.name])))
  }, [workspace, boards])
  return workspace
}

import { BOARD_MODEL_PATH } from '@orvenix/model/project-files'
import { acceptedResult } from '../../../data/inspections/tool-reply.ts'
import { offerDownload } from '../../kit/download.ts'
import { type MechanicalItem, mechanicalItem } from '../assembly/assembly-items.ts'
import type { AssemblySession } from '../assembly/assembly-session.ts'
import { boardHeight, readCaseStatus } from '../assembly/case-status.ts'

// What the workspace has done to the project's board and case.

const UNFINISHED = 'PCB model generation did not finish.'

/** Has a detailed model of the saved board made, which takes the place of all boards in the assembly. */
export const generateDetailedBoard = (session: AssemblySession): Promise<void> =>
  session.perform('Generating detailed PCB model…', async () => {
    const { core, projectId, signal, view } = session
    acceptedResult(await session.runTool('render_glb', {}, UNFINISHED), UNFINISHED)
    if (signal.aborted) return
    const file = await core.readFileBlob(projectId, BOARD_MODEL_PATH)
    const data = await file.arrayBuffer()
    const { items, status } = view.getState()
    const board = items.find(({ kind }) => kind === 'board')
    const item: MechanicalItem = {
      ...mechanicalItem(BOARD_MODEL_PATH, 'board', 'PCB model'),
      position: [0, 0, boardHeight(status)],
      ...(board && {
        position: board.position,
        rotation: board.rotation,
        scale: board.scale,
        visible: board.visible,
      }),
    }
    await session.scene()?.validate({ item, data })
    if (signal.aborted) return
    session.bytes.set(item.path, data)
    session.commit([...view.getState().items.filter(({ kind }) => kind !== 'board'), item])
  })

/** Looks whether the case fits the board as it is now. What was known before stays when that fails. */
export const checkAlignment = (session: AssemblySession): Promise<void> =>
  session.perform('Checking board alignment…', async () => {
    const { core, projectId, signal } = session
    const status = readCaseStatus(await core.callTool('cad_enclosure', { projectId, action: 'check' }))
    if (!signal.aborted) session.setStatus(status)
  })

/** Offers a file of the project to the user. */
export const downloadCaseFile = (session: AssemblySession, path: string): Promise<void> =>
  session.perform('Preparing download…', async () => {
    const file = await session.core.readFileBlob(session.projectId, path)
    if (!session.signal.aborted) offerDownload(file, path.slice(path.lastIndexOf('/') + 1))
  })

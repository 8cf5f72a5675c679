import { PcbInspection, PcbInspectionQuery } from '@orvenix/model/pcb-inspection'
import { inspectBoard } from '../board/pcb/inspection.ts'
import { savedPcb } from './saved-pcb.ts'
import { defineTool } from './tool.ts'

export const pcbInspect = defineTool({
  name: 'pcb_inspect',
  toolset: 'pcb',
  title: 'Inspect the PCB',
  description:
    'Lists the parts of the saved PCB with their places, and the lines of its outline, in board millimetres.',
  args: PcbInspectionQuery,
  answer: PcbInspection,
  readOnly: true,
  async run(query, { board }) {
    const { scene, sha256 } = await savedPcb(board)
    return inspectBoard(scene, sha256, query)
  },
})

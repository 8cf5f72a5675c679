import { PcbInspection, PcbInspectionQuery } from '@orvenix/model/pcb-inspection'
import { inWorker } from '../../heavy/in-worker.ts'
import { expectedPcb } from '../../design/saved-pcb.ts'
import { defineTool } from '../tool.ts'

export const pcbInspect = defineTool({
  name: 'pcb_inspect',
  toolset: 'pcb',
  title: 'Inspect the PCB',
  description:
    'Lists the parts of the saved PCB with their places, and the lines of its outline, in board millimetres.',
  args: PcbInspectionQuery,
  answer: PcbInspection,
  readOnly: true,
  async run(query, { board, signal }) {
    const { data, sha256 } = await expectedPcb(board)
    return inWorker('inspectBoard', { data, sha256, query }, signal, { leaves: data })
  },
})

import { PcbInspection, PcbInspectionQuery } from '@orvenix/model/pcb-inspection'
import { inWorker } from '../../heavy/in-worker.ts'
import { expectedPcb } from '../../design/saved-pcb.ts'
import { defineTool } from '../tool.ts'

const mm = (value: number) => Math.round(value * 1000) / 1000

export const pcbInspect = defineTool({
  name: 'pcb_inspect',
  toolset: 'pcb',
  title: 'Inspect the PCB',
  description:
    'Lists the parts of the saved PCB with their places, and the lines of its outline, in board millimetres. "design_inspect" also tells their pins and nets.',
  args: PcbInspectionQuery,
  answer: PcbInspection,
  forAgents({ results: { components, board_geometry: edges } }, { args: { references = [] } }) {
    const parts = components?.rows ?? []
    const missing = references.filter((ref) => !parts.some((part) => part.ref === ref))
    const left = (components?.total ?? 0) - parts.length
    return [
      ...parts.map(({ ref, value, footprint, x, y, rotation, flipped, locked }) =>
        [ref, value, footprint, flipped ? 'back' : 'front', `${mm(x)}, ${mm(y)}, ${mm(rotation)}°`, locked && 'locked']
          .filter(Boolean)
          .join(' | '),
      ),
      ...(components?.truncated ? [`And ${left} more.`] : []),
      ...missing.map((ref) => `This board has no part ${ref}.`),
      ...(edges?.rows ?? []).map(
        // Of all but straight lines, it knows the room that they take.
        ({ kind, start, end }) =>
          `edge: ${kind} ${kind === 'segment' ? 'from' : 'within'} ${mm(start.x)}, ${mm(start.y)} to ${mm(end.x)}, ${mm(end.y)}`,
      ),
      ...(edges?.truncated ? [`And ${edges.total - edges.returned} more lines of the edge.`] : []),
    ].join('\n')
  },
  readOnly: true,
  async run(query, { board, signal }) {
    const { data, sha256 } = await expectedPcb(board)
    return inWorker('inspectBoard', { data, sha256, query }, signal, { leaves: data })
  },
})

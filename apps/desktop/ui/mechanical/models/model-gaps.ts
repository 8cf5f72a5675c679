import type { PcbModelGap } from '@orvenix/model/pcb-display'
import { basename } from '../../kit/file-kinds.ts'
import type { PcbDisplayModel } from './pcb-model-cache.ts'

const HINTS: Record<PcbModelGap['reason'], string> = {
  unassigned: 'Assign a model in the PCB footprint, then refresh.',
  hidden: 'Enable the footprint’s 3D model in KiCad, then refresh.',
  'not-loaded':
    'Check the model file and KiCad library path, then refresh. A linked filename alone does not supply geometry.',
  partial: 'Some linked models did not load. Check every model file in this footprint, then refresh.',
}

/** A pad or a jumper of solder, which has no body of its own. */
const isBarePad = ({ footprint, reason }: PcbModelGap): boolean =>
  reason === 'unassigned' && /(^|:)TestPoint_Pad_|SolderJumper/i.test(footprint)

/** What to do about a part that the model lacks. */
export const gapHint = (gap: PcbModelGap): string =>
  isBarePad(gap)
    ? 'No separate body is assigned to this pad. Check solder height and probe or jumper access.'
    : HINTS[gap.reason]

/** First what should have a body, last what probably needs none. */
export const sortedGaps = (gaps: readonly PcbModelGap[]): PcbModelGap[] =>
  gaps.toSorted((one, other) => weight(one) - weight(other))

const weight = (gap: PcbModelGap): number => (isBarePad(gap) ? 2 : Number(gap.reason === 'unassigned'))

/** What boards and their parts are shown by. Their fit is judged by it. */
export const geometryName = (models: readonly PcbDisplayModel[]): string =>
  models.some(({ coverage: { total, loaded } }) => total > 0 && loaded === 0)
    ? 'Plain bodies · sizes estimated'
    : 'KiCad 3D geometry'

export function coverageText(models: readonly PcbDisplayModel[]): string {
  const sum = (part: 'total' | 'loaded') => models.reduce((parts, { coverage }) => parts + coverage[part], 0)
  return sum('total') === 0
    ? 'Board geometry loaded · no component bodies required'
    : `${sum('loaded')} / ${sum('total')} component models loaded · dimensions in mm`
}

/** The name of the file in which a board's shape is saved. */
export const stlName = (boardPath: string, isPartial: boolean): string =>
  basename(boardPath).replace(/\.kicad_pcb$/i, isPartial ? '-partial.stl' : '.stl')

import { child, children } from '@orvenix/common/kicad/tree'
import type { PcbModelGap } from '@orvenix/model/pcb-display'
import { isFitted, nodeName } from '../board/draw/bodies.ts'
import { plainText } from '../board/read.ts'
import type { BoardPart, BoardScene } from '../board/pcb/scene.ts'

/** The 3D models that a part names in its footprint. */
export interface PartModels {
  ref: string
  footprint: string
  files: string[]
  /** How many of them KiCad would show. */
  shown: number
}

const modelsOf = ({ node }: BoardPart) => children(node, 'model')
const isHidden = (model: ReturnType<typeof modelsOf>[number]) =>
  model.includes('hide') || child(model, 'hide')?.[1] === 'yes'

/** For every part that belongs on the board. */
export const partModels = ({ parts }: BoardScene): PartModels[] =>
  parts.filter(isFitted).map((part) => {
    const models = modelsOf(part)
    return {
      ref: nodeName(part),
      footprint: part.footprint,
      files: models.map((model) => plainText(model[1]).replace(/^.*[\\/]/, '')),
      shown: models.filter((model) => !isHidden(model)).length,
    }
  })

/** The parts that KiCad could give no shape, by what it said. */
export function missingModels(said: string): string[] {
  const missing = [...said.matchAll(/^Could not add 3D model (?:for|to) (.+)\.$/gm)]
  return [...new Set(missing.map(([, ref = '']) => ref))]
}

/** Why a part isn't shown as its designer meant it. `real` says whether some of its models were found. */
export function modelGap({ ref, footprint, files, shown }: PartModels, real: boolean): PcbModelGap {
  const reason = real ? 'partial' : files.length === 0 ? 'unassigned' : shown === 0 ? 'hidden' : 'not-loaded'
  return { ref, footprint, reason, models: files }
}

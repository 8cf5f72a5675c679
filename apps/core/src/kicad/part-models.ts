import { child, children } from '@orvenix/common/kicad/tree'
import { isFitted } from '../board/draw/bodies.ts'
import type { BoardPart, BoardScene } from '../board/pcb/scene.ts'

const modelsOf = ({ node }: BoardPart) => children(node, 'model')
const isHidden = (model: ReturnType<typeof modelsOf>[number]) =>
  model.includes('hide') || child(model, 'hide')?.[1] === 'yes'

/** How many parts name a model that KiCad would show. */
export const partsWithModels = ({ parts }: BoardScene): number =>
  parts.filter((part) => isFitted(part) && modelsOf(part).some((model) => !isHidden(model))).length

/** The parts that KiCad could give no shape, by what it said. */
export function missingModels(said: string): string[] {
  const missing = [...said.matchAll(/^Could not add 3D model (?:for|to) (.+)\.$/gm)]
  return [...new Set(missing.map(([, ref = '']) => ref))]
}

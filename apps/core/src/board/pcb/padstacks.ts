import { child, children, num, type KicadList } from '@orvenix/common/kicad/tree'
import { plainText, textOf } from '../read.ts'
import type { BoardPad } from './pads.ts'
import type { Via } from './scene.ts'

/** Whether a pad or via has a shape for each layer. */
export const hasPadstack = (node: KicadList): boolean => child(node, 'padstack') !== undefined

/** What a pad or via is on a layer, if it is something else there than on the front. Mask and paste follow the copper of their side. */
function onLayer(node: KicadList, layer: string): KicadList | undefined {
  const stack = child(node, 'padstack')
  if (!stack) return undefined
  const copper = layer.replace(/^([FB])\..*/, '$1.Cu')
  const named = (name: string) => children(stack, 'layer').find((entry) => plainText(entry[1]) === name)
  return named(copper) ?? (copper.startsWith('In') ? named('Inner') : undefined)
}

/** The pad with the shape that it has on a layer. */
export function padOn(pad: BoardPad, layer: string): BoardPad {
  const own = onLayer(pad.node, layer)
  if (!own) return pad
  const offset = child(own, 'offset')
  return {
    ...pad,
    width: num(own, 'size'),
    height: num(own, 'size', 2),
    node: [...pad.node.slice(0, 3), textOf(own, 'shape'), ['drill', ...(offset ? [offset] : [])], ...own.slice(2)],
  }
}

/** How wide the copper of a via is on a layer. */
export const viaSizeOn = ({ node, size }: Via, layer: string): number =>
  num(onLayer(node, layer) ?? [], 'size', 1, size)

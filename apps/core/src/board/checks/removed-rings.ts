import { child } from '@orvenix/common/kicad/tree'
import type { Copper } from '../pcb/copper/copper.ts'
import { flag, plainText } from '../read.ts'
import type { BoardScene } from '../pcb/scene.ts'

const nodeOf = (copper: Copper) =>
  copper.kind === 'via' ? copper.via.node : copper.kind === 'pad' && copper.pad.hole ? copper.pad.node : undefined

/** Whether a via or pad has copper only on the layers where something of its net joins it. */
export const hasRemovedRings = (copper: Copper): boolean => flag(nodeOf(copper), 'remove_unused_layers')

/** The layers on which there really is copper around a hole, by what touches it. */
export function ringLayers(copper: Copper, touching: Copper[], { copper: names }: BoardScene): number {
  const node = nodeOf(copper)
  if (!node || !hasRemovedRings(copper)) return copper.layers
  const bits = (layers: (string | undefined)[]) =>
    layers.reduce((all, layer) => (layer && names.includes(layer) ? all | (1 << names.indexOf(layer)) : all), 0)
  const ends = flag(node, 'keep_end_layers') ? bits([names[0], names.at(-1)]) : 0
  // Since KiCad 8 the file names the layers where a zone joins it.
  const zones = child(node, 'zone_layer_connections')
  const joined = touching.filter(({ kind }) => !zones || kind !== 'zone').reduce((all, { layers }) => all | layers, 0)
  return copper.layers & (ends | joined | bits((zones ?? []).slice(1).map(plainText)))
}

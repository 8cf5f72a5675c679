import { child } from '@orvenix/common/kicad/tree'
import { type Copper, layerBits } from '../pcb/copper/copper.ts'
import { endLayers } from '../pcb/ring-layers.ts'
import { flag, plainText } from '../read.ts'
import type { BoardScene } from '../pcb/scene.ts'

const drilled = (copper: Copper) =>
  copper.kind === 'via' ? copper.via : copper.kind === 'pad' && copper.pad.hole ? copper.pad : undefined

/** Whether a via or pad has copper only on the layers where something of its net joins it. */
export const hasRemovedRings = (copper: Copper): boolean => flag(drilled(copper)?.node, 'remove_unused_layers')

/** The layers on which there really is copper around a hole, by what touches it. */
export function ringLayers(copper: Copper, touching: Copper[], { copper: names }: BoardScene): number {
  const item = drilled(copper)
  if (!item || !hasRemovedRings(copper)) return copper.layers
  const { node } = item
  const ends = flag(node, 'keep_end_layers') ? layerBits(names, endLayers(item, names)) : 0
  // Since KiCad 8 the file names the layers where a zone joins it.
  const zones = child(node, 'zone_layer_connections')
  const joined = touching.filter(({ kind }) => !zones || kind !== 'zone').reduce((all, { layers }) => all | layers, 0)
  return copper.layers & (ends | joined | layerBits(names, (zones ?? []).slice(1).map(plainText)))
}

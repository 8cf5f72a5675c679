import type { LaserStencilPreset } from '@orvenix/model/laser-stencils'
import { flatten, type PathPoint } from '../shapes.ts'

export type LaserSettings = Omit<LaserStencilPreset, 'id' | 'label' | 'material'>

/** What is cut in one go. Machines cut the layers in this order, so that the plate holds until the end. */
export interface CutLayer {
  name: string
  colour: string
  /** The same colour by its number in DXF files. */
  colourNumber: number
  ways: PathPoint[][]
}

const decimal = (value: number) => String(Math.round(value * 1e4) / 1e4 || 0)

/** A job for LightBurn: every layer with its settings, in millimetres with y upwards. */
export function lightburnFile(layers: CutLayer[], settings: LaserSettings): string {
  const cuts = layers.map(({ name }, index) =>
    element('CutSetting', ' type="Cut"', [
      value('index', index),
      value('name', name),
      value('priority', index),
      value('minPower', settings.powerPct),
      value('maxPower', settings.powerPct),
      value('speed', settings.speedMmPerS),
      value('frequency', settings.frequencyKhz * 1000),
      value('QPulseWidth', settings.pulseNs),
      value('numPasses', settings.passes),
    ]),
  )
  const shapes = layers.flatMap(({ ways }, index) =>
    ways.map((points) => {
      const corners = flatten(points)
      const vertices = corners.map(([x, y]) => `V${decimal(x)} ${decimal(y)}c0x1c1x1`).join('')
      const lines = corners.map((_, at) => `L${at} ${(at + 1) % corners.length}`).join('')
      return element('Shape', ` Type="Path" CutIndex="${index}"`, [
        '<XForm>1 0 0 1 0 0</XForm>',
        `<VertList>${vertices}</VertList>`,
        `<PrimList>${lines}</PrimList>`,
      ])
    }),
  )
  const about = ' AppVersion="1.4.00" FormatVersion="1" MaterialHeight="0" MirrorX="False" MirrorY="False"'
  return `<?xml version="1.0" encoding="UTF-8"?>\n${element('LightBurnProject', about, [...cuts, ...shapes])}\n`
}

const element = (name: string, attributes: string, content: string[]) =>
  `<${name}${attributes}>\n${content.join('\n')}\n</${name}>`

const value = (name: string, given: number | string) => `<${name} Value="${given}"/>`

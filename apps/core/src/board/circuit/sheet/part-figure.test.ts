import { expect, test } from 'vitest'
import type { Piece } from './figure.ts'
import { figureOf } from './part-figure.ts'

test('the names of different supplies at neighbouring pins stand clear of each other', () => {
  const nets = ['GND', '+3V3', '+24VMOT']
  const pins = nets.map((_, index) => ({
    number: String(index + 1),
    name: '',
    type: 'passive',
    x: 4,
    y: -2 * index,
    angle: 180,
    length: 3,
    hidden: false,
  }))
  const unit = { unit: 1, pins, body: [-1, -5, 1, 1] as [number, number, number, number] }
  const part = {
    ref: 'J1',
    value: 'Supply',
    footprint: '',
    block: '',
    pins: new Map(nets.map((net, index) => [String(index + 1), net])),
    names: new Map<string, string>(),
    fields: {},
  }
  const symbol = { id: 'Header', units: [unit] }
  const piece = { part, symbol, unit } as unknown as Piece
  const always = () => true
  const never = () => false
  const figure = figureOf(piece, { isSupply: always, isNamed: never, isGlobal: never, isOutside: never })
  expect(figure).toMatchObject({ crowded: 0, marks: nets.map((net) => ({ kind: 'supply', net })) })
})

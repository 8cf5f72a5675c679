/*
 * Checks when the usual design rules give way to finer ones. Boards with one chip of three pads go
 * through newSettings and withFittingTracks, and designRules then tells what holds for a net.
 */
import { expect, test } from 'vitest'
import { designRules } from '../../pcb/rules.ts'
import { readBoard } from '../../pcb/scene.ts'
import { newSettings, withFittingTracks } from './new-settings.ts'

const board = (pitch: number, width = pitch / 2) => {
  // The gap between pads is pitch less width: 0.2 for a pitch of 0.4.
  const pad = (number: number) =>
    `(pad "${number}" smd rect (at ${number * pitch} 0) (size ${width} 1) (layers "F.Cu") (net "${number}"))`
  return readBoard(`(kicad_pcb (version 20250114) (layers (0 "F.Cu" signal)) (footprint "Chip" (layer "F.Cu") (at 0 0)
    (property "Reference" "U1") ${[1, 2, 3].map(pad).join(' ')}))`)
}

test.each([
  ['usual pins', 0.65, 0.25, 0.25],
  ['the pins of small chips', 0.4, 0.25, 0.15],
  ['small chips with tracks that somebody has chosen', 0.4, 0.3, 0.3],
])('tracks for %s', (_what, pitch, before, after) => {
  const scene = board(pitch)
  // A width other than 0.25 counts as chosen by somebody, so 0.3 comes back unchanged.
  const settings = newSettings(scene).replace('"track_width": 0.25', `"track_width": ${before}`)
  const rules = designRules(scene.root, JSON.parse(withFittingTracks(settings, scene)))
  expect(rules.of('1').trackWidth).toBe(after)
})

test('pads that are nearer to each other than usual copper get rules that allow it', () => {
  // Pads 0.35 wide at a pitch of 0.5 leave 0.15, less than the usual 0.2.
  const scene = board(0.5, 0.35)
  const rules = designRules(scene.root, JSON.parse(withFittingTracks(newSettings(scene), scene)))
  expect(rules.of('1').clearance).toBe(0.15)
})

test('nets that somebody has set farther apart stay so beside small chips', () => {
  const scene = board(0.4)
  const settings = JSON.parse(newSettings(scene))
  // Only a clearance of exactly 0.2 is lowered: Motor gets 0.15, Mains keeps 3, and net 3 follows
  // the default class.
  settings.net_settings.classes.push({ name: 'Mains', clearance: 3 }, { name: 'Motor', clearance: 0.2 })
  settings.net_settings.netclass_patterns.push({ netclass: 'Mains', pattern: '1' }, { netclass: 'Motor', pattern: '2' })
  const rules = designRules(scene.root, JSON.parse(withFittingTracks(JSON.stringify(settings), scene)))
  expect(['1', '2', '3'].map((net) => rules.of(net).clearance)).toEqual([3, 0.15, 0.15])
})

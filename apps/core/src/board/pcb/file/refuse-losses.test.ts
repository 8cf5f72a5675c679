/*
 * Changes the text of a sample board, reads it before and after, and checks whether `refuseLosses`
 * objects. Each row of the table makes one change that must be refused and named, and must pass
 * once it was asked for. The last test covers changes that pass without being asked for.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { readBoard } from '../scene.ts'
import { refuseLosses, type Spoken } from './refuse-losses.ts'

const lamp = readFileSync(new URL('../../fixtures/lamp.kicad_pcb', import.meta.url), 'utf8')

/** What is told of the lamp's board after a change; "" when it may be saved. */
function refusal(change: (text: string) => string, spoken?: Spoken): string {
  const changed = change(lamp)
  // A replacement that finds nothing would leave the board as it was, and a test expecting no
  // refusal would then pass without testing anything.
  expect(changed).not.toBe(lamp)
  try {
    refuseLosses(readBoard(lamp), readBoard(changed), spoken)
    return ''
  } catch (error) {
    return (error as Error).message
  }
}

/**
 * It reaches into the start of the next footprint, so it fits only a pad that closes its part, not
 * a track on the same net.
 */
const pad = '(net 2 "/LED_A"))\n\t)\n\t(footprint'

test.each<[what: string, change: (text: string) => string, named: string]>([
  // KiCad doesn't open such a file.
  [
    'a part with a list before its own name',
    (text) => text.replace('(footprint "Resistor', '((path "/") footprint "Resistor'),
    'R1,',
  ],
  ['a part with another value', (text) => text.replace('"330"', '"33"'), 'R1,'],
  ['a pad on a net of its own', (text) => text.replace(pad, pad.replace('2 "/LED_A"', '3 "/NEW"')), 'R1,'],
  ['a pad on the net of others', (text) => text.replace(pad, pad.replace('2 "/LED_A"', '1 "GND"')), 'R1,'],
  ['a track less', (text) => text.replace(/\(segment.*/, ''), 'tracks of /LED_A,'],
  ['a via on another net', (text) => text.replace(/(\(via.*)\(net 1\)/, '$1(net 2)'), 'tracks of GND,'],
  [
    'a shorter edge',
    (text) => text.replace('(start 100 50) (end 130 50)', '(start 100 50) (end 129 50)'),
    'a drawing,',
  ],
])('%s is refused unless somebody spoke of it', (_what, change, named) => {
  // The name has to follow `changed` directly, so it is the first one in the message.
  expect(refusal(change)).toContain(`changed ${named}`)
  expect(refusal(change, { parts: new Set(['R1']), copper: () => true, edge: true })).toBe('')
})

test('nets may get other names, and zones are filled anew', () => {
  // Every `/LED_A` becomes `/LAMP`, so whatever was joined stays joined.
  expect(refusal((text) => text.replaceAll('/LED_A', '/LAMP'))).toBe('')
  expect(refusal((text) => text.replace(/\(filled_polygon.*/, ''))).toBe('')
})

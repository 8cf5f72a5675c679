/*
 * Runs placement jobs from board text to result and checks what comes back. The session returned
 * by a load job is the input of the next job, and the session inside a proposal feeds the export.
 * Results are compared with the session they started from, so a job that altered its input would
 * show up here.
 */
import { expect, test } from 'vitest'
import { placementJob } from './placement-jobs.ts'

/**
 * The courtyard reaches 1 mm to each side of the centre, so a part at x covers x - 1 to x + 1. Its
 * one pad is on GND.
 */
const part = (ref: string, x: number) =>
  `(footprint "Test:Part" (layer "F.Cu") (at ${x} 10) (property "Reference" "${ref}")
    (fp_rect (start -1 -1) (end 1 1) (layer "F.CrtYd")) (pad "1" smd rect (at 0 0) (size 1 1) (layers "F.Cu") (net 1 "GND")))`
/**
 * R1 covers 9 to 11 and R2 covers 10 to 12, so the board starts with one overlap of 1 mm.
 */
const BOARD = `(kicad_pcb (version 20241229) (general (thickness 1.6))
  (gr_rect (start 0 0) (end 50 20) (layer "Edge.Cuts")) ${part('R1', 10)} ${part('R2', 11)})`

test('a board is opened, and an edit comes back with all that its files say', async () => {
  const { session } = await placementJob({ kind: 'load', text: BOARD, name: 'lamp.kicad_pcb' })
  expect(session).toMatchObject({ name: 'lamp', parts: [{ ref: 'R1' }, { ref: 'R2' }] })
  // A deep copy, because a second reference to the same session would change along with it and
  // prove nothing.
  const before = structuredClone(session)

  const proposal = await placementJob({ kind: 'space', session, ids: ['0', '1'], axis: 'x', gap: 1 })
  expect(proposal.review).toMatchObject({ changed: [{ ref: 'R2' }], resolved: [{ kind: 'overlap' }], remaining: 0 })
  // R1 stays at 10 and ends at 11; a gap of 1 puts the left edge of R2 at 12 and its centre at 13.
  expect(proposal.session.parts[1]!.x).toBe(13)
  expect(session).toEqual(before)

  const { text } = await placementJob({ kind: 'export', session: proposal.session })
  const again = await placementJob({ kind: 'load', text, name: 'lamp.kicad_pcb' })
  expect(again.session.parts.map(({ x, y }) => [x, y])).toEqual(proposal.session.parts.map(({ x, y }) => [x, y]))
})

test('parts with another footprint and new ones come back whole', async () => {
  const { session } = await placementJob({ kind: 'load', text: BOARD, name: 'lamp.kicad_pcb' })
  const text = `(footprint "Small" (layer "F.Cu") (pad "1" smd circle (at 0 0) (size 0.5 0.5) (layers "F.Cu")))`
  const replaced = await placementJob({ kind: 'replace', session, id: '0', text, name: 'Test:Small' })
  // The part counts as changed though it stands where it stood, since only its footprint differs.
  expect(replaced.review.changed).toEqual([{ id: '0', ref: 'R1', from: [10, 10, 0], to: [10, 10, 0] }])
  // The library text names no net; GND is carried over from the pad that was replaced.
  expect(replaced.session.parts[0]).toMatchObject({ footprint: 'Test:Small', pads: [{ shape: 'circle', net: 'GND' }] })
  expect(replaced.session.parts[1]).toEqual(session.parts[1])

  const added = await placementJob({ kind: 'add', session, text, name: 'Resistor:Small', at: [30, 10] })
  expect(added.session.parts.map(({ ref, x }) => [ref, x])).toEqual([
    ['R1', 10],
    ['R2', 11],
    ['R3', 30],
  ])
  // An added part has no earlier pad to take a net from, so its net is empty.
  expect(added.session.parts[2]!.pads).toMatchObject([{ shape: 'circle', net: '' }])
})

test('what is refused is told in the words of the refusal', async () => {
  await expect(placementJob({ kind: 'load', text: '(kicad_sch)', name: 'a' })).rejects.toThrow(
    'Open a .kicad_pcb board, or a saved Vurodizav Odi JSON.',
  )
})

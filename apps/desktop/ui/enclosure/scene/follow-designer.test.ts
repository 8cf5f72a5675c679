/*
 * Checks the order in which `followPanels` turns the camera and focuses on regions, with a stub
 * scene that writes both kinds of call into one list.
 */
import { expect, test, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { MechanicalScene } from '../../mechanical/scene/mechanical-scene.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import { type DesignerState, INITIAL_STATE } from '../design/designer-state.ts'
import { defaultEnclosureDesign } from '../geometry/default-design.ts'
import { followPanels } from './follow-designer.ts'

const board = {
  pcbRevision: '0'.repeat(64),
  thicknessMm: 1.6,
  outline: { minX: 0, minY: 0, maxX: 60, maxY: 40, widthMm: 60, heightMm: 40, closed: true },
  holes: [],
  warnings: [],
}

test('a place under a board is looked at from below, and what comes next from above again', () => {
  // `followPanels` makes an observer at once. An ordinary function is used because an arrow
  // function can't be called with `new`.
  vi.stubGlobal(
    'ResizeObserver',
    Object.assign(function none() {}, { prototype: { observe() {}, disconnect() {} } }),
  )
  const view = createStore<DesignerState>(() => ({ ...INITIAL_STATE, board, reviewOpen: true }))
  const design = defaultEnclosureDesign(board)
  const seen: string[] = []
  const scene = {
    setViewportInsets() {},
    lookFrom: (side: string) => seen.push(side),
    focusFitRegions: ([region]: { name: string }[]) => seen.push(region!.name),
  }
  const stop = followPanels(
    { view } as unknown as EnclosureDesigner,
    scene as unknown as MechanicalScene,
    { clientWidth: 1000, offsetTop: 0 } as HTMLElement,
  )
  // The outline ends at x 60: Post lies within it and low, Part within it but higher, and Wall is
  // as low as Post but outside, at x 70.
  for (const [name, x, z] of [
    ['Part', 20, 7],
    ['Post', 20, 2],
    ['Wall', 70, 2],
  ] as const) {
    const regions = [{ name, x, y: 10, z, width: 6, depth: 6, height: 2 }]
    view.setState({ design, focusedIssue: { code: 'mount-wall', severity: 'review', message: name, regions } })
  }
  // The view counts as from above at the start, so Part causes no turn. Each turn comes before the
  // focus that needs it.
  expect(seen).toEqual(['Part', 'below', 'Post', 'above', 'Wall'])
  stop()
  vi.unstubAllGlobals()
})

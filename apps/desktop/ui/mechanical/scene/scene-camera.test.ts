/*
 * Checks the arithmetic that the scene's camera relies on, without a canvas or controls: the room
 * left beside panels, the distance at which a box fits, the clip range around it, and which saved
 * views are accepted. The cases are independent of each other.
 */
import { Box3, Quaternion, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { fittedCameraDistance } from '../three/camera-fit.ts'
import { assemblyClipRange } from './clip-range.ts'
import { viewportFrame } from './viewport-frame.ts'
import { parseWorkspaceView } from './workspace-view.ts'

const none = { left: 0, right: 0, top: 0, bottom: 0 }

// The first case is plain subtraction: 1000 - 320 - 320 = 360 and 600 - 64 - 76 = 460. In the
// others the panels exceed the width, and 200 stays clear, or the whole width if that is less.
test.each([
  ['panels on all sides', [1000, 600], { left: 320, right: 320, top: 64, bottom: 76 }, [360, 460]],
  ['panels that would leave nothing', [400, 600], { ...none, left: 320, right: 356 }, [200, 600]],
  ['a view that is narrower than what has to stay clear', [150, 600], { ...none, left: 320 }, [150, 600]],
])('models keep their room beside %s', (_case, [width, height], insets, clear) => {
  const { availableWidth, availableHeight } = viewportFrame(width!, height!, insets)
  expect([availableWidth, availableHeight].map(Math.round)).toEqual(clear)
})

test('the camera stands where a box shows, and draws no farther than that', () => {
  const box = new Box3(new Vector3(-50, -50, -10), new Vector3(50, 50, 10))
  const above = new Quaternion()
  // At 90 degrees half the view is as wide as the distance: 50 from the upper side, which lies at
  // Z 10, makes 60.
  const distance = fittedCameraDistance(box, above, 90, 1, 1)
  expect(distance).toBeCloseTo(60) // its upper side fills the view
  // A twentieth of the box's diagonal, about 7.14, widens the range at both ends, here to about
  // 42.86 and 77.14.
  const slack = Math.hypot(100, 100, 20) / 20
  const { near, far } = assemblyClipRange(box, new Vector3(0, 0, distance), above)
  expect([near, far]).toEqual([expect.closeTo(50 - slack), expect.closeTo(70 + slack)])
  // A box shrunk to a point still keeps the camera 5 away, and an empty one gets a fixed clip
  // range.
  expect(fittedCameraDistance(new Box3(new Vector3(), new Vector3()), above, 38, 1)).toBe(5)
  expect(assemblyClipRange(new Box3(), new Vector3(), above)).toEqual({ near: 0.01, far: 1000 })
})

test.each<[string, unknown, boolean]>([
  ['a view', { position: [0, 0, 9], target: [0, 0, 0] }, true],
  ['a camera in its target', { position: [0, 0, 0], target: [0, 0, 0.005] }, false],
  ['a place out of reach', { position: [20_000_000, 0, 0], target: [0, 0, 0] }, false],
  ['something else', 'top', false],
])('%s that was saved is taken back only if it can be', (_case, value, isView) => {
  // `toEqual` passes over undefined keys, so a parsed view may carry an undefined `beside`.
  expect(parseWorkspaceView(value)).toEqual(isView ? value : null)
})

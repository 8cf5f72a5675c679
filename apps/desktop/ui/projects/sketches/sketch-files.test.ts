/*
 * Checks how paths and recovery keys are matched: which project files count as drawings or
 * pictures, and which stored names mean the same place.
 */
import { expect, test } from 'vitest'
import { editableSketchPaths, isSketchOf, projectSketchImagePaths, sketchRecoveryKey } from './sketch-files.ts'

/**
 * The file in sketches/old and the photo outside sketches must turn up in neither list.
 */
const files = [
  'sketches/plan.excalidraw',
  'sketches/a.EXCALIDRAW-2.png',
  'sketches/b.excalidraw.png',
  'sketches/old/c.excalidraw',
  'sketches/photo.JPG',
  'photo.png',
].map((path) => ({ path }))

test('tells drawings that can be edited from pictures, the newest name first', () => {
  expect(editableSketchPaths(files)).toEqual([
    'sketches/plan.excalidraw',
    'sketches/b.excalidraw.png',
    'sketches/a.EXCALIDRAW-2.png',
  ])
  expect(projectSketchImagePaths(files)).toEqual([
    'sketches/photo.JPG',
    'sketches/b.excalidraw.png',
    'sketches/a.EXCALIDRAW-2.png',
  ])
})

// The stored name has port 4001 and the key is made with 5001, yet they match; another host must
// not.
test('a draft is found again when the core service of this computer answers at another port', () => {
  const isOurs = isSketchOf(sketchRecoveryKey('http://127.0.0.1:5001', 'lamp', null))
  const names = ['http://127.0.0.1:4001', 'https://elsewhere.example'].map((baseUrl) =>
    JSON.stringify(['tallvine.sketch.v1', baseUrl, 'lamp', null]),
  )
  expect(names.map(isOurs)).toEqual([true, false])
})

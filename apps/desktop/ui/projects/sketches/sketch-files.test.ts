import { expect, test } from 'vitest'
import { editableSketchPaths, projectSketchImagePaths } from './sketch-files.ts'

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

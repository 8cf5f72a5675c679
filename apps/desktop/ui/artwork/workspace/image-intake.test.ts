/*
 * Checks how leading bytes give the image type, and names their upload name.
 */
import { expect, test } from 'vitest'
import { sketchPngUploadName, sniffImageMime } from './image-intake.ts'

test.each([
  ['RIFF1234WEBP', 'image/webp'],
  ['GIF89a', 'image/gif'],
  ['\u00ff\u00d8\u00ff', 'image/jpeg'],
  ['BM', null],
])('what begins with "%s" is %s', (text, mime) => expect(sniffImageMime(Buffer.from(text, 'latin1'))).toBe(mime))

// A dot at the very start begins no extension, so `.hidden` stays whole; an empty name becomes
// `art`.
test.each([
  ['photos/cat.jpeg', 'cat.png'],
  ['art.v2.png', 'art.v2.png'],
  ['scan', 'scan.png'],
  ['.hidden', '.hidden.png'],
  ['sketches/', 'art.png'],
  [null, 'art.png'],
])('%s is uploaded as %s', (source, name) => expect(sketchPngUploadName(source)).toBe(name))

/*
 * Checks the size and the offset of the drawing against the bare matrix.
 */
import { expect, test } from 'vitest'
import { qrMatrix, qrSvg } from './qr-code.ts'

test('the drawing leaves four light modules around the code', () => {
  const { size, modules } = qrMatrix('orvenix://pair?t=1234567')
  expect([size, modules.length, modules[0]?.length]).toEqual([25, 25, 25])
  const svg = qrSvg('orvenix://pair?t=1234567')
  // 25 modules and 4 on either side make 33.
  expect(svg).toContain('viewBox="0 0 33 33"')
  expect(svg).toContain('<path d="M4 4h1v1h-1zM5 4h1v1h-1z')
  expect(svg.match(/h1v1h-1z/g)).toHaveLength(modules.flat().filter(Boolean).length)
})

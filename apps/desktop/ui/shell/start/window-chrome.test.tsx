import { expect, test, vi } from 'vitest'
import { syncWindowChrome, watchWindowChrome } from './window-chrome.ts'

const read = ({ style }: HTMLElement) =>
  ['--zq-page-zoom', '--zq-titlebar-zoom-compensation'].map((name) => style.getPropertyValue(name))

test.each([
  [1.25, ['1.25', '0.8']],
  [0, ['1', '1']],
  [Number.NaN, ['1', '1']],
])('a zoom of %s', (zoom, expected) => {
  const root = document.createElement('html')
  syncWindowChrome(zoom, root)
  expect(read(root)).toEqual(expected)
})

test('the zoom is read once a frame, however often the window’s size changes', async () => {
  const zoom = vi.fn<() => number>(() => 1)
  const stop = watchWindowChrome(zoom)
  for (let i = 0; i < 3; i++) dispatchEvent(new Event('resize'))
  await new Promise(requestAnimationFrame)
  await new Promise(requestAnimationFrame)
  expect(zoom).toHaveBeenCalledTimes(2)
  stop()
  dispatchEvent(new Event('resize'))
  await new Promise(requestAnimationFrame)
  expect(zoom).toHaveBeenCalledTimes(2)
})

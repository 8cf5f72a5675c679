/*
 * Draws Markdown in a real browser within a project of given files, and checks its links, pictures
 * and code, and the texts that are too costly to draw. Links and pictures find their project
 * through the id in the UI store, so each test starts with one set. Where a test opens or copies
 * something, it puts its own function into the host and looks at what that was called with.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { projectWith } from '../../../../tests/answering-core.tsx'
import { nullHost } from '../../bridge/contract/app-host.ts'
import { useUiStore } from '../state/ui-store.ts'
import { Markdown } from './markdown.tsx'

beforeEach(() => {
  useUiStore.setState({ activeProjectId: 'p' })
  // Vitest runs a function returned from `beforeEach` after the test, so the project doesn't stay
  // open for the next one.
  return () => useUiStore.setState({ activeProjectId: null })
})

const link = (name: string) => page.getByRole('link', { name, exact: true })

test('links and images into the project open its files, with the system where there is one', async () => {
  const openPath = vi.fn<(path: string) => Promise<void>>(() => Promise.resolve())
  // The bare address becomes a link named after its decoded file name, while the one in backticks
  // has to stay text.
  const text = [
    'Rendered file:///home/ada/lamp/renders/top%20view.png for [the board](lamp.kicad_pcb).',
    '![Top](renders/top.svg) `file:///home/ada/lamp/a.txt`',
    '[Site](https://example.com/) <b>raw</b>',
  ].join('\n\n')
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"/>'
  await render(<Markdown text={text} />, projectWith({ 'renders/top.svg': drawing }, { ...nullHost, openPath }))

  await link('the board').click()
  await link('top view.png').click()
  expect(openPath.mock.calls).toEqual([['/home/ada/lamp/lamp.kicad_pcb'], ['/home/ada/lamp/renders/top view.png']])
  // A picture that hasn't loaded has a natural width of 0, so 30 proves that the project's drawing
  // has arrived.
  await expect.element(page.getByRole('img', { name: 'Top' })).toHaveProperty('naturalWidth', 30)
  await expect.element(page.getByText('file:///home/ada/lamp/a.txt')).toBeVisible()
  await expect.element(link('Site')).toHaveAttribute('target', '_blank')
  await expect.element(page.getByText('<b>raw</b>')).toBeVisible()
})

test('a link to what may be a program says that it shows the folder', async () => {
  const openPath = () => Promise.resolve()
  await render(<Markdown text="[Guide](guide.exe)" />, projectWith({}, { ...nullHost, openPath }))
  await link('Guide').hover()
  await expect.element(page.getByText('Shows the folder of /home/ada/lamp/guide.exe')).toBeVisible()
})

test('nothing in a text reaches files outside the project', async () => {
  const text = [
    '[Invoice](file://server/share/run.exe) ![Logo](file://server/share/logo.png) [x](javascript:alert(1))',
    '[Run](/tmp/run.desktop) [Drive](C:\\Windows\\run.exe) [Share](//server/share/run.exe) [Core](?core=http://127.0.0.1:1&token=t) ![](//server/a.png)',
  ].join(' ')
  await render(<Markdown text={text} />, projectWith({}))
  await page.getByText('Invoice').hover()
  await expect.element(page.getByText('file://server/share/run.exe')).toBeVisible()
  await expect.element(page.getByText('Core')).toBeVisible()
  // An address that stayed reachable would leave an element with `href` or `src` in the text,
  // whichever of the forms above it had.
  expect(document.querySelector('.zq-prose :is([href], [src])')).toBeNull()
})

test('pictures from other computers show once they are asked for, those of this one never', async () => {
  const addresses = ['https://pictures.example/?told=secret', 'http://pictures.example/', 'https://[::ffff:127.0.0.1]/']
  const local = ['localhost', '127.1', '0x7f.1', '[::1]', 'a.localhost', '0'].map((host) => `https://${host}/`)
  const text = [...addresses, ...local].map((address) => `![](${address})`).join(' ')
  await render(<Markdown text={text} />, projectWith({}))
  expect(document.querySelector('.zq-prose img')).toBeNull()
  // The click needs exactly one match, so it also shows that none of the other pictures has a
  // button.
  await page.getByRole('button').click()
  expect([...document.querySelectorAll<HTMLImageElement>('.zq-prose img')].map(({ src }) => src)).toEqual([
    addresses[0],
  ])
})

test('in a browser, a page of the project opens as text', async () => {
  await render(<Markdown text="[report](report.html)" />, projectWith({ 'report.html': '<script>steal()</script>' }))
  await expect.element(link('report')).toHaveAttribute('href', expect.stringMatching(/^blob:/))
  const opened = await fetch(link('report').element().getAttribute('href')!)
  // As plain text the page shows its script instead of running it.
  expect(opened.headers.get('content-type')).toBe('text/plain;charset=utf-8')
})

test('code gets its colours once it stands still, and is copied as it was written', async () => {
  // Only these two are faked; promises, and with them the import of the highlighter, go on as
  // usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const copyText = vi.fn<(text: string) => Promise<void>>(() => Promise.resolve())
  const fence = (code: string) => `\`\`\`ts\n${code}\n\`\`\`\n\n\`\`\`\nplain\n\`\`\``
  const project = projectWith({}, { ...nullHost, copyText })
  const { rerender } = await render(<Markdown text={fence('const a')} />, project)
  // The code grows before its 250 ms are over, so the first timer is cleared and `const a` is
  // never highlighted.
  await rerender(<Markdown text={fence('const a = 1')} />)
  expect(document.querySelector('.shiki')).toBeNull()
  // With faked timers `waitFor` moves the clock on at each check, which lets the rest run out.
  await vi.waitFor(() => expect(document.querySelector('.shiki')?.textContent).toBe('const a = 1'))
  const colours = [...document.querySelectorAll('.shiki span span')].map((token) => getComputedStyle(token).color)
  expect(new Set(colours).size).toBeGreaterThan(1)

  await userEvent.hover(document.querySelector('.shiki')!)
  await page.getByRole('button', { name: 'copy' }).click()
  expect(copyText).toHaveBeenCalledExactlyOnceWith('const a = 1')
  await expect.element(page.getByRole('button')).toHaveTextContent('copied')
  // Ends the time during which the button says `copied`.
  vi.runAllTimers()
  await expect.element(page.getByRole('button')).toHaveTextContent('copy')

  // A second drawing beside the first: the same language and code are in the cache by now, so no
  // timer has to run.
  await render(<Markdown text={fence('const a = 1')} />, project)
  expect(document.querySelectorAll('.shiki')).toHaveLength(2) // at once
})

// Quotes and lists go beyond the 100 levels allowed. For emphasis, runs of marks are counted:
// `*a_` 4000 times has 4001 of them, as neighbouring marks are one run, and with the space there
// are 60,000; both exceed 2000.
test.each([
  ['quotes', '>'.repeat(2500)],
  ['lists', '- '.repeat(2500)],
  ['emphasis', '*a_'.repeat(4000)],
  ['emphasis for a minute', '*a_ '.repeat(30_000)],
])('%s within each other that nothing can draw show as they were written', async (_case, marks) => {
  const { container } = await render(<Markdown text={`Look:\n\n${marks}hello`} />, projectWith({}))
  // `Look:` is a block of its own and is drawn as usual; only the block with the marks falls back
  // to plain text.
  expect(container).toHaveTextContent(/^Look:.*hello$/)
})

test('a link to a file that can’t be opened leads to where it should be', async () => {
  const openPath = () => Promise.reject(new Error('No such file.'))
  await render(<Markdown text="[Report](reports/done.md)" />, projectWith({}, { ...nullHost, openPath }))
  await link('Report').click()
  // The refusal comes some time after the click, so the store is polled. It gets the path within
  // the project, not the absolute one that the host was given.
  await expect.poll(() => useUiStore.getState().fileToReveal).toEqual({ projectId: 'p', path: 'reports/done.md' })
})

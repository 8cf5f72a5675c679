/*
 * Runs the whole specimen in a real browser and checks it for accessibility problems, focus
 * handling and tab stops. Each test renders its own page at the same viewport size.
 */
import { THEME_IDS, THEME_LABELS } from '@orvenix/common/themes'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../tests/accessibility.ts'
import { Specimen } from './specimen.tsx'

test.each(THEME_IDS)('every control can be read and operated by everybody: %s', async (theme) => {
  await page.viewport(1400, 1000)
  await render(<Specimen />)
  await page.getByRole('button', { name: THEME_LABELS[theme] }).click()
  // Waits until highlighted code is there, so that the check below covers it too.
  await expect.poll(() => document.querySelector('.shiki')).not.toBeNull()
  // The skin is the part of the theme id before its first hyphen.
  await expect.poll(() => document.documentElement.dataset['skin']).toBe(theme.split('-')[0])
  expect(await seriousProblems()).toEqual([])
})

test('a dialog has a name, takes the focus and gives it back', async () => {
  await page.viewport(1400, 1000)
  await render(<Specimen />)
  const opener = page.getByRole('button', { name: 'Create PCB copy' })
  await opener.click()
  const dialog = page.getByRole('dialog', { name: 'Create PCB copy' })
  await expect.element(dialog.getByRole('textbox', { name: 'File name' })).toHaveFocus()
  expect(await seriousProblems()).toEqual([])
  await userEvent.keyboard('{Escape}')
  await expect.element(opener).toHaveFocus()
})

test('whatever has arrow keys of its own is one tab stop', async () => {
  await page.viewport(1400, 1000)
  await render(<Specimen />)
  // querySelectorAll doesn't wait, so a toolbar has to be visible before the lists are collected.
  await expect.element(page.getByRole('toolbar').first()).toBeVisible()
  const lists = [...document.querySelectorAll('[role=tablist], [role=tree], [role=listbox], [role=toolbar]')]
  const others = lists.filter((list) => {
    const items = [
      ...list.querySelectorAll<HTMLElement>(
        '[role=tab], [role=treeitem], [role=option], [role=toolbar] button:enabled',
      ),
    ]
    // A list without items passes. In a toolbar only enabled buttons count.
    return items.length > 0 && items.filter((item) => item.tabIndex === 0).length !== 1
  })
  // Comparing the markup makes a failure print the lists at fault.
  expect(others.map((list) => list.outerHTML)).toEqual([])
})

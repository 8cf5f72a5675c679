import { expect, test } from 'vitest'
import { createUiStore } from './ui-store.ts'

const KEY = 'orvenix.ui'

function storageWith(record?: object) {
  const texts = new Map(record ? [[KEY, JSON.stringify(record)]] : [])
  return {
    getItem: (key: string) => texts.get(key) ?? null,
    setItem: (key: string, text: string) => void texts.set(key, text),
  }
}

test('a restart brings back where the user was and what they were writing', () => {
  const storage = storageWith()
  const before = createUiStore(storage).getState()
  before.setActiveProject('amp')
  before.setBoardTab('drc')
  before.setDraft('__new__:amp', 'Add a fuse.')
  before.setThemeId('plain-light')
  before.setPaletteOpen(true)

  expect(createUiStore(storage).getState()).toMatchObject({
    activeProjectId: 'amp',
    workspaceArea: 'review',
    boardTab: 'drc',
    workspaceByProject: { amp: { area: 'review', tab: 'drc' } },
    drafts: { '__new__:amp': 'Add a fuse.' },
    themeId: 'plain-light',
    paletteOpen: false,
    navigationHistory: [],
  })
})

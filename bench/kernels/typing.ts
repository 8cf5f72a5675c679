import { createJSONStorage, persist } from 'zustand/middleware'
import { create } from 'zustand'
import { createUiStore } from '../../apps/desktop/ui/state/ui-store.ts'
import { compare } from '../compare.ts'

const PROJECTS = 200
const text = 'The regulator gets too hot at 2 A. Move it away from the connector and add copper. '

/** One key typed into a message, by somebody who has worked with 200 projects. */
export default async function kernel() {
  const store = createUiStore(localStorage)
  for (let index = 0; index < PROJECTS; index++) {
    const id = `project-${index}`
    store.getState().setActiveProject(id)
    store.getState().setBoardTab('drc')
    store.getState().setBoardTab('cad')
    store.getState().setBoardTab('pcb')
    store.getState().setDraft(`thread-${index}`, text)
    for (let card = 0; card < 8; card++) {
      const position = { units: 'canvas-px', sourceId: 'main', x: card * 290, y: 0 } as const
      store.getState().setAssemblyMapPosition(`["http://127.0.0.1:4711","${id}"]`, id, `board-${card}`, position)
    }
    store.getState().closeProject()
  }
  const record = localStorage.getItem('orvenix.ui')!

  const stored = { state: JSON.parse(record).state, version: 7 }
  const library = create<{ drafts: Record<string, string> }>()(
    persist(() => stored.state, { name: 'library', version: 7, storage: createJSONStorage(() => localStorage) }),
  )

  let typed = 0
  const draft = () => text.repeat(5) + String(typed++)
  await compare(`One key typed into a message, ${Math.round(record.length / 1000)} kB remembered`, {
    floor: { 'writing a text of that length': () => localStorage.setItem('floor', record + String(typed++)) },
    ours: { 'ui/state/ui-store': () => store.getState().setDraft('thread-1', draft()) },
    peers: {
      'zustand/middleware persist': () =>
        library.setState((state) => ({ drafts: { ...state.drafts, 'thread-1': draft() } })),
    },
  })
}

import { expect, test } from 'vitest'
import { useUiStore } from '../../state/ui-store.ts'
import { openPlacementDraft, takePlacementEntry } from './placement-entry.ts'

test('an entry waits for the editor of its own board, which gets it once', () => {
  useUiStore.setState({ activeProjectId: 'p', boardTab: 'pcb' })
  openPlacementDraft({ projectId: 'another', tool: 'resize' })
  expect(useUiStore.getState().boardTab).toBe('pcb')

  const entry = { projectId: 'p', sourceId: 'sensor', tool: 'resize' } as const
  openPlacementDraft(entry)
  expect(useUiStore.getState().boardTab).toBe('placement')
  expect(takePlacementEntry('p')).toBeNull()
  expect(takePlacementEntry('p', 'sensor')).toEqual(entry)
  expect(takePlacementEntry('p', 'sensor')).toBeNull()
})

import { PROJECT_PARTS_FILE } from '@orvenix/model/offboard-parts'
import { useCallback, useEffect, useEffectEvent, useMemo } from 'react'
import { useStore } from 'zustand'
import { useProjectRecord } from '../../../data/accessors/project-record.ts'
import { useProjectJson } from '../../../data/accessors/projects.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { useProjectExitGuard } from '../../state/navigation.ts'
import { type HardwareEdit, hardwareEdits, saveHardware, withEdits } from './hardware-edits.ts'
import { bomPartsState, parsePartsFile, partsFileText } from './parts-file.ts'

/** The project's hardware as the user has edited it, saved or not. */
export function useHardware(projectId: string) {
  const { baseUrl } = useCore()
  const file = useProjectRecord(projectId, PROJECT_PARTS_FILE, parsePartsFile, partsFileText)
  const { data, error, parseError, dataUpdatedAt, refetch } = useProjectJson(projectId, PROJECT_PARTS_FILE)
  const store = hardwareEdits(baseUrl, projectId)
  const { unsaved, saving, failure } = useStore(store)

  const state = useMemo(() => bomPartsState({ data, error, parseError }), [data, error, parseError])
  const parts = useMemo(() => withEdits(state.parts, unsaved), [state, unsaved])

  /** Whenever the file could be read again, what couldn't be saved before has another chance. */
  const saveTheRest = useEffectEvent(() => {
    if (state.status === 'ok' && unsaved.length > 0 && saving === 0) void saveHardware(store, file)
  })
  useEffect(() => saveTheRest(), [state.status, dataUpdatedAt])
  useProjectExitGuard(projectId, failure && 'Changes to the extra hardware are not saved yet.')

  return {
    state,
    /** Empty as long as the file can't be edited. */
    parts,
    isSaving: saving > 0,
    failure,
    refetch,
    /** Shows at once. Answers what is saved then, or null when that has failed. */
    edit: useCallback((...edits: HardwareEdit[]) => saveHardware(store, file, ...edits), [store, file]),
    discard: () => store.setState({ unsaved: [], failure: null }),
  }
}
export type Hardware = ReturnType<typeof useHardware>

import type { Changes } from '@orvenix/common/changes'
import { computerOf } from '@orvenix/common/loopback'
import type { Settings } from '@orvenix/model/settings'
import { useEffect } from 'react'
import { useCore } from '../../../data/connection/provider.tsx'
import { askBeforeClosing } from '../../kit/closing.ts'
import { type UiState, useUiStore } from '../../state/ui-store.ts'

/** What has been changed in the open dialog and isn't saved. */
interface SettingsEdit {
  changes: Changes<Settings>
  /** The theme to go back to. */
  themeBefore: UiState['themeId']
}

let kept: (SettingsEdit & { computer: string }) | null = null
askBeforeClosing(() => kept !== null)

/** Whose settings these are. */
const useComputer = (): string => computerOf(useCore().baseUrl)

/** What a dialog held that went with the connection: all screens go while the core service starts again. */
export function useKeptEdit(): SettingsEdit | null {
  const computer = useComputer()
  return kept?.computer === computer ? kept : null
}

/** Keeps it until the user closes the dialog. */
export function useKeepEdit(edit: SettingsEdit | null): void {
  const computer = useComputer()
  useEffect(() => {
    kept = edit && { ...edit, computer }
  })
  useEffect(() => {
    return () => {
      if (!useUiStore.getState().settingsOpen) kept = null
    }
  }, [])
}

import { record } from '@orvenix/common/record'
import type { WorkspaceView } from '../../mechanical/scene/scene-types.ts'
import { parseWorkspaceView } from '../../mechanical/scene/workspace-view.ts'
import type { DesignerState } from './designer-state.ts'
import { steps } from './workflow.ts'

// Remembered as long as the window is open: where the camera was, and which step and board.

interface RememberedView extends Pick<DesignerState, 'step' | 'confirmedSelection'> {
  camera: WorkspaceView
  selected: string | null
}

type Place = Partial<Pick<DesignerState, 'step' | 'selectedBoard' | 'confirmedSelection'>>

export function rememberedView(key: string): Place & { camera: WorkspaceView | null } {
  let saved: Record<string, unknown> = {}
  try {
    saved = record(JSON.parse(sessionStorage.getItem(key) ?? '{}')) ?? {}
  } catch {
    // It opens as it does for the first time.
  }
  const { camera, selected, confirmedSelection } = saved
  const step = steps.find((one) => one === saved['step'])
  return {
    camera: parseWorkspaceView(camera),
    ...(step && { step }),
    ...(typeof selected === 'string' && { selectedBoard: selected }),
    ...('confirmedSelection' in saved && {
      confirmedSelection: typeof confirmedSelection === 'string' ? confirmedSelection : null,
    }),
  }
}

export function rememberView(key: string, view: RememberedView): void {
  try {
    sessionStorage.setItem(key, JSON.stringify(view))
  } catch {
    // It opens as it does for the first time.
  }
}

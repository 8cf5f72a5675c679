/*
 * Draws the button that flips boardOpen in the UI store. Its title and aria-expanded read that
 * same flag, so they also follow changes made elsewhere, and the host platform decides how the
 * shortcut names its modifier key.
 */
import { modKey } from '../../../bridge/adapters.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { IconButton } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { useUiStore } from '../../state/ui-store.ts'

/** Shows or hides the pane with the board beside the conversation. */
export function BoardPanelToggle() {
  const { host } = useCore()
  const open = useUiStore((state) => state.boardOpen)
  return (
    <IconButton
      size="sm"
      title={`${open ? 'Hide' : 'Show'} board panel (${modKey(host.platform)} + Shift + B)`}
      aria-expanded={open}
      aria-controls="board"
      data-testid="workspace-board-toggle"
      onClick={() => useUiStore.getState().toggleBoard()}
    >
      <Icon name="panel" aria-hidden />
    </IconButton>
  )
}

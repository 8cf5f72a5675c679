import { BOARD_VIEWS } from '../../state/board-views.ts'
import { type BoardTab, useUiStore } from '../../state/ui-store.ts'

interface Props {
  tab: BoardTab
  canvas?: boolean
  exportFocus?: boolean
  onOpenChecks?: () => void
  onShowPreview?: () => void
}

/** The screen of a board view, which begins afresh with each project. */
export function TabBody({ tab, ...rest }: Props) {
  const projectId = useUiStore((state) => state.activeProjectId)
  const View = BOARD_VIEWS[tab]
  return View && <View key={`${projectId}/${tab}`} {...rest} />
}

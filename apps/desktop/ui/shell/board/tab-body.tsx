import { Suspense } from 'react'
import { BOARD_VIEWS } from '../../state/board-views.ts'
import { type BoardTab, useUiStore } from '../../state/ui-store.ts'

interface Props {
  tab: BoardTab
  canvas?: boolean
  exportFocus?: boolean
  onOpenChecks?: () => void
}

/** The screen of a board view, which begins afresh with each project. */
export function TabBody({ tab, ...rest }: Props) {
  const projectId = useUiStore((state) => state.activeProjectId)
  const View = BOARD_VIEWS[tab]
  return (
    View && (
      <Suspense fallback={tab === 'placement' && <p className="p-6 text-muted">Opening placement workspace…</p>}>
        <View key={`${projectId}/${tab}`} {...rest} />
      </Suspense>
    )
  )
}

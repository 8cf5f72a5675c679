import { type ReactNode, useEffect } from 'react'
import { useCore } from '../../data/connection/provider.tsx'
import { Button } from '../kit/button.tsx'
import { Icon } from '../kit/icon.tsx'
import { Tooltip } from '../kit/popups/tooltip.tsx'
import { WORKSPACE_AREAS } from '../state/view-facts.ts'
import type { WorkspaceLocation } from '../state/locations.ts'
import { useUiStore } from '../state/ui-store.ts'

/** Leads to where the user was before in the project. */
export function WorkspaceBackButton() {
  const { baseUrl } = useCore()
  const projectId = useUiStore((state) => state.activeProjectId)
  const last = useUiStore((state) => state.navigationHistory.at(-1))
  useEffect(() => useUiStore.getState().setNavigationEndpoint(baseUrl), [baseUrl])

  const face = (
    <>
      <Icon name="chevronLeft" width={16} height={16} aria-hidden />
      <span className="max-[900.01px]:hidden">Back</span>
    </>
  )
  // What stands beside it stays where it is when the first step has been made.
  if (!last || last.projectId !== projectId) return <Placeholder>{face}</Placeholder>
  const title = `Back to ${placeName(last)}`
  return (
    <Tooltip text={title}>
      <Button variant="ghost" size="sm" aria-label={title} onClick={() => useUiStore.getState().navigateBack()}>
        {face}
      </Button>
    </Tooltip>
  )
}

const Placeholder = ({ children }: { children: ReactNode }) => (
  <span aria-hidden className="zq-button invisible" data-variant="ghost" data-size="sm">
    {children}
  </span>
)

function placeName(location: WorkspaceLocation): string | undefined {
  if (location.orderFlowOpen) return 'Order preparation'
  if (location.inventoryOpen) return 'Inventory'
  if (location.openSourceId) return 'Open source'
  return WORKSPACE_AREAS.find(({ id }) => id === location.area)?.label
}

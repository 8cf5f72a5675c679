import { useCore } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { OwnedArtworkWorkspace } from './owned-artwork-workspace.tsx'

/** The artwork of the open project, or the one that belongs to none. Each project of each core service begins afresh. */
export function ArtTab() {
  const { baseUrl } = useCore()
  const projectId = useUiStore((ui) => ui.activeProjectId)
  return <OwnedArtworkWorkspace key={JSON.stringify([baseUrl, projectId])} projectId={projectId} />
}

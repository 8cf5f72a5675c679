/*
 * Receives links from the host and turns them into changes of the page. Both bridges ask once for
 * a link that is already waiting and then listen for later ones. Catalog links end in the UI
 * store, as an entry shown or a copy opened; shared-project links are kept in local state and
 * rendered as a dialog screen.
 */
import { OpenSharedProjectIntent, type OpenCatalogIntent } from '@orvenix/model/links'
import { useEffect, useState } from 'react'
import type { DesktopBridge } from '../../../bridge/contract/channels.ts'
import { useRemixOpenSource } from '../../../data/accessors/catalog.ts'
import { openProject } from '../../state/opening.ts'
import { SCREENS } from '../../state/screens.ts'
import { useUiStore } from '../../state/ui-store.ts'

type CatalogLinks = Pick<DesktopBridge, 'onOpenCatalog' | 'pendingOpenCatalog'>
type SharedProjectLinks = Pick<DesktopBridge, 'onOpenSharedProject' | 'pendingOpenSharedProject'>

/** Follows links to entries of the open-source catalog. */
export function OpenCatalogBridge({ bridge }: { bridge: CatalogLinks }) {
  const { mutateAsync: remix } = useRemixOpenSource()
  useEffect(() => {
    const follow = async (intent: OpenCatalogIntent) => {
      // False when no copy was asked for and null when copying failed. Both lead to showEntry, so
      // a failed copy still brings the user to the entry.
      const copy = intent.remix && (await remix(intent.catalogId).catch(() => null))
      if (copy) openCopy(copy.project.id)
      else showEntry(intent.catalogId)
    }
    void bridge.pendingOpenCatalog().then((intent) => intent && follow(intent))
    // The returned function becomes the effect's cleanup, so a new bridge does not leave the old
    // listener behind.
    return bridge.onOpenCatalog((intent) => void follow(intent))
  }, [bridge, remix])
  return null
}

function showEntry(catalogId: string): void {
  const ui = useUiStore.getState()
  ui.setSidebarListTab('open_source')
  ui.setActiveOpenSourceId(catalogId)
}

function openCopy(projectId: string): void {
  // Must come first: when the project is not opened, the thread, tabs and composer stay as they
  // are.
  if (!openProject(projectId)) return
  const ui = useUiStore.getState()
  ui.setActiveThread(null)
  ui.setSidebarListTab('projects')
  ui.setBoardTab('pcb')
  ui.setBoardOpen(true)
  ui.focusComposer()
}

/** Follows links to projects that others have shared: the latest one is open until it is closed. */
export function OpenSharedProjectBridge({ bridge }: { bridge: SharedProjectLinks }) {
  const [intent, setIntent] = useState<OpenSharedProjectIntent | null>(null)
  useEffect(() => {
    const follow = (received: unknown) => {
      // What arrives is typed as unknown and is checked here. A failed parse, as with null when no
      // link waits, has no data and leaves the open intent in place.
      const { data } = OpenSharedProjectIntent.safeParse(received)
      if (data) setIntent(data)
    }
    void bridge.pendingOpenSharedProject().then(follow)
    return bridge.onOpenSharedProject(follow)
  }, [bridge])

  const { sharedProject: SharedProject, teamProjects: TeamProjects } = SCREENS
  const onClose = () => setIntent(null)
  // The key is the id in the link, so a link to another project builds its screen anew, while the
  // same link again keeps the open one.
  return (
    <>
      {intent && 'shareId' in intent && SharedProject && (
        <SharedProject key={intent.shareId} shareId={intent.shareId} onClose={onClose} />
      )}
      {intent && 'projectId' in intent && TeamProjects && (
        <TeamProjects key={intent.projectId} initialProjectId={intent.projectId} onClose={onClose} />
      )}
    </>
  )
}

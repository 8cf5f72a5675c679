import { lazy, type ReactNode, useEffect } from 'react'
import type { CoreSupervisorStatus } from '../../bridge/contract/channels.ts'
import { useCore } from '../../core/provider.tsx'
import { useAppActions } from './app-actions.ts'
import { AppShell } from './app-shell.tsx'
import { CloseProjectDialog } from './close-project-dialog.tsx'
import { useMenuCommands } from './menu-commands.ts'
import { OnDemand } from './on-demand.tsx'
import { SCREENS } from './screens.ts'
import { useShortcuts } from './shortcuts.ts'

const loadPalette = () => import('./command-palette.tsx')
const CommandPalette = lazy(async () => ({ default: (await loadPalette()).CommandPalette }))

/** The workspace with all that can open above it. */
export function MainScreen({ coreStatus }: { coreStatus?: CoreSupervisorStatus | null }) {
  const { host, sseStatus } = useCore()
  const actions = useAppActions()
  useShortcuts(actions, host.platform)
  useMenuCommands(host, actions)
  // Whoever opens the palette goes on typing at once.
  useEffect(() => {
    const idle = requestIdleCallback(() => void loadPalette())
    return () => cancelIdleCallback(idle)
  }, [])

  return (
    <>
      <AppShell
        onNewChat={actions.newChat}
        coreStatus={coreStatus}
        banner={sseStatus === 'reconnecting' && <Banner>Reconnecting to core events...</Banner>}
      />
      <CloseProjectDialog />
      <OnDemand screen={CommandPalette} open={(ui) => ui.paletteOpen} />
      <OnDemand screen={SCREENS.settings} open={(ui) => ui.settingsOpen} />
      <OnDemand screen={SCREENS.whatsNew} open={(ui) => ui.whatsNewOpen} />
      <OnDemand screen={SCREENS.sketchPad} open={(ui) => ui.sketchOpen} />
      <ProfileWindow />
    </>
  )
}

export const ProfileWindow = () => <OnDemand screen={SCREENS.profile} open={(ui) => ui.profileOpen} />

const Banner = ({ children }: { children: ReactNode }) => (
  <p role="status" className="flex-none bg-panel-2 px-6 py-1.5 text-center text-sm text-warning">
    {children}
  </p>
)

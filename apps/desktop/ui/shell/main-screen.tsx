import { isLoopback } from '@orvenix/common/loopback'
import { type ReactNode, useEffect } from 'react'
import type { CoreSupervisorStatus } from '../../bridge/contract/channels.ts'
import { useProject } from '../../data/accessors/projects.ts'
import { isMissing } from '../../data/connection/http-error.ts'
import { useCore } from '../../data/connection/provider.tsx'
import { onDemand } from '../kit/on-demand.tsx'
import { useAppActions } from './commands/app-actions.ts'
import { AppShell } from './app-shell.tsx'
import { CloseProjectDialog } from './close-project-dialog.tsx'
import { useMenuCommands } from './commands/menu-commands.ts'
import { KeptScreen } from './kept-screen.tsx'
import './install-board-views.ts'
import './install-screens.ts'
import { useKeptBoardChoice } from '../state/navigation.ts'
import { SCREENS } from '../state/screens.ts'
import { useUiStore } from '../state/ui-store.ts'
import { useShortcuts } from './commands/shortcuts.ts'
import { useWindowTitle } from './window-title.ts'

const CommandPalette = onDemand(async () => (await import('./commands/command-palette.tsx')).CommandPalette)

// From the window down to the screens of the features:
//
//   main.tsx                     finds out where the page runs
//     start/desktop-app.tsx      waits for the core service; start/browser-app.tsx in a plain browser
//       start/app-inner.tsx      privacy choice and sign-in, each once
//         main-screen.tsx        dialogs, and in commands/ shortcuts, menu and palette
//           app-shell.tsx        the layout: canvas/canvas-workspace.tsx or classic/classic-app-shell.tsx
//             board/, SCREENS    the board's views, the conversation and all others, see install-screens.ts

/** The workspace with all that can open above it. */
export function MainScreen({ coreStatus }: { coreStatus?: CoreSupervisorStatus | null }) {
  const { baseUrl, host, sseStatus } = useCore()
  const actions = useAppActions()
  const { error } = useProject(useUiStore((ui) => ui.activeProjectId))
  useShortcuts(actions, host.platform)
  useMenuCommands(host, actions)
  useWindowTitle()
  useKeptBoardChoice()
  // Whoever opens the palette goes on typing at once.
  useEffect(() => {
    const preload = () => void CommandPalette.preload()
    if ('requestIdleCallback' in window) {
      const idle = requestIdleCallback(preload)
      return () => cancelIdleCallback(idle)
    }
    const soon = setTimeout(preload, 1000) // Safari can't tell when it is idle
    return () => clearTimeout(soon)
  }, [])

  return (
    <>
      <AppShell
        onNewChat={actions.newChat}
        coreStatus={coreStatus}
        banner={
          sseStatus === 'reconnecting' ? (
            <Banner>
              Reconnecting to core events...
              {!isLoopback(baseUrl) && ' Your computer can’t be reached. It may be off, asleep or without a network.'}
            </Banner>
          ) : (
            isMissing(error) && (
              <Banner>This project isn’t there any more. Its folder may have been moved or deleted.</Banner>
            )
          )
        }
      />
      <CloseProjectDialog />
      <KeptScreen screen={CommandPalette} open={(ui) => ui.paletteOpen} />
      <KeptScreen screen={SCREENS.settings} open={(ui) => ui.settingsOpen} />
      <KeptScreen screen={SCREENS.whatsNew} open={(ui) => ui.whatsNewOpen} />
      <KeptScreen screen={SCREENS.sketchPad} open={(ui) => ui.sketchOpen} />
      <ProfileWindow />
    </>
  )
}

export const ProfileWindow = () => <KeptScreen screen={SCREENS.profile} open={(ui) => ui.profileOpen} />

const Banner = ({ children }: { children: ReactNode }) => (
  <p role="status" className="flex-none bg-panel-2 px-6 py-1.5 text-center text-sm text-warning">
    {children}
  </p>
)

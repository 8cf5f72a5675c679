import { AppShell } from './app-shell.tsx'
import { CloseProjectDialog } from './close-project-dialog.tsx'
import { CommandPalette } from './command-palette.tsx'
import { ScreenDialog } from './screen-dialog.tsx'
import type { WorkspaceProps } from './workspace.ts'

/** The workspace with all that can open above it. */
export default function MainScreen(props: WorkspaceProps) {
  return (
    <>
      <AppShell {...props} />
      <CloseProjectDialog />
      <CommandPalette />
      <ScreenDialog screen="settings" open={(ui) => ui.settingsOpen} />
      <ScreenDialog screen="whatsNew" open={(ui) => ui.whatsNewOpen} />
      <ScreenDialog screen="sketchPad" open={(ui) => ui.sketchOpen} />
      <ScreenDialog screen="profile" open={(ui) => ui.profileOpen} />
    </>
  )
}

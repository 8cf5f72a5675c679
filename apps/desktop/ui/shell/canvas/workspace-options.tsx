/*
 * The window's menu of actions for the open project and for the app. Most entries set a flag in
 * the UI store, and whatever reads that flag does the showing. Renaming and deleting go to
 * `onDialog` instead, because that dialog's state belongs to the workspace. Entries that concern a
 * project appear only while one is open.
 */
import type { ReactNode } from 'react'
import { Icon, type IconName } from '../../kit/icon.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { SCREENS } from '../../state/screens.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { hasComputers, openComputers, useSavedHosts } from '../browser/use-saved-hosts.ts'
import type { ProjectDialog } from './project-dialogs.tsx'
import type { Canvas } from './use-canvas.ts'

interface Props {
  canvas: Canvas
  /**
   * Only asks for a dialog. Nothing is renamed or deleted from the menu itself.
   */
  onDialog: (dialog: ProjectDialog) => void
}

export function WorkspaceOptions({ canvas, onDialog }: Props) {
  // The same `isDraft` that words the entries travels with the rename and delete requests, so the
  // dialog knows whether it is about an idea or a project.
  const { projectId: id, name, isDraft } = canvas
  // The Computers entry depends on the saved hosts, and this hook is what lets it appear or go
  // when they change.
  const canSwitch = useSavedHosts(hasComputers)
  // A snapshot is enough here because only actions are taken from it. A value read this way would
  // not update the menu, which is why `ConversationFocus` subscribes for itself.
  const ui = useUiStore.getState()
  // Either may be absent. The divider at the end of the menu is drawn only if at least one of them
  // is there.
  const { whatsNewLink: WhatsNewLink, updateBadge: UpdateBadge } = SCREENS
  return (
    <WorkspaceMenu align="end" ariaLabel="Workspace options" label={<Icon name="more" aria-hidden />}>
      {id && (
        <>
          <p className="zq-menu-caption">Current project</p>
          <Option icon="compose" onClick={() => onDialog({ change: { id, name, action: 'rename', isDraft } })}>
            {isDraft ? 'Rename idea' : 'Rename project'}
          </Option>
          <Option icon="close" onClick={() => ui.requestProjectClose(true)}>
            Close project · Home
          </Option>
          <Option icon="trash" onClick={() => onDialog({ change: { id, name, action: 'delete', isDraft } })}>
            {isDraft ? 'Delete idea' : 'Delete project'}
          </Option>
          <Option icon="sidebar" onClick={() => ui.setCanvasNavigationOpen(true)}>
            Project conversations
          </Option>
          <div className="zq-menu-divider" />
        </>
      )}
      {!id && (
        <Option icon="sidebar" onClick={() => ui.setCanvasNavigationOpen(true)}>
          Projects &amp; conversations
        </Option>
      )}
      <Option icon="search" onClick={() => ui.setPaletteOpen(true)}>
        Search commands
      </Option>
      <Option icon="settings" onClick={() => ui.setSettingsOpen(true)}>
        Settings
      </Option>
      {canSwitch && (
        <Option icon="computer" onClick={openComputers}>
          Computers
        </Option>
      )}
      <Option icon="library" onClick={() => ui.setInventoryOpen(true)}>
        Parts inventory
      </Option>
      {id && <ConversationFocus />}
      <Option icon="panel" onClick={() => ui.setCanvasMode(false)}>
        Use classic layout
      </Option>
      {(WhatsNewLink || UpdateBadge) && (
        <>
          <div className="zq-menu-divider" />
          {WhatsNewLink && <WhatsNewLink />}
          {UpdateBadge && (
            <div data-keeps-menu>
              <UpdateBadge />
            </div>
          )}
        </>
      )}
    </WorkspaceMenu>
  )
}

/**
 * The icon is hidden from assistive technology, so the text in `children` is the button's whole
 * accessible name and must not be left out.
 */
function Option({ icon, onClick, children }: { icon: IconName; onClick: () => void; children: ReactNode }) {
  return (
    <button type="button" onClick={onClick}>
      <Icon name={icon} width={16} height={16} className="text-muted" aria-hidden />
      {children}
    </button>
  )
}

function ConversationFocus() {
  const boardOpen = useUiStore((state) => state.boardOpen)
  // The assistant is shut in both directions. With the board open, the click hides it and the
  // entry then offers the way back to the canvas. The next click brings the board back, without
  // the assistant open over it.
  const toggle = () => {
    useUiStore.getState().toggleBoard()
    useUiStore.getState().setAssistantOpen(false)
  }
  return (
    <Option icon={boardOpen ? 'sparkles' : 'pcb'} onClick={toggle}>
      {boardOpen ? 'Focus conversation' : 'Return to canvas'}
    </Option>
  )
}

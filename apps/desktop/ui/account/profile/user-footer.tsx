/*
 * Draws the signed-in user at the foot of the chats, with a settings button and a menu that opens
 * above the page from the user's row. The auth store decides whether there is a footer at all, and
 * its state is handed down to the menu entries. Whether the menu is open is kept here, while
 * settings and inventory are opened through the UI store. Local mode is marked in the tooltip, by
 * a dot on the row and by a badge in the menu.
 */
import type { AuthState } from '@orvenix/model/sign-in'
import { useRef, useState } from 'react'
import { modKey } from '../../../bridge/adapters.ts'
import { useAuthStore } from '../../../data/connection/auth-store.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { AnchoredMenu } from '../../kit/popups/anchored-menu.tsx'
import { IconButton } from '../../kit/button.tsx'
import { MenuItem } from '../../kit/popups/context-menu.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Badge, Kbd } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { principalLabel } from './account-label.ts'
import { Avatar } from './avatar.tsx'

/** Who is signed in, at the foot of the list of chats, with the ways to what is theirs. */
export function UserFooter() {
  const state = useAuthStore((store) => store.state)
  // While the state is null, pending or signed out, this gives false or undefined, and React
  // renders nothing. Mounting the inner part only when signed in also drops an open menu at
  // sign-out.
  return state?.status === 'signed_in' && <SignedInFooter state={state} />
}

function SignedInFooter({ state }: { state: AuthState }) {
  const { host } = useCore()
  const [isOpen, setOpen] = useState(false)
  // The menu is placed by this button, so the ref has to stay on it.
  const buttonRef = useRef<HTMLButtonElement>(null)
  const { principal, mode } = state
  const label = principalLabel(principal, mode)
  const email = principal?.email
  const isLocal = mode === 'local'
  const settingsKeys = `${modKey(host.platform)} + ,`
  // Read once without subscribing: only a setter is needed, so changes in the UI store don't
  // render the footer again.
  const { setSettingsOpen } = useUiStore.getState()
  return (
    <footer data-testid="user-footer" className="flex flex-none items-center gap-1 border-t border-line p-2">
      <Tooltip
        text={`${label}${email ? ` (${email})` : ''}${isLocal ? ' · Local mode' : ''}`}
        className="flex-1 *:min-w-0 *:flex-1"
      >
        <button
          ref={buttonRef}
          type="button"
          className="zq-row"
          data-testid="user-menu-button"
          aria-haspopup="menu"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          <Avatar label={label} />
          <span className="min-w-0 truncate">{label}</span>
          {isLocal && <LocalModeDot />}
        </button>
      </Tooltip>
      <IconButton
        title={`Settings (${settingsKeys})`}
        size="sm"
        onClick={() => {
          // This button lies outside the menu, so it has to close the menu itself before the
          // settings open.
          setOpen(false)
          setSettingsOpen(true)
        }}
      >
        <Icon name="settings" width={16} height={16} aria-hidden />
      </IconButton>
      {isOpen && (
        <AnchoredMenu
          anchorRef={buttonRef}
          label="Account"
          className="w-64"
          reserve={8}
          maxHeight={480}
          align="start"
          closesOnBlur
          onClose={() => setOpen(false)}
        >
          <div className="px-2.5 py-1.5 wrap-anywhere">
            <div className="flex items-center justify-between gap-2">
              <b className="min-w-0 font-medium">{label}</b>
              {isLocal && <Badge tone="warning">Local mode</Badge>}
            </div>
            {email && <p className="zq-hint">{email}</p>}
          </div>
          <div className="zq-menu-divider" />
          <Entries state={state} settingsKeys={settingsKeys} onClose={() => setOpen(false)} />
        </AnchoredMenu>
      )}
    </footer>
  )
}

/**
 * The colour alone says nothing to a screen reader, so the dot holds the words as hidden text.
 */
const LocalModeDot = () => (
  <Tooltip text="Local mode: running with --local-auth; no Tallvine account">
    <span data-testid="local-mode-status" className="zq-dot" data-tone="warning">
      <span className="sr-only">Local mode</span>
    </span>
  </Tooltip>
)

/**
 * The account entry asks for the settings at 'auth'; profile.test.tsx expects the "Profile &
 * account" dialog from it.
 */
function Entries(props: { state: AuthState; settingsKeys: string; onClose: () => void }) {
  const { mode, dashboardUrl } = props.state
  const { host } = useCore()
  const { setSettingsOpen, setInventoryOpen } = useUiStore.getState()
  // A plain function, not a component, so the entries become MenuItem elements directly in the
  // menu. Only one of them passes keys, and the others show no shortcut.
  const entry = (label: string, open: () => unknown, keys?: string) => (
    <MenuItem
      onClick={() => {
        // The menu closes first, so that it isn't still open when the entry brings up its own
        // window.
        props.onClose()
        open()
      }}
    >
      <span className="flex-1">{label}</span>
      {keys && <Kbd>{keys}</Kbd>}
    </MenuItem>
  )
  // The dashboard entry needs an address from the state and is left out in local mode, even if
  // there is one.
  return (
    <>
      {entry('Account', () => setSettingsOpen(true, 'auth'))}
      {entry('Settings', () => setSettingsOpen(true), props.settingsKeys)}
      {entry('Keyboard shortcuts', () => setSettingsOpen(true, 'shortcuts'))}
      {entry('Parts Inventory', () => setInventoryOpen(true))}
      {mode !== 'local' && dashboardUrl && entry('tallvine dashboard ↗', () => host.openExternal(dashboardUrl))}
    </>
  )
}

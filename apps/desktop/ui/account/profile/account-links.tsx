import { useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Icon } from '../../kit/icon.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { CloudAccount } from './cloud-account.tsx'

// What belongs to an account and is settled elsewhere.

export const SharedProjects = ({ busy, onOpen }: { busy: boolean; onOpen: () => void }) => (
  <div>
    <button type="button" className="zq-row -mx-2.5 w-[calc(100%+20px)]" disabled={busy} onClick={onOpen}>
      <Icon name="folder" width={16} height={16} className="text-muted" aria-hidden />
      <b className="flex-1 font-medium">Projects shared with me</b>
      <Icon name="chevronRight" width={14} height={14} aria-hidden />
    </button>
    <p className="zq-hint">
      Signing in doesn’t publish projects or grant access. Manage each project’s access in Share.
    </p>
  </div>
)

export function AgentConnections({ busy }: { busy: boolean }) {
  const openSettings = () => {
    const ui = useUiStore.getState()
    ui.setProfileOpen(false)
    ui.setSettingsOpen(true, 'agents')
  }
  return (
    <div>
      <div className="flex items-center justify-between gap-2">
        <b className="font-medium">Agent connections</b>
        <Button variant="ghost" size="sm" className="-me-2.5" disabled={busy} onClick={openSettings}>
          Agent settings
          <Icon name="chevronRight" width={14} height={14} aria-hidden />
        </Button>
      </div>
      <p className="zq-hint">Claude, Codex and other agents sign in separately from your Tallvine account.</p>
    </div>
  )
}

/** Asks the cloud only while it is unfolded. */
export function Organisation({ dashboardUrl }: { dashboardUrl: string | undefined }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <details onToggle={({ currentTarget }) => setOpen(currentTarget.open)}>
      <DisclosureSummary icon="person" label="Dashboard & organization" variant="compact" />
      {isOpen && <CloudAccount dashboardUrl={dashboardUrl} />}
    </details>
  )
}

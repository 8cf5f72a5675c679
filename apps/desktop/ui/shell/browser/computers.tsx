import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Badge } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { StartCard } from '../start/start-card.tsx'
import { activeHost, type SavedHost } from './saved-hosts.ts'
import { useSavedHosts } from './use-saved-hosts.ts'

interface SwitchProps {
  onSwitch: (computer: SavedHost) => void
}

/** The computers that this browser was paired with. */
function ComputersPanel({ onSwitch }: SwitchProps) {
  const { saved, setActive, remove } = useSavedHosts()
  if (saved.hosts.length === 0) {
    return (
      <EmptyState title="No computers paired">
        On a computer running Tallvine, open Settings › Remote access › Pair a device and follow the web link it shows.
      </EmptyState>
    )
  }
  return (
    <>
      <ul aria-label="Computers">
        {saved.hosts.map((computer) => {
          const { host, coreName } = computer
          const isActive = host === saved.active
          return (
            <li key={host} className="flex items-center gap-2 border-b border-line py-3 first:pt-0">
              <div className="min-w-0 flex-1">
                <div className="flex items-center gap-2">
                  <Tooltip cut text={coreName} className="block truncate font-medium">
                    {coreName}
                  </Tooltip>
                  {isActive && <Badge tone="success">current</Badge>}
                </div>
                <Tooltip cut text={host} className="zq-ref block truncate text-muted">
                  {host}
                </Tooltip>
              </div>
              {!isActive && (
                <Button
                  size="sm"
                  aria-label={`Use ${coreName}`}
                  onClick={() => {
                    setActive(host)
                    onSwitch(computer)
                  }}
                >
                  Use
                </Button>
              )}
              <Tooltip text="Forget this computer in this browser. Its device token stays listed on the computer until revoked there.">
                <Button
                  size="sm"
                  variant="danger"
                  aria-label={`Remove ${coreName}`}
                  onClick={() => {
                    if (confirm(`Forget ${coreName}? This browser will need pairing again.`)) remove(host)
                  }}
                >
                  Remove
                </Button>
              </Tooltip>
            </li>
          )
        })}
      </ul>
      <p className="zq-hint pt-3">
        Removing a computer here does not revoke its device token; do that on the computer under Settings › Remote
        access.
      </p>
    </>
  )
}

/** Stands in place of the application while no computer is connected. */
export function ComputersScreen({ onSwitch, shutOutBy }: SwitchProps & { shutOutBy?: string | undefined }) {
  const active = useSavedHosts(({ saved }) => activeHost(saved))
  return (
    <StartCard>
      {shutOutBy !== undefined && (
        <p role="alert" className="text-danger">
          {shutOutBy} doesn’t let this browser in any more. Pair it with that computer again to go on.
        </p>
      )}
      <p className="text-muted">
        This is the browser client. It attaches to a computer running Tallvine over your tailnet; nothing runs here.
      </p>
      <div>
        <ComputersPanel onSwitch={onSwitch} />
      </div>
      {active && shutOutBy === undefined && (
        <div className="zq-actions">
          <Button variant="primary" onClick={() => onSwitch(active)}>
            Open {active.coreName}
          </Button>
        </div>
      )}
    </StartCard>
  )
}

/** The same above the application. */
export function ComputersDialog() {
  const { computersDialogOpen, setComputersDialogOpen } = useSavedHosts()
  return (
    <Dialog
      open={computersDialogOpen}
      title="Computers"
      className="w-[520px]"
      onClose={() => setComputersDialogOpen(false)}
    >
      <ComputersPanel onSwitch={() => location.reload()} />
    </Dialog>
  )
}

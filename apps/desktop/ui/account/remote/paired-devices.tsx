/*
 * Lists the paired devices, revokes them and starts the pairing of a new one. A successful start
 * fills pairing.data, and that alone mounts PairingDialog; closing the dialog resets it. The table
 * shows whatever list is at hand, even if a later read failed; the error and the spinner appear
 * when there is none.
 */
import type { RemoteSettings } from '@orvenix/model/settings'
import { useCancelPairing, useDevices, useRevokeDevice, useStartPairing } from '../../../data/accessors/remote.ts'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { relative } from './durations.ts'
import { PairingDialog } from './pairing-dialog.tsx'
import { daemonError } from './remote-labels.ts'

/**
 * isOpen governs the pairing button and its hint, not the dialog. Devices can be listed and
 * revoked while it is false.
 */
interface Props {
  /** Whether devices can come in at all. */
  isOpen: boolean
  setting: RemoteSettings
}

/** Who may come in from elsewhere. Whoever is revoked is out at once. */
export function PairedDevices({ isOpen, setting }: Props) {
  const devices = useDevices()
  // One mutation serves all rows. Its variables hold the id being revoked, so that just this row's
  // button is disabled meanwhile.
  const revoke = useRevokeDevice()
  const pairing = useStartPairing()
  const cancelPairing = useCancelPairing()
  // One alert serves both actions, and a pairing error hides a revoking one.
  const failure = pairing.error ?? revoke.error
  return (
    <section aria-labelledby="paired-devices" className="mt-5 flex flex-col gap-3 border-t border-line pt-4">
      <header className="flex items-center justify-between gap-2">
        <h3 id="paired-devices" className="text-lg">
          Paired devices
        </h3>
        <Button
          variant="primary"
          disabled={!isOpen || pairing.isPending}
          onClick={() => {
            // An old revoking error belongs to another mutation and would otherwise stay in the
            // alert beside the new pairing.
            revoke.reset()
            pairing.mutate()
          }}
        >
          Pair a device
        </Button>
      </header>
      {!isOpen && <p className="zq-hint">Turn remote access on to pair a phone.</p>}
      {failure && (
        <p role="alert" className="text-danger">
          {daemonError(failure)}
        </p>
      )}
      {devices.data && devices.data.length > 0 ? (
        <table className="zq-table" aria-labelledby="paired-devices">
          <tbody>
            {devices.data.map(({ id, label, platform, lastSeenAt }) => (
              <tr key={id}>
                <td className="break-words">{label}</td>
                <td className="text-muted">{platform}</td>
                <td className="whitespace-nowrap text-muted">seen {relative(lastSeenAt)}</td>
                <td className="text-end">
                  <Button
                    variant="danger"
                    size="sm"
                    aria-label={`Revoke ${label}`}
                    disabled={revoke.isPending && revoke.variables === id}
                    onClick={() => revoke.mutate(id)}
                  >
                    Revoke
                  </Button>
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      ) : devices.data ? (
        <EmptyState title="No devices yet">Pair a phone to see your projects and chats from it.</EmptyState>
      ) : devices.isError ? (
        <LoadError title="The paired devices couldn’t be read" onRetry={() => void devices.refetch()} />
      ) : (
        <Spinner />
      )}
      {pairing.data && (
        <PairingDialog
          pairing={pairing.data}
          setting={setting}
          onClose={() => {
            // Clears pairing.data, which takes the dialog away. The dialog calls this for its Done
            // button too, so cancelPairing also runs after a device has paired.
            pairing.reset()
            cancelPairing()
          }}
        />
      )}
    </section>
  )
}

import { REMOTE_DEFAULT_PORT } from '@orvenix/model/endpoints'
import { NotificationSettings, RemoteSettings } from '@orvenix/model/settings'
import { useRemoteState, useTailscaleServe } from '../../../data/accessors/remote.ts'
import { useChangeSettings, useSettings } from '../../../data/accessors/service.ts'
import { isLoopback } from '@orvenix/common/loopback'
import { useCore } from '../../../data/connection/provider.tsx'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { Select } from '../../kit/fields/field.tsx'
import { Badge, Spinner } from '../../kit/marks.tsx'
import { SavedText } from '../settings/saved-text.tsx'
import { ReadError } from '../../widgets/read-error.tsx'
import { EndpointList, Row } from '../settings/widgets.tsx'
import { KIND_LABEL, preferableKinds, unreachableReason } from './endpoint-labels.ts'
import { PairedDevices } from './paired-devices.tsx'
import { RelayRow } from './relay-row.tsx'
import { daemonError, portIn } from './remote-labels.ts'
import { TailscaleRow } from './tailscale-row.tsx'

/** A paired browser may not ask: who gets in is decided at the computer itself. */
const useIsHere = (): boolean => isLoopback(useCore().baseUrl)

/** Stands beside the section's heading. */
export const RemoteBadge = () => useIsHere() && <ListeningBadge />

function ListeningBadge() {
  const { data: status } = useRemoteState()
  if (!status) return null
  return status.enabled ? (
    <Badge tone="success">{`listening on ${status.host}:${status.port}`}</Badge>
  ) : (
    <Badge>off</Badge>
  )
}

/** How phones and other browsers reach this computer, and which of them may. Everything here acts at once. */
export const RemoteSection = () =>
  useIsHere() ? (
    <RemoteSettingsHere />
  ) : (
    <EmptyState title="Set up at the computer itself">
      Open Tallvine on the computer that this page works with to see its paired devices and how it is reached.
    </EmptyState>
  )

function RemoteSettingsHere() {
  const remote = useRemoteState()
  const settings = useSettings()
  const change = useChangeSettings()
  const serve = useTailscaleServe()
  const { data: status } = remote

  const setting = settings.data?.remote ?? RemoteSettings.parse({})
  const notifications = settings.data?.notifications ?? NotificationSettings.parse({})
  const isBusy = change.isPending || !settings.data
  const warning = status && unreachableReason(setting, status.endpoints)
  const kinds = preferableKinds(status?.endpoints ?? [], setting.preferredEndpointKind)
  const failure = serve.error ?? change.error

  const forget = () => {
    change.reset()
    serve.reset()
  }
  const apply = async (remote: Partial<RemoteSettings>) => {
    forget()
    await change.mutateAsync({ remote }).catch(() => {}) // told below
  }

  return (
    <>
      <p className="text-muted">
        Lets the Tallvine phone app reach this machine. Intended for a Tailscale tailnet or a trusted LAN — the
        connection is not encrypted on its own, so do not forward this port to the internet. Paired phones can do
        everything the desktop can.
      </p>
      <div className="flex flex-col gap-3 py-3">
        <CheckLine
          label="Allow phones to connect"
          disabled={isBusy}
          checked={setting.enabled}
          onChange={(enabled) => void apply({ enabled })}
        />
        <CheckLine
          label="Send notifications to paired phones"
          hint={
            <>
              When a run finishes, fails or needs you and the phone is not connected. Goes through your Tallvine
              account; each phone chooses what it wants to hear about.
              <span className="block">This version doesn’t send any yet.</span>
            </>
          }
          disabled={isBusy}
          checked={notifications.enabled}
          onChange={(enabled) => {
            forget()
            change.mutate({ notifications: { enabled } })
          }}
        />
      </div>
      <div>
        <Row label="Port" hint={`Default ${REMOTE_DEFAULT_PORT}`}>
          <SavedText
            inputMode="numeric"
            className="w-28"
            disabled={!settings.data}
            saved={String(setting.port)}
            onSave={(text) => {
              const port = portIn(text)
              return port === null ? undefined : apply({ port })
            }}
          />
        </Row>
        {status && (
          <RelayRow
            relay={status.relay}
            setting={setting}
            pending={isBusy}
            onSwitch={(relay) => void apply({ relay })}
            onOverride={(relayUrl) => apply({ relayUrl })}
          />
        )}
        <Row label="Preferred address" hint="Listed first in the pairing code">
          <Select
            className="w-full"
            disabled={isBusy || kinds.length === 0}
            value={setting.preferredEndpointKind ?? ''}
            onChange={({ target }) =>
              void apply({ preferredEndpointKind: kinds.find((kind) => kind === target.value) ?? null })
            }
          >
            <option value="">Automatic (Tailscale HTTPS, then Tailscale, then LAN)</option>
            {kinds.map((kind) => (
              <option key={kind} value={kind}>
                {KIND_LABEL[kind]}
              </option>
            ))}
          </Select>
        </Row>
        {status?.tailscale !== undefined && (
          <TailscaleRow
            tailscale={status.tailscale}
            pending={isBusy || serve.isPending}
            onChange={(enabled) => {
              forget()
              serve.mutate(enabled)
            }}
          />
        )}
      </div>
      <h3 className="pt-3 pb-1">{status?.enabled ? 'Reachable at' : 'Reachable, once it is on, at'}</h3>
      {status ? (
        <EndpointList
          endpoints={status.endpoints}
          current={setting.preferredEndpointKind}
          onMakeDefault={(preferredEndpointKind) => void apply({ preferredEndpointKind })}
        />
      ) : remote.isError ? (
        <ReadError title="How this computer is reached couldn’t be read" query={remote} />
      ) : (
        <Spinner />
      )}
      {warning && <FeedbackNotice tone="warning" title={warning} className="mt-3" />}
      {(failure || status?.error) && (
        <p role="alert" className="pt-3 text-danger">
          {failure ? daemonError(failure) : status?.error}
        </p>
      )}
      <PairedDevices isOpen={status?.enabled ?? false} setting={setting} />
    </>
  )
}

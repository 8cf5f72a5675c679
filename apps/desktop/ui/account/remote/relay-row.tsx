/*
 * Shows how the relay stands, with a button to switch it and a field for another relay's URL.
 * relayPresentation picks the state, the words and the button from status and settings; changes go
 * out through onSwitch and onOverride. The one thing kept here is whether the URL field was asked
 * for.
 */
import { CLOUD_DOMAIN } from '@orvenix/common/addresses'
import type { RemoteStatus } from '@orvenix/model/devices'
import type { RemoteSettings } from '@orvenix/model/settings'
import { useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { Badge } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { SavedText } from '../settings/saved-text.tsx'
import { Row, RowGroup } from '../settings/widgets.tsx'
import { relayPresentation } from './relay.ts'

interface Props {
  relay: RemoteStatus['relay']
  setting: RemoteSettings
  pending: boolean
  onSwitch: (relay: 'auto' | 'off') => void
  /**
   * Null removes the override; an emptied field is turned into it.
   */
  onOverride: (url: string | null) => Promise<unknown>
}

/** The way in from outside the computer's own networks. */
export function RelayRow({ relay, setting, pending, onSwitch, onOverride }: Props) {
  const { state, title, detail, action } = relayPresentation(relay, setting)
  // No override, be it null or undefined, becomes the empty text that the field and the checks
  // below work with.
  const savedUrl = setting.relayUrl ?? ''
  // The saved URL counts for the first render alone. If it was there then, the field stays in view
  // after being emptied.
  const [isAsked, setAsked] = useState(savedUrl !== '')
  // The second half covers a URL that is saved elsewhere after this row was mounted.
  const showsUrl = isAsked || savedUrl !== ''
  return (
    <>
      <RowGroup label={title} hint="This computer dials out; no port to open" data-relay-state={state}>
        <Badge tone={state === 'connected' ? 'success' : state === 'connecting' ? 'warning' : 'neutral'}>
          {state === 'unsupported' ? 'off' : state}
        </Badge>
        <Tooltip text={relay?.url || undefined} className="min-w-40 flex-1">
          <span className="zq-hint">{detail}</span>
        </Tooltip>
        {action && (
          <Button
            size="sm"
            variant={action.next === 'auto' ? 'primary' : 'secondary'}
            disabled={pending}
            onClick={() => onSwitch(action.next)}
          >
            {action.label}
          </Button>
        )}
        {!showsUrl && state !== 'unsupported' && (
          <Button size="sm" variant="ghost" onClick={() => setAsked(true)}>
            Use another relay
          </Button>
        )}
      </RowGroup>
      {showsUrl && (
        <Row label="Relay URL override">
          <SavedText
            mono
            className="w-full"
            placeholder={`Default from your ${CLOUD_DOMAIN} sign-in`}
            disabled={pending}
            saved={savedUrl}
            onSave={(url) => onOverride(url || null)}
          />
        </Row>
      )}
    </>
  )
}

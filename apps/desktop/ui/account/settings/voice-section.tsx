import { messageOf } from '@orvenix/common/message-of'
import type { SpeechBackendId } from '@orvenix/model/speech'
import type { PushToTalkMode, VoiceProvider, VoiceSettings } from '@orvenix/model/settings'
import { useEffect, useRef, useState } from 'react'
import { useSpeechSetup, useSpeechStatus } from '../../../data/accessors/service.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import {
  availableSpeechBackend,
  speechErrorMessage,
  useNativeSpeech,
  webSpeechAvailable,
} from '../../chat/voice/speech.ts'
import { formatVoiceShortcut, parseVoiceShortcut } from '../../chat/voice/voice-shortcut.ts'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { FeedbackNotice } from '../../kit/feedback-notice.tsx'
import { Input, Select } from '../../kit/field.tsx'
import type { SectionProps } from './sections.ts'
import { shortcutPressed } from './settings-draft.ts'
import { Row } from './widgets.tsx'

type Action = 'native' | 'cloud' | 'clear' | 'local'

export function VoiceSection({ draft: { voice }, onChange }: SectionProps) {
  const { host } = useCore()
  const { data: status } = useSpeechStatus()
  const setup = useSpeechSetup()
  const native = useNativeSpeech(voice.language)
  const [key, setKey] = useState('')
  const [typedUrl, setTypedUrl] = useState<string | null>(null) // null: the stored one
  const [busy, setBusy] = useState<Action | null>(null)
  const [note, setNote] = useState<{ tone: 'info' | 'success' | 'error'; message: string } | null>(null)
  const preparation = useRef<string>(null)

  const { service } = native
  useEffect(
    () => () => {
      if (preparation.current) void service?.cancel(preparation.current).catch(() => {})
    },
    [service],
  )

  const change = (fields: Partial<VoiceSettings>) => onChange({ voice: { ...voice, ...fields } })
  const hasBuiltIn = webSpeechAvailable() || native.available
  const active = availableSpeechBackend(voice.provider, status, hasBuiltIn)
  const names: Record<SpeechBackendId, string> = {
    on_device: native.available ? 'macOS on-device speech' : 'Built-in speech',
    cloud: 'Cloud speech',
    local: 'Local model',
  }
  const baseUrl = typedUrl ?? status?.cloudBaseUrl ?? ''

  async function act(action: Action, run: () => Promise<string>, tone: 'info' | 'success' = 'success') {
    setNote(null)
    setBusy(action)
    try {
      setNote({ tone, message: await run() })
    } catch (error) {
      setNote({ tone: 'error', message: action === 'native' ? speechErrorMessage(error) : messageOf(error) })
    } finally {
      setBusy(null)
    }
  }
  const prepare = () =>
    service &&
    act(
      'native',
      async () => {
        preparation.current = crypto.randomUUID()
        try {
          const { message } = await service.prepare(voice.language, preparation.current)
          setup.refreshNative()
          return message
        } finally {
          preparation.current = null
        }
      },
      'info',
    )
  const saveKey = () =>
    act('cloud', async () => {
      await setup.saveKey({ apiKey: key.trim(), ...(baseUrl.trim() && { baseUrl: baseUrl.trim() }) })
      setKey('')
      return 'Cloud key saved on this computer. It is never sent to the app window.'
    })
  const removeKey = () =>
    act('clear', async () => {
      await setup.removeKey()
      return 'Cloud key removed.'
    })
  const download = () =>
    act('local', async () => {
      await setup.installLocal()
      return 'Local speech model is ready.'
    })

  return (
    <>
      <p className="text-muted">
        Speak to the agent instead of typing. Audio is used only while you are speaking and is not kept after the
        transcript is ready. The cloud key stays in the daemon and is never shown to the app window.
      </p>
      <Row label="Provider" hint="Auto uses built-in speech when available, then a cloud key, then the local model.">
        <Select value={voice.provider} onChange={({ target }) => change({ provider: target.value as VoiceProvider })}>
          <option value="auto">Auto</option>
          <option value="on_device" disabled={!hasBuiltIn}>
            {native.available ? 'On-device (macOS)' : 'Built-in speech'}
            {!hasBuiltIn && ' (unavailable in this app)'}
          </option>
          <option value="cloud">Cloud</option>
          <option value="local">Local model</option>
        </Select>
      </Row>
      <Row label="Language">
        <Input value={voice.language} placeholder="en" onChange={({ target }) => change({ language: target.value })} />
      </Row>
      <Row label="Push-to-talk" hint="Hold the shortcut while you speak, or tap it to start and stop.">
        <Select
          value={voice.pushToTalkMode}
          onChange={({ target }) => change({ pushToTalkMode: target.value as PushToTalkMode })}
        >
          <option value="hold">Hold</option>
          <option value="toggle">Toggle</option>
        </Select>
      </Row>
      <Row label="Shortcut" hint="Click the field and press the keys. Esc cancels a take.">
        <Input
          mono
          readOnly
          value={voice.pushToTalkShortcut}
          onKeyDown={(event) => {
            if (event.key === 'Tab' || event.key === 'Escape') return
            event.preventDefault()
            const shortcut = shortcutPressed(event)
            if (shortcut) change({ pushToTalkShortcut: shortcut })
          }}
        />
      </Row>
      <div
        role="status"
        className={cn('my-3 rounded-md border p-3', active ? 'border-border' : 'border-warning text-warning')}
      >
        <p>{readiness()}</p>
        {active === 'on_device' && native.available && <p>Audio stays on this Mac. macOS manages the speech model.</p>}
        <p>Hold {formatVoiceShortcut(parseVoiceShortcut(voice.pushToTalkShortcut), host.platform)} to speak.</p>
      </div>

      {native.needsDownload && (
        <Card title="On-device speech">
          <p>
            Download the speech model from Apple for this language. No API key is needed, and your recordings stay on
            this Mac. Siri and keyboard Dictation can stay off.
          </p>
          <div className="flex gap-2">
            <Button disabled={busy !== null} onClick={() => void prepare()}>
              {busy === 'native' ? 'Preparing on-device speech…' : 'Prepare on-device speech'}
            </Button>
            {busy === 'native' && (
              <Button
                variant="ghost"
                onClick={() => preparation.current && void service?.cancel(preparation.current).catch(() => {})}
              >
                Cancel
              </Button>
            )}
          </div>
        </Card>
      )}
      <Card title="Cloud speech key">
        <p>
          OpenAI-compatible transcriptions endpoint.{' '}
          {status?.cloudConfigured ? 'A key is saved on this computer.' : 'No key saved.'}
        </p>
        <Input
          type="password"
          aria-label="Cloud speech key"
          autoComplete="off"
          placeholder={status?.cloudConfigured ? 'Replace key' : 'API key'}
          value={key}
          onChange={({ target }) => setKey(target.value)}
        />
        <Input
          aria-label="Base URL"
          placeholder="https://api.openai.com/v1"
          value={baseUrl}
          onChange={({ target }) => setTypedUrl(target.value)}
        />
        <div className="flex gap-2">
          <Button variant="primary" disabled={!key.trim() || busy !== null} onClick={() => void saveKey()}>
            {busy === 'cloud' ? 'Saving…' : 'Save key'}
          </Button>
          <Button disabled={!status?.cloudConfigured || busy !== null} onClick={() => void removeKey()}>
            {busy === 'clear' ? 'Removing…' : 'Remove key'}
          </Button>
        </div>
      </Card>
      <Card title="Local model">
        <p>
          Downloads a small on-device model into this computer's Tallvine data folder. Needs <code>whisper-cli</code> on
          the PATH (or in that folder).{' '}
          {status?.localInstalled
            ? 'Installed.'
            : (status?.backends.find(({ id }) => id === 'local')?.message ?? 'Not installed.')}
        </p>
        <Button className="self-start" disabled={busy !== null} onClick={() => void download()}>
          {busy === 'local' ? 'Downloading…' : status?.localInstalled ? 'Re-download model' : 'Download model'}
        </Button>
      </Card>
      {note && (
        <FeedbackNotice
          tone={note.tone}
          title={note.tone === 'error' ? 'Voice setup needs attention' : 'Voice setup update'}
          onDismiss={note.tone === 'error' ? undefined : () => setNote(null)}
        >
          {note.message}
        </FeedbackNotice>
      )}
    </>
  )

  function readiness(): string {
    if (native.checking) return 'Checking on-device speech…'
    if (active) return `Ready: ${names[active]}.`
    if (voice.provider === 'on_device' || native.needsDownload) {
      return (
        native.message || 'Built-in speech recognition is not available in this app. Choose Cloud or Local model below.'
      )
    }
    return 'Speech recognition needs setup. Add a cloud key or configure a local speech engine below.'
  }
}

const Card = ({ title, children }: { title: string; children: React.ReactNode }) => (
  <section aria-label={title} className="zq-card mb-3 flex flex-col gap-2 p-4">
    <h3>{title}</h3>
    {children}
  </section>
)

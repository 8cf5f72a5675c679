/*
 * Shows the voice settings and turns each edit into a partial change of the settings draft. The
 * chosen provider, the service's status and what this app window can do are combined into one
 * usable backend, which drives the status box under the rows. The shortcut travels both ways: the
 * stored text is parsed and formatted for this platform, and a key press is checked and handed on
 * through the same change function as the other fields. Keys and models are set up by the
 * component at the end, which gets no access to the draft.
 */
import { type KeyboardEvent, useState } from 'react'
import type { SpeechBackendId } from '@orvenix/model/speech'
import type { PushToTalkMode, VoiceProvider, VoiceSettings } from '@orvenix/model/settings'
import { useSpeechStatus } from '../../../data/accessors/service.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { availableSpeechBackend, useNativeSpeech, webSpeechAvailable } from '../../chat/voice/speech.ts'
import {
  formatVoiceShortcut,
  isForWriting,
  parseVoiceShortcut,
  pressedShortcut,
} from '../../chat/voice/voice-shortcut.ts'
import { cn } from '../../kit/cn.ts'
import { Input, Select } from '../../kit/fields/field.tsx'
import { commandOf } from '../../state/shortcut-list.ts'
import type { SectionProps } from './sections.ts'
import { VoiceSetup } from './voice-setup.tsx'
import { Row } from './widgets.tsx'

export function VoiceSection({ draft: { voice }, onChange }: SectionProps) {
  const { host } = useCore()
  const { data: status } = useSpeechStatus()
  const native = useNativeSpeech(voice.language)
  const [refusal, setRefusal] = useState<string | null>(null)

  // Hands on the edited fields alone, so the receiver has to merge them into the other voice
  // settings instead of replacing these.
  const change = (fields: Partial<VoiceSettings>) => onChange({ voice: fields })
  const hasBuiltIn = webSpeechAvailable() || native.available
  // Falsy while no backend can be used; the colour of the status box and readiness() both depend
  // on that.
  const active = availableSpeechBackend(voice.provider, status, hasBuiltIn)
  // The stored text is in the spelling that recordShortcut() writes, so it is parsed first and
  // then spelled for this platform.
  const shortcut = formatVoiceShortcut(parseVoiceShortcut(voice.pushToTalkShortcut), host.platform)
  const names: Record<SpeechBackendId, string> = {
    on_device: native.available ? 'macOS on-device speech' : 'Built-in speech',
    cloud: 'Cloud speech',
    local: 'Local model',
  }

  // The functions after the return work because function declarations are hoisted. As `const`
  // arrows they would throw when this markup reads them.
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
      <Row
        label="Shortcut"
        hint={
          refusal ? (
            <span role="alert" className="text-danger">
              {refusal}
            </span>
          ) : (
            'Click the field and press the keys. Esc cancels a take.'
          )
        }
      >
        <Input mono readOnly value={shortcut} onKeyDown={recordShortcut} onBlur={() => setRefusal(null)} />
      </Row>
      <div
        role="status"
        className={cn('my-3 rounded-md border p-3', active ? 'border-border' : 'border-warning text-warning')}
      >
        <p>{readiness()}</p>
        {active === 'on_device' && native.available && <p>Audio stays on this Mac. macOS manages the speech model.</p>}
        <p>Hold {shortcut} to speak.</p>
      </div>

      <VoiceSetup language={voice.language} status={status} native={native} />
    </>
  )

  /** The keys do nothing else meanwhile. */
  function recordShortcut(event: KeyboardEvent) {
    // Tab must still move the focus and Escape stays with whatever surrounds the field, so neither
    // can be recorded on its own or with other keys.
    if (event.key === 'Tab' || event.key === 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    const pressed = pressedShortcut(event.nativeEvent)
    // A press that yields no shortcut changes nothing, and an earlier refusal stays on view.
    if (!pressed) return
    const keys = formatVoiceShortcut(pressed, host.platform)
    const command = commandOf(pressed, host.platform)
    // Tested before the writing keys, so a combination that is both gets the message that names
    // the command. Either refusal returns before change(), which leaves the stored shortcut as it
    // was.
    if (command) return setRefusal(`${keys} is taken: ${command}.`)
    if (isForWriting(pressed)) return setRefusal(`${keys} is needed for writing. Hold Ctrl or Alt as well.`)
    setRefusal(null)
    // Stored in one spelling on every platform, whereas `keys` above is spelled for this one and
    // serves the messages.
    change({ pushToTalkShortcut: formatVoiceShortcut(pressed, 'linux') })
  }

  // The order decides: a running check hides even a usable backend, and reasons for failure come
  // last. With `auto`, no backend and nothing to download, the general setup text appears; with
  // `on_device` the native message does, or its fallback when that is empty.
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

/*
 * Joins the dictation machinery to one draft and hands the composer ready-made parts to place. A
 * finished transcript is written to the UI store under the draft's key, and the message field gets
 * it from there like typed text. The strip and the button share one dictation object, but
 * subscribe to its store to a different extent, which keeps the frequent changes away from the
 * composer itself.
 */
import type { Settings } from '@orvenix/model/settings'
import type { ReactNode } from 'react'
import { useStore } from 'zustand'
import { useCore } from '../../../data/connection/provider.tsx'
import { useSettings, useSpeechStatus, useTranscribeSpeech } from '../../../data/accessors/service.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { draftText } from './composer-draft.ts'
import { MicButton, VoiceBar } from '../voice/voice-controls.tsx'
import { useVoiceInput, type VoiceDictation } from '../voice/voice-input.ts'
import { formatVoiceShortcut, parseVoiceShortcut } from '../voice/voice-shortcut.ts'
import type { VoiceState } from '../voice/voice-state.ts'

/** What the composer has of dictation. */
export interface ComposerVoice {
  phase: VoiceState['phase']
  cancel: () => void
  /** Makes ready for the next take. */
  reset: () => void
  /** Stands above the text. */
  strip: ReactNode
  /** Stands among the tools. */
  button: ReactNode
}

/** Dictation into a draft. */
export function useComposerVoice(draftKey: string, sending: boolean): ComposerVoice {
  const transcribeSpeech = useTranscribeSpeech()
  const voice = useSettings().data?.voice
  const { data: status } = useSpeechStatus()
  const dictation = useVoiceInput({
    transcribeSpeech,
    voice,
    status,
    // The draft is read when the transcript arrives, not when recording began, so whatever was
    // typed in between is kept. 'Hello ' and 'world' make 'Hello world'; an empty draft would make
    // ' world', and trimStart takes off that leading space.
    onTranscript: (text) => {
      const ui = useUiStore.getState()
      ui.setDraft(draftKey, `${draftText(ui, draftKey).trim()} ${text}`.trimStart())
    },
  })
  // Selects the phase alone: the composer calling this hook is then not redrawn for other changes
  // in the voice state.
  const phase = useStore(dictation.store, (state) => state.phase)
  return {
    phase,
    cancel: dictation.cancel,
    reset: dictation.reset,
    strip: <VoiceStrip dictation={dictation} voice={voice} />,
    button: <VoiceButton dictation={dictation} voice={voice} active={phase === 'recording'} disabled={sending} />,
  }
}

interface PartProps {
  dictation: VoiceDictation
  voice: Settings['voice'] | undefined
}

/** It alone follows the microphone's level. */
function VoiceStrip({ dictation, voice }: PartProps) {
  const { platform } = useCore().host
  const state = useStore(dictation.store)
  return (
    <VoiceBar
      state={state}
      shortcut={voice?.pushToTalkShortcut ?? 'Alt+Space'}
      platform={platform}
      onCancel={dictation.cancel}
      onRetry={dictation.retry}
      onOpenSettings={() => useUiStore.getState().setSettingsOpen(true, 'voice')}
    />
  )
}

/**
 * The rest parameter gathers active and disabled, which go on to MicButton unchanged.
 */
function VoiceButton({ dictation, voice, ...state }: PartProps & { active: boolean; disabled: boolean }) {
  const { platform } = useCore().host
  const shortcut = formatVoiceShortcut(parseVoiceShortcut(voice?.pushToTalkShortcut), platform)
  return (
    <MicButton
      {...state}
      title={`Speak (${shortcut})`}
      mode={voice?.pushToTalkMode ?? 'hold'}
      onHoldStart={dictation.holdStart}
      onHoldEnd={dictation.holdEnd}
      onToggle={dictation.toggle}
    />
  )
}

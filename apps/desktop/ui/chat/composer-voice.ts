import type { ReactNode } from 'react'

/** What the composer has of dictation. */
export interface ComposerVoice {
  phase: 'idle' | 'recording' | 'transcribing' | 'editing' | 'sent' | 'cancelled'
  cancel: () => void
  /** Makes ready for the next take. */
  reset: () => void
  /** Stands above the text. */
  strip: ReactNode
  /** Stands among the tools. */
  button: ReactNode
}

const SILENT: ComposerVoice = { phase: 'idle', cancel: () => {}, reset: () => {}, strip: null, button: null }

/** Dictation into a draft; off while the draft is being sent. */
export function useComposerVoice(_draftKey: string, _sending: boolean): ComposerVoice {
  return SILENT
}

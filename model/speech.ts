import * as z from 'zod'
import { text } from './fields.ts'
import { PushToTalkMode, VoiceProvider } from './settings.ts'

/** The ways of turning speech into text. */
export const SpeechBackendId = z.enum(['on_device', 'cloud', 'local'])
export type SpeechBackendId = z.infer<typeof SpeechBackendId>

export const SpeechBackendStatus = z.object({
  id: SpeechBackendId,
  ready: z.boolean(),
  /** Why it isn't ready, short enough for the composer. */
  message: z.string().optional(),
})
export type SpeechBackendStatus = z.infer<typeof SpeechBackendStatus>

/** The answer of GET /v1/speech/status. The stored cloud key is in no answer. */
export const SpeechStatus = z.object({
  voice: z.object({
    provider: VoiceProvider,
    language: z.string(),
    pushToTalkMode: PushToTalkMode,
    pushToTalkShortcut: z.string(),
  }),
  /** The backend that would be used now. */
  active: SpeechBackendId.nullable(),
  backends: z.array(SpeechBackendStatus),
  cloudConfigured: z.boolean(),
  /** Null or empty: the default address. */
  cloudBaseUrl: z.string().nullable(),
  localInstalled: z.boolean(),
})
export type SpeechStatus = z.infer<typeof SpeechStatus>

export const SpeechTranscript = z.object({
  text: z.string(),
  language: z.string().optional(),
  backend: SpeechBackendId,
})
export type SpeechTranscript = z.infer<typeof SpeechTranscript>

/** Stores the user's key for a cloud transcription service. */
export const SpeechCloudKeyInput = z.object({
  apiKey: text(1, 256),
  /** Null, empty or absent: the default address. */
  baseUrl: z.string().trim().pipe(text(0, 200)).nullish(),
})
export type SpeechCloudKeyInput = z.infer<typeof SpeechCloudKeyInput>

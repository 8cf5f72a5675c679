/*
 * Decides which engine turns speech into text, whether dictation can start, and what to tell the
 * user when it can't or when it fails. The choice combines the user's provider setting, the core's
 * status and what this computer can do by itself. A status that hasn't arrived counts as no core
 * backend being ready, but a provider chosen by name may still be sent to the core. Only the hook
 * for native speech asks the host; the other functions work from their arguments and the page's
 * globals.
 */
import type { VoiceProvider } from '@orvenix/model/settings'
import type { SpeechBackendId, SpeechStatus } from '@orvenix/model/speech'
import { skipToken, useQuery } from '@tanstack/react-query'
import type { NativeSpeech } from '../../../bridge/contract/channels.ts'
import { messageOf } from '@orvenix/common/message-of'
import { useCore } from '../../../data/connection/provider.tsx'

/** The page's own speech recognition, as far as dictation needs it. */
export interface Recognition {
  continuous: boolean
  interimResults: boolean
  lang: string
  /**
   * `results` holds the whole session so far, and `resultIndex` is the first entry that changed.
   */
  onresult: ((event: Pick<SpeechRecognitionEvent, 'resultIndex' | 'results'>) => void) | null
  onerror: ((event: Pick<SpeechRecognitionErrorEvent, 'error'>) => void) | null
  start: () => void
  abort: () => void
}

export function speechRecognitionCtor(): (new () => Recognition) | undefined {
  // Either name may be absent, and the unprefixed one wins where both exist.
  const { SpeechRecognition, webkitSpeechRecognition } = globalThis as Record<string, unknown>
  return (SpeechRecognition ?? webkitSpeechRecognition) as (new () => Recognition) | undefined
}

export const webSpeechAvailable = (): boolean => speechRecognitionCtor() !== undefined

/** What the desktop application can do on macOS without any other service. */
export interface NativeSpeechState {
  service: NativeSpeech | undefined
  available: boolean
  /** Why it isn't available, or what it needs. */
  message: string
  needsDownload: boolean
  checking: boolean
}

export function useNativeSpeech(language: string): NativeSpeechState {
  const { platform, nativeSpeech: service } = useCore().host
  // Cached by platform and language, so another language asks again. Returning to the window asks
  // again only once the answer is older than 30 seconds.
  const { data, isPending } = useQuery({
    queryKey: ['native-speech', platform, language],
    queryFn: service ? () => service.status(language) : skipToken,
    staleTime: 30_000,
    refetchOnWindowFocus: true,
  })
  // A skipped query stays pending for good, so `checking` also requires a service; otherwise it
  // would stay true on hosts without one.
  return {
    service,
    available: data?.available ?? false,
    message: data?.message ?? '',
    needsDownload: data?.needsDownload ?? false,
    checking: service !== undefined && isPending,
  }
}

const isReady = (status: SpeechStatus | undefined, id: SpeechBackendId): boolean =>
  status?.backends.some((backend) => backend.id === id && backend.ready) ?? false

/** What would turn speech into text now. `builtIn` says whether this computer can do it by itself. */
export function availableSpeechBackend(
  provider: VoiceProvider,
  status: SpeechStatus | undefined,
  builtIn: boolean,
): SpeechBackendId | null {
  // Readiness of `on_device` comes from `builtIn` alone, whatever the status lists.
  const isAvailable = (id: SpeechBackendId) => (id === 'on_device' ? builtIn : isReady(status, id))
  // The order is the preference: with cloud and local ready but nothing built in, 'auto' gives
  // cloud. A provider chosen by name has no fallback.
  const wanted: SpeechBackendId[] = provider === 'auto' ? ['on_device', 'cloud', 'local'] : [provider]
  return wanted.find(isAvailable) ?? null
}

/**
 * Either the host's native speech or the page's own recognition counts as built in.
 */
export const canStart = (
  provider: VoiceProvider,
  status: SpeechStatus | undefined,
  nativeAvailable: boolean,
): boolean => availableSpeechBackend(provider, status, nativeAvailable || webSpeechAvailable()) !== null

/** Whether the core service may be asked. It answers itself when the chosen service isn't ready. */
export function canUseCore(provider: VoiceProvider, status: SpeechStatus | undefined): boolean {
  // Follows the active backend, not readiness, so an active `on_device` or null means no.
  if (provider === 'auto') return status?.active === 'cloud' || status?.active === 'local'
  return provider !== 'on_device'
}

/**
 * Empty text doesn't count, and with cloud or local chosen the page's text is passed over.
 */
export const shouldUseOnDevice = (provider: VoiceProvider, hasText: boolean): boolean =>
  hasText && (provider === 'on_device' || provider === 'auto')

export function statusUnavailableMessage(status: SpeechStatus | undefined, provider: VoiceProvider): string {
  // 'auto' names no single backend, so it finds no reason here and ends at the general message.
  const reason = status?.backends.find(({ id }) => id === provider)?.message
  // `||` rather than `??`, so an empty message also gives way to the default.
  if (provider === 'cloud') return reason || 'No cloud speech key. Add one in Settings → Voice.'
  if (provider === 'local') {
    return reason || 'The local speech model is not installed. Download it in Settings → Voice.'
  }
  if (provider === 'on_device' && !webSpeechAvailable()) {
    return 'Built-in speech recognition is not available in this app. Choose Cloud or Local model in Settings → Voice.'
  }
  return 'Speech recognition needs setup. Add a cloud key or configure a local speech engine in Settings → Voice.'
}

/** The failure's own words, without those that the way from the host puts before them. */
export function speechErrorMessage(error: unknown): string {
  // Anchored at the start, so a message without the host's wrapper stays as it is. The inner
  // "Error: " is optional.
  const message = messageOf(error).replace(/^Error invoking remote method '[^']*':\s*(Error: )?/, '')
  return /siri and dictation are disabled/i.test(message)
    ? 'macOS Dictation is turned off. Enable Dictation in System Settings → Keyboard, then try again.'
    : message
}

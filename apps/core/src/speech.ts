import type { SpeechBackendStatus, SpeechStatus } from '@orvenix/model/speech'
import type { Core } from './core.ts'

/** Which ways of turning speech into text this core service has. Speech on the device belongs to the application. */
export function speechStatus({ settings }: Core): SpeechStatus {
  const backends: SpeechBackendStatus[] = [
    { id: 'on_device', ready: false, message: 'On-device speech is a matter of the application.' },
    { id: 'cloud', ready: false, message: 'This core service sends no speech to a cloud service.' },
    { id: 'local', ready: false, message: 'This core service has no local speech model.' },
  ]
  return {
    voice: settings.get().voice,
    active: null,
    backends,
    cloudConfigured: false,
    cloudBaseUrl: null,
    localInstalled: false,
  }
}

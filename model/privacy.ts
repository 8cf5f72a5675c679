import * as z from 'zod'
import type { Settings } from './settings.ts'

/** When the core service asks a new installation for its privacy choice. */
export const PrivacyScreenMode = z.enum(['auto', 'always', 'never'])
export type PrivacyScreenMode = z.infer<typeof PrivacyScreenMode>

/** The answer of GET /privacy. */
export const PrivacyScreenState = z.object({
  mode: PrivacyScreenMode,
  /** Whether this installation has to answer the privacy screen before anything is backed up. */
  firstInstallScreen: z.boolean(),
  /** The core service's guess of where the installation is, and what the guess rests on. */
  region: z.object({
    likelyInRegion: z.boolean(),
    signal: z.enum(['time-zone', 'locale', 'remembered']).nullable(),
    country: z.string().nullable(),
  }),
  /** False where nothing is ever sent, whatever the choice. */
  sharesUsage: z.boolean().optional(),
})
export type PrivacyScreenState = z.infer<typeof PrivacyScreenState>

type UsageArchiveChoice = Pick<Settings, 'usageArchiveConsent' | 'usageArchiveChoiceComplete'>

/** Whether conversations may be backed up for analysis. `privacyScreen`: the first-install screen applies here. */
export function usageArchiveAllowed(settings: UsageArchiveChoice, privacyScreen: boolean): boolean {
  return settings.usageArchiveChoiceComplete ? settings.usageArchiveConsent : !privacyScreen
}

/** The change of the settings that records a person's explicit choice. */
export function usageArchiveChoice(consent: boolean): UsageArchiveChoice {
  return { usageArchiveConsent: consent, usageArchiveChoiceComplete: true }
}

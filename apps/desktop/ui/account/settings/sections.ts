import type { Changes } from '@orvenix/common/changes'
import type { Settings } from '@orvenix/model/settings'

/** What a section of the settings works on: a copy, which the dialog saves. */
export interface SectionProps {
  draft: Settings
  onChange: (change: Changes<Settings>) => void
  /** Counts how often the draft was taken back: what a section keeps of the user's typing begins anew with each. */
  resets: number
}

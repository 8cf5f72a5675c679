import type { Settings } from '@orvenix/model/settings'

/** What a section of the settings works on: a copy, which the dialog saves. */
export interface SectionProps {
  draft: Settings
  onChange: (change: Partial<Settings>) => void
}

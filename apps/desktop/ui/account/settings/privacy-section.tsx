import { usageArchiveAllowed, usageArchiveChoice } from '@orvenix/model/privacy'
import { privacyScreenRequired, usePrivacy } from '../../../data/accessors/privacy.ts'
import { CheckBox } from '../../kit/fields/check-box.tsx'
import type { SectionProps } from './sections.ts'
import { Row } from './widgets.tsx'

const SHARING =
  "Share your sessions with us so we can see where Tallvine gets stuck and make it better. This includes your conversations and agent activity, past ones too, and can include your prompts and project files. We keep it private. Turning this off stops future sharing; it doesn't remove what was already shared."
const NOTHING_SENT = 'For now nothing is sent, whatever you choose here.'

export function PrivacySection({ draft, onChange }: SectionProps) {
  const privacy = usePrivacy()
  const isAskedFirst = privacyScreenRequired(privacy) ?? true
  return (
    <>
      <Row
        label="Error reporting"
        hint="Send crash and error reports to Sentry so bugs get fixed. Reports carry no prompts, board files, tokens or project paths. Turning this off applies immediately; turning it back on applies after a restart."
      >
        <CheckBox checked={draft.errorReporting} onChange={(isChecked) => onChange({ errorReporting: isChecked })} />
      </Row>
      <Row label="Share usage data" hint={privacy.data?.sharesUsage === false ? `${SHARING} ${NOTHING_SENT}` : SHARING}>
        <CheckBox
          checked={usageArchiveAllowed(draft, isAskedFirst)}
          onChange={(isChecked) => onChange(usageArchiveChoice(isChecked))}
        />
      </Row>
    </>
  )
}

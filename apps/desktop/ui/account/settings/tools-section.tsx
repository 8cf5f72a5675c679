import { useDoctor } from '../../../data/accessors/service.ts'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { Input } from '../../kit/fields/field.tsx'
import type { SectionProps } from './sections.ts'
import { Row } from './widgets.tsx'

/** Where KiCad and ngspice are. */
export function ToolsSection({ draft, onChange }: SectionProps) {
  const { kicad, ngspice, warnings = [] } = useDoctor().data ?? {}
  return (
    <>
      <Row
        label="kicad-cli path"
        hint={
          kicad?.found
            ? `using ${kicad.version ?? ''} at ${kicad.path ?? ''}`
            : 'bundled Tallvine KiCad (leave blank), or set a path to override. For now none is bundled: unless KiCad is installed, boards are checked without it.'
        }
      >
        <Input
          mono
          value={draft.kicadCliPath ?? ''}
          placeholder="bundled (auto)"
          onChange={({ target }) => onChange({ kicadCliPath: target.value || null })}
        />
      </Row>
      <Row
        label="ngspice path"
        hint={`${ngspice ? (ngspice.found ? `detected at ${ngspice.path ?? ''}. ` : 'not detected. ') : ''}For now nothing here simulates.`}
      >
        <Input
          mono
          value={draft.ngspicePath ?? ''}
          placeholder="auto-detect"
          onChange={({ target }) => onChange({ ngspicePath: target.value || null })}
        />
      </Row>
      {warnings.length > 0 && (
        <FeedbackNotice tone="warning" title="Check these tools" className="mt-3">
          {warnings.map((warning) => (
            <p key={warning}>{warning}</p>
          ))}
        </FeedbackNotice>
      )}
    </>
  )
}

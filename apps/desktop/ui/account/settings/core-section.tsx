import { useDoctor } from '../../../data/accessors/service.ts'
import { CheckBox } from '../../kit/fields/check-box.tsx'
import { Badge } from '../../kit/marks.tsx'
import { RoutersSection } from './routers-section.tsx'
import type { SectionProps } from './sections.ts'
import { Row } from './widgets.tsx'

/** What the core service has found of the routers, and what it does for agents. */
export function CoreSection({ draft, onChange }: SectionProps) {
  const { data: status } = useDoctor()
  return (
    <>
      <RoutersSection />
      <h3 className="pt-4">Bridge</h3>
      <ul className="flex flex-col gap-1 py-2">
        {status?.routers.map(({ id, present, ready, detail }) => (
          <li key={id} className="flex items-center gap-2">
            <Badge tone={ready ? 'success' : present ? 'warning' : 'neutral'}>{id}</Badge>
            <span className="text-muted">{detail}</span>
          </li>
        ))}
      </ul>
      <Row label="Keep core running" hint="Leave the daemon up after quitting so external agents can keep using MCP">
        <CheckBox checked={draft.keepCoreRunning} onChange={(isChecked) => onChange({ keepCoreRunning: isChecked })} />
      </Row>
      <Row
        label="WebMCP write tools"
        hint="Expose tools that modify the project to browser agents (read-only by default)"
      >
        <CheckBox
          checked={draft.webmcpWriteTools}
          onChange={(isChecked) => onChange({ webmcpWriteTools: isChecked })}
        />
      </Row>
      <Row
        label="Board checks in Finish it"
        hint="Whenever Finish it ends, Status lists what DRC and ERC have found as checks A1 to A9. Whether the board is finished depends on DRC and ERC either way."
      >
        <CheckBox
          checked={draft.boardChecksInFinishIt !== false}
          onChange={(isChecked) => onChange({ boardChecksInFinishIt: isChecked })}
        />
      </Row>
    </>
  )
}

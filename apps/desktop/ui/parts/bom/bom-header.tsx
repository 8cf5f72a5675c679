/*
 * Draws the top of the parts page: a summary, a badge for extra hardware, a sentence on how
 * complete the list is, and the buttons to refresh, export and add. It keeps no state, so what it
 * shows follows from the props and each click goes back to the owner through a callback.
 */
import type { ReactNode, Ref } from 'react'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Badge } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { PageHead } from '../../kit/page-head.tsx'

interface Props {
  summary: ReactNode
  /** How many parts stand on no board. */
  hardwareParts: number
  /** Whether all that one build takes is listed. */
  isComplete: boolean
  /**
   * Blocks the refresh button as well as changing its label, so no second reading starts from
   * here.
   */
  isReading: boolean
  /**
   * Changes the label alone. What blocks the button is canExport, so the owner has to turn that
   * off too while an export runs.
   */
  isExporting: boolean
  canExport: boolean
  onAdd: () => void
  onRefresh: () => void
  onExport: () => void
  /**
   * Gives the owner the element of the Add hardware button.
   */
  addRef: Ref<HTMLButtonElement>
}

export const BomHeader = (props: Props) => (
  <PageHead
    title="Parts for this build"
    text={
      <>
        <p className="flex flex-wrap items-center gap-2">
          <span>{props.summary}</span>
          {props.hardwareParts > 0 && (
            <Tooltip text="Extra hardware counted once per build, separate from components mounted on the PCB.">
              <Badge tone="accent">{props.hardwareParts.toLocaleString()} extra hardware</Badge>
            </Tooltip>
          )}
        </p>
        <p className="text-sm">
          {props.isComplete
            ? 'Quantities cover one complete build, including all declared boards and project hardware.'
            : 'Showing available quantities for one build. Review missing or unverified board designs below.'}
        </p>
      </>
    }
    className="pt-2"
  >
    <Button variant="ghost" size="sm" disabled={props.isReading} onClick={props.onRefresh}>
      <Icon name="refresh" width={16} height={16} aria-hidden />
      {props.isReading ? 'Reading sources…' : 'Refresh parts'}
    </Button>
    <Button size="sm" data-testid="bom-export" disabled={!props.canExport} onClick={props.onExport}>
      <Icon name="export" width={16} height={16} aria-hidden />
      {props.isExporting ? 'Exporting…' : 'Export CSV'}
    </Button>
    <Button ref={props.addRef} variant="primary" size="sm" onClick={props.onAdd}>
      <Icon name="plus" width={16} height={16} aria-hidden />
      Add hardware
    </Button>
  </PageHead>
)

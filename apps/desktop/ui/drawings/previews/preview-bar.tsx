import { messageOf } from '@orvenix/common/message-of'
import type { ReactNode, Ref } from 'react'
import { BRIEF, useSettledValue } from '../../../data/accessors/settled-value.ts'
import { ViewLine } from '../../kit/bars/view-line.tsx'
import { Segment } from '../../kit/fields/segment.tsx'
import { livenessOf } from '../../kit/feedback/spoken.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { PictureSwitch } from '../embed/picture-switch.tsx'
import { PreviewRecovery } from '../embed/preview-error.tsx'

/** From where the board is looked at, and what of it shows. */
export interface BoardSight {
  side: 'top' | 'bottom'
  /** Rises whenever a side is asked for, also the same once more. */
  revision: number
  isAssembled: boolean
}

export const FIRST_SIGHT: BoardSight = { side: 'top', revision: 0, isAssembled: true }

interface Props {
  /** Undefined where there is no choice. */
  sight: BoardSight | undefined
  onSight: (sight: BoardSight) => void
  hasModel: boolean
  /** Leads to the board's drawing, where there is one to look at. */
  onShowDrawing: (() => void) | undefined
  /** Gets the place for the selected part. */
  partSlot: Ref<HTMLDivElement>
  status: string
  /** Stands in place of the status where the user keeps an earlier picture. */
  kept: ReactNode
  error: unknown
  /** Only where a picture is on show that the failure leaves in its place. */
  retry: (() => void) | undefined
}

/** Stands above the picture of a board. */
export function PreviewBar({ sight, onSight, hasModel, onShowDrawing, partSlot, kept, retry, ...now }: Props) {
  const disabled = !hasModel
  const status = useSettledValue(now.status, BRIEF) ?? now.status
  const error = useSettledValue(now.error, BRIEF)
  return (
    <ViewLine
      rows={sight ? 2 : 1}
      status={
        kept || (
          <>
            <Tooltip cut={!error} text={error ? messageOf(error) : status} className="min-w-0">
              <span
                role="status"
                aria-live={livenessOf(status)}
                className="zq-status block truncate"
                data-tone={error ? 'warning' : undefined}
              >
                {status}
              </span>
            </Tooltip>
            {Boolean(error) && retry && <PreviewRecovery error={error} retry={retry} />}
          </>
        )
      }
    >
      {sight && (
        <>
          <div className="zq-float zq-toolbar flex-none">
            {onShowDrawing && (
              <>
                <PictureSwitch shown="realistic" onSwitch={onShowDrawing} />
                <hr />
              </>
            )}
            <Segment
              label="Board side"
              value={sight.side}
              options={[
                { id: 'top', label: 'Top', disabled },
                { id: 'bottom', label: 'Bottom', disabled },
              ]}
              onChange={(side) => onSight({ ...sight, side, revision: sight.revision + 1 })}
            />
            <hr />
            <Segment
              label="Board assembly"
              value={sight.isAssembled ? 'assembled' : 'bare'}
              options={[
                { id: 'assembled', label: 'Assembled', disabled },
                { id: 'bare', label: 'Bare board', disabled },
              ]}
              onChange={(choice) => onSight({ ...sight, isAssembled: choice === 'assembled' })}
            />
          </div>
          {sight.isAssembled && <div ref={partSlot} className="flex min-w-0" />}
        </>
      )}
    </ViewLine>
  )
}

import { useRef } from 'react'
import { Icon, type IconName } from '../../kit/icon.tsx'
import { useRovingFocus } from '../../kit/focus/roving-focus.ts'
import { useToolbarSlot } from '../../kit/bars/toolbar-slot.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'

export interface ProjectView {
  label: string
  onClick: () => void
  current?: boolean
  disabled?: boolean
  icon?: IconName
  /** What the word doesn't say. */
  hint?: string
  /** Names where it leads, for one that leaves the overview. */
  leadsTo?: string
}

/** The ways between the views of the whole project, in the bar above them. */
export function ProjectViews({ views }: { views: readonly ProjectView[] }) {
  const inAreaBar = useToolbarSlot('data-area-views-slot')
  const navRef = useRef<HTMLElement>(null)
  const onKeyDown = useRovingFocus(navRef)
  return inAreaBar(
    <>
      <hr />
      <nav ref={navRef} aria-label="Project views" className="zq-tabs" onKeyDown={onKeyDown}>
        {views.map((view) => (
          <Tooltip key={view.label} text={view.hint} className="flex-none">
            <button
              type="button"
              className="zq-tab"
              aria-current={view.current ? 'page' : undefined}
              aria-label={view.leadsTo}
              disabled={view.disabled}
              onClick={view.onClick}
            >
              {view.icon && <Icon name={view.icon} width={16} height={16} aria-hidden />}
              {view.label}
              {view.leadsTo && <Icon name="chevronRight" width={14} height={14} aria-hidden />}
            </button>
          </Tooltip>
        ))}
      </nav>
    </>,
  )
}

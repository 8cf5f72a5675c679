/*
 * Offers four of the board views as tabs and reports the chosen one by its id.
 */
import { Tabs, type TabItem } from '../kit/bars/tabs.tsx'

const VIEW_TABS = [
  { id: 'pcb', label: '2D', icon: 'pcb' },
  { id: '3d', label: '3D', icon: 'cube' },
  { id: 'layers', label: 'Layers', icon: 'fileLayers' },
  { id: 'schematic', label: 'Schematic', icon: 'schematic' },
] as const satisfies TabItem[]

/**
 * Taken from the list above, so a new tab there also widens what onChange may report.
 */
type BoardView = (typeof VIEW_TABS)[number]['id']

interface BoardViewTabsProps {
  /** The view that is shown, which may be one that has no tab here. */
  value: string
  disabled?: boolean
  onChange: (view: BoardView) => void
}

export function BoardViewTabs({ value, disabled = false, onChange }: BoardViewTabsProps) {
  // A view without a tab, such as bom, gives undefined, so no tab is passed as chosen.
  const view = VIEW_TABS.find(({ id }) => id === value)?.id
  return (
    <div className="zq-board-view-tabs" inert={disabled}>
      <Tabs label="Board views" tabs={VIEW_TABS} value={view} onChange={onChange} />
    </div>
  )
}

import { Tabs, type TabItem } from '../kit/tabs.tsx'
import { isOffered } from '../state/board-views.ts'

const VIEW_TABS = [
  { id: 'pcb', label: '2D', icon: 'pcb' },
  { id: '3d', label: '3D', icon: 'cube' },
  { id: 'layers', label: 'Layers', icon: 'pcb' },
  { id: 'schematic', label: 'Schematic', icon: 'schematic' },
] as const satisfies TabItem[]

type BoardView = (typeof VIEW_TABS)[number]['id']

interface BoardViewTabsProps {
  /** The view that is shown, which may be one that has no tab here. */
  value: string
  disabled?: boolean
  /** The project has several boards. */
  assembly?: boolean
  onChange: (view: BoardView) => void
}

export function BoardViewTabs({ value, disabled = false, assembly = false, onChange }: BoardViewTabsProps) {
  const tabs = VIEW_TABS.filter(({ id }) => isOffered('boards', id, assembly))
  const view = tabs.find(({ id }) => id === value)?.id
  return (
    <div className="zq-board-view-tabs" inert={disabled}>
      <Tabs label="Board views" tabs={tabs} value={view} onChange={onChange} />
    </div>
  )
}

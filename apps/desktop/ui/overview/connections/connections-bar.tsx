/*
 * Fills the toolbar above the boards with the user's progress and the switches for the list, the
 * suggestions and the lines. The progress is worked out from `connections` at each render and not
 * stored, while the switches belong to the parent and are only reported back to it.
 */
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Toolbar } from '../../kit/bars/toolbar.tsx'
import { useToolbarSlot } from '../../kit/bars/toolbar-slot.ts'
import type { Connections } from './use-connections.ts'

interface Props {
  connections: Connections
  isListOpen: boolean
  onToggleList: () => void
  isSuggesting: boolean
  onToggleSuggestions: () => void
  showsLines: boolean
  onToggleLines: () => void
}

/** How far one is, and what else can be shown. */
export function ConnectionsBar({ connections, ...lists }: Props) {
  const { links, declared } = connections
  const inBar = useToolbarSlot('data-area-toolbar-slot')
  return inBar(
    <>
      <Steps current={stepOf(connections)} />
      <Toolbar
        label="Connections"
        className="zq-float"
        groups={[
          [
            {
              label: 'Find possible connections',
              icon: 'search',
              pressed: lists.isSuggesting,
              onClick: lists.onToggleSuggestions,
            },
            { label: 'Show connection lines', icon: 'route', pressed: lists.showsLines, onClick: lists.onToggleLines },
          ],
        ]}
      >
        <Button variant="ghost" size="sm" aria-expanded={lists.isListOpen} onClick={lists.onToggleList}>
          {`Saved connections (${links.length + declared.length})`}
        </Button>
      </Toolbar>
    </>,
  )
}

const STEPS = ['Click a part', 'Click where it connects', 'Set the pins', 'Saved']

/**
 * The result is an index into `STEPS`, so the two must keep the same order. A source alone gives
 * 1, both parts without a saved link give 2, and a saved link gives 3 until an edit takes it back
 * to 2.
 */
function stepOf({ source, target, shown, isEdited }: Connections): number {
  if (!source) return 0
  if (!target) return 1
  return !shown || isEdited ? 2 : 3
}

/**
 * At 2, the first two steps get a tick, the third is marked as current and the last stays plain.
 * Narrow windows show the current step alone, and narrower ones hide the list.
 */
function Steps({ current }: { current: number }) {
  return (
    <ol className="zq-float zq-toolbar zq-steps me-auto px-1.5 max-[960px]:hidden" aria-label="How to connect parts">
      {STEPS.map((step, index) => (
        <li
          key={step}
          aria-current={index === current ? 'step' : undefined}
          data-step-state={index < current ? 'complete' : undefined}
          className={index === current ? undefined : 'max-[1240px]:hidden'}
        >
          {index < current && <Icon name="check" width={14} height={14} aria-hidden />}
          {step}
        </li>
      ))}
    </ol>
  )
}

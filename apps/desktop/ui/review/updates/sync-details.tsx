import type { ReactNode } from 'react'
import { Button } from '../../kit/button.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'

interface Props {
  /** Both draft a question for the agent, which changes nothing by itself. */
  onReviewPcb: () => void
  onReviewSchematic: () => void
  /** Further ways on. */
  actions?: ReactNode
  /** What is to be known before one source is brought in line with the other. */
  children: ReactNode
}

export const SyncDetails = ({ onReviewPcb, onReviewSchematic, actions, children }: Props) => (
  <Disclosure variant="compact" label="Source details & sync">
    <div className="grid max-w-prose gap-2 text-sm text-muted">{children}</div>
    <div className="flex flex-wrap gap-2">
      <Button size="sm" onClick={onReviewPcb}>
        Review schematic → PCB
      </Button>
      <Button size="sm" onClick={onReviewSchematic}>
        Review PCB → schematic
      </Button>
      {actions}
    </div>
  </Disclosure>
)

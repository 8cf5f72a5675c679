import type { KeptOutputKind } from '../../../data/inspections/kept-outputs.ts'
import { Button } from '../../kit/button.tsx'
import { useKeptOutput } from '../../state/kept-output.ts'
import { useUiStore } from '../../state/ui-store.ts'

interface Props {
  projectId: string
  kind: KeptOutputKind
}

/** Says that a view shows the board as it was, since the user keeps that picture, and leads on to the board as it is. */
export function KeptVersion({ projectId, kind }: Props) {
  const { key } = useKeptOutput(projectId, kind, false)
  return (
    <span className="zq-status" data-tone="warning">
      <span role="status">Kept saved version · the PCB has changed</span>
      <Button variant="ghost" size="sm" onClick={() => useUiStore.getState().setKeptOutputChoice(key, null)}>
        Update preview
      </Button>
    </span>
  )
}

/*
 * Shows whether the backend for one kind of editing is connected, and lets the user check again.
 * The card holds no state of its own: it reads the designer's store, and its button runs
 * `refreshConnections` through `designer.run`. While the backend is absent, the helpers below
 * choose the status and the advice from the kind and the CAD runtime's status.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import type { DesignerState } from '../design/designer-state.ts'
import { refreshConnections } from '../design/refresh-connections.ts'

interface Props {
  designer: EnclosureDesigner
  /** Of the project's boards, or of existing cases. */
  kind: 'pcb' | 'cad'
}

/** Whether what edits boards or existing cases is there, and what to do about it. */
export function BackendCard({ designer, kind }: Props) {
  const state = useStore(designer.view)
  const isConnected = state.capabilities[kind]
  return (
    <section role="status" className="grid justify-items-start gap-2">
      <p className="flex w-full items-center justify-between gap-2 text-sm">
        <b className="font-semibold">{kind === 'pcb' ? 'PCB editing' : 'Imported-case editing'}</b>
        <span className="flex items-center gap-1.5">
          <i className="zq-dot" data-tone={isConnected ? 'success' : undefined} aria-hidden />
          {isConnected ? 'Connected' : absence(kind, state)}
        </span>
      </p>
      {!isConnected && <p className="zq-hint">{wayOn(kind, state)}</p>}
      <Button
        size="sm"
        disabled={state.busy !== ''}
        onClick={() => void designer.run('Checking connections…', () => refreshConnections(designer))}
      >
        Check connection
      </Button>
    </section>
  )
}

/**
 * Only `cad` can be unsupported. As long as `cadRuntime` is missing, the answer is false and the
 * user is told how to set the service up.
 */
const isUnsupported = (kind: Props['kind'], { cadRuntime }: DesignerState) =>
  kind === 'cad' && cadRuntime?.status === 'unsupported'

const absence = (kind: Props['kind'], state: DesignerState) =>
  isUnsupported(kind, state) ? 'Unavailable here' : 'Not connected'

/**
 * Called only while the kind isn't connected. An unsupported runtime gets its own message first
 * and then other ways to go on, instead of the advice to set up the service.
 */
function wayOn(kind: Props['kind'], state: DesignerState): string {
  if (kind === 'pcb') {
    return 'Connect the Tallvine PCB backend to apply board edits. Positioning boards and checking fit remain available.'
  }
  return isUnsupported(kind, state)
    ? `${state.cadRuntime?.message ?? ''} You can still choose New enclosure to generate a case locally, or connect a compatible CAD backend.`
    : 'Open Advanced CAD to set up the native CAD service, then check the connection here.'
}

/*
 * Lets the user weigh nets against each other, with one number field per net and two buttons that
 * replace all weights at once. Net names come from the analysis, the weights from the shown
 * session, and the net to single out from the store's `net`. Edits assign a new `netWeights`
 * object inside `change`. A net without an entry shows as 1, so resetting to an empty object
 * brings all fields back to 1.
 */
import { useMemo } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { NumberField } from '../../kit/fields/number-field.tsx'
import type { PlacementController } from '../workspace/controller.ts'
import { isBlocked, netNames, shownSession } from '../workspace/workspace-state.ts'

/** Which connections suggestions are to shorten first. */
export function WeightsSection({ workspace: { change, view } }: { workspace: PlacementController }) {
  const analysis = useStore(view, (state) => state.analysis)
  const nets = useMemo(() => netNames(analysis), [analysis])
  const shown = useStore(view, (state) => state.net)
  // Undefined without a session. The fields ask for an own property, so a net that is named like
  // something every object inherits still shows 1.
  const weights = useStore(view, (state) => shownSession(state)?.netWeights)
  const blocked = useStore(view, isBlocked)
  return (
    <details>
      <DisclosureSummary variant="compact" icon="route" label="Connection priorities" />
      <div className="flex flex-col gap-2 pt-1">
        <p className="zq-hint">
          Choose a net above, then give it more weight in placement suggestions. This does not change electrical rules.
        </p>
        <Button
          size="sm"
          disabled={blocked || ['selected', 'off', ''].includes(shown)}
          onClick={() =>
            change((session) => {
              // With nets A, B and C and B highlighted, this gives A 0, B 1, C 0. `shown` is
              // appended so that it gets its entry even if `nets` lacks it; if it is there twice,
              // both pairs are equal and merge into one.
              session.netWeights = Object.fromEntries([...nets, shown].map((net) => [net, Number(net === shown)]))
            })
          }
        >
          Use highlighted net only
        </Button>
        <Button
          variant="ghost"
          size="sm"
          disabled={blocked}
          onClick={() => change((session) => void (session.netWeights = {}))}
        >
          Reset weights
        </Button>
        {nets.map((net) => (
          <NumberField
            key={net}
            label={net}
            unit=""
            size="sm"
            min={0}
            max={100}
            step={1}
            value={weights && Object.hasOwn(weights, net) ? weights[net]! : 1}
            disabled={blocked}
            onChange={(weight) =>
              change((session) => void (session.netWeights = { ...session.netWeights, [net]: weight }))
            }
          />
        ))}
      </div>
    </details>
  )
}

/*
 * Tells how much room the selection has and which parts share a net with it, both taken from
 * `context` in the store. The gap is either an overlap, marked as a warning, or a distance in mm,
 * and is left out when there is none. Opening a neighbor sets its net in the store and fits the
 * view to the selection and that neighbor.
 */
import { useStore } from 'zustand'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Icon } from '../../kit/icon.tsx'
import { List } from '../../kit/lists/list.tsx'
import type { ConnectedNeighbor } from '../geometry/moves/results.ts'
import { fmt } from '../screen/numbers.ts'
import type { PlacementController } from '../workspace/controller.ts'

/**
 * The id alone would not be unique, since one part can be a neighbor through several nets: U1 on
 * GND and on VCC gives the keys "U1 GND" and "U1 VCC".
 */
const keyOf = ({ id, net }: ConnectedNeighbor) => `${id} ${net}`
const textOf = ({ ref }: ConnectedNeighbor) => ref
const noTools = () => null

/** How close the next part is, and to which others the selection is connected. */
export function ContextSection({ workspace: { fit, set, view } }: { workspace: PlacementController }) {
  const { gap, neighbors } = useStore(view, (state) => state.context)
  return (
    <section>
      <h3 className="text-base">Placement context</h3>
      {gap && (
        <p className="zq-status mt-0.5" data-tone={gap.overlap ? 'warning' : undefined}>
          {gap.overlap && <Icon name="warning" width={14} height={14} aria-hidden />}
          <span>
            {gap.overlap ? 'Envelope overlap with ' : `${fmt(gap.distance)} mm envelope gap to `}
            <b className="zq-ref">{gap.ref}</b>
          </span>
        </p>
      )}
      <details open className="mt-1">
        <DisclosureSummary variant="compact" icon="route" label={`Connected neighbors (${neighbors.length})`} />
        <p className="zq-hint mt-1">Nearest pad distance. Select a neighbor to highlight the shared net.</p>
        <List
          label="Connected neighbors"
          className="zq-placement-rows zq-placement-neighbors"
          items={neighbors}
          keyOf={keyOf}
          textOf={textOf}
          onOpen={({ id, net }) => {
            set({ net })
            // The neighbor joins only the list of parts to fit. The selection itself is left as it
            // is, so `context` still describes the same parts.
            fit([...view.getState().selection, id])
          }}
          tools={noTools}
        >
          {({ ref, net, distance }) => (
            <>
              <b className="zq-ref w-9 flex-none font-medium">{ref}</b>
              <span className="zq-ref truncate">{net}</span>
              <small>{fmt(distance)} mm</small>
            </>
          )}
        </List>
      </details>
    </section>
  )
}

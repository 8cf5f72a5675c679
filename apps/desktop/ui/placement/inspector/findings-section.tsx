import { useStore } from 'zustand'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { List } from '../../kit/lists/list.tsx'
import type { PlacementFinding } from '../geometry/collisions/findings.ts'
import type { PlacementController } from '../workspace/controller.ts'

const keyOf = ({ kind, ids, areaId = '' }: PlacementFinding) => `${kind} ${ids.join()} ${areaId}`
const textOf = ({ text }: PlacementFinding) => text
const noTools = () => null

/** What the geometry doesn't allow, and below it what was only wished for. */
export function FindingsSection({ workspace: { focusParts, view } }: { workspace: PlacementController }) {
  const { findings, guidelines } = useStore(view, (state) => state.analysis)
  const checking = useStore(view, (state) => state.checking)
  return (
    <section>
      <h3 className="text-base">Findings to review</h3>
      {checking ? (
        <p className="zq-hint">Updating checks…</p>
      ) : (
        <List
          label="Findings to review"
          className="zq-placement-rows"
          items={findings}
          keyOf={keyOf}
          textOf={textOf}
          onOpen={({ ids }) => focusParts(ids)}
          tools={noTools}
          empty={
            <p className="zq-hint">
              No placement findings. Run KiCad DRC after routing to check the electrical design.
            </p>
          }
        >
          {({ kind, text }) => (
            <span className="zq-lines">
              <small className="zq-ref">{kind}</small>
              <b>{text}</b>
            </span>
          )}
        </List>
      )}
      {guidelines.length > 0 && (
        <details className="mt-2">
          <DisclosureSummary variant="compact" icon="measure" label={`${guidelines.length} advisory spacing targets`} />
          <div className="zq-placement-rows">
            {guidelines.map(({ kind, ids, text }) => (
              <button key={`${kind} ${ids.join()}`} type="button" className="zq-row" onClick={() => focusParts(ids)}>
                <span className="text-muted">{text}</span>
              </button>
            ))}
          </div>
        </details>
      )}
    </section>
  )
}

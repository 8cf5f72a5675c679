/*
 * Shows the findings of the last analysis as a list and the missed spacing targets in a fold below
 * it; opening an entry of either focuses the parts it names. The state of the checks decides what
 * is visible: the list appears only when they are done, with a hint in its place otherwise. The
 * spacing targets stay in sight during a running check and are hidden only after a failed one.
 */
import { useMemo } from 'react'
import { useStore } from 'zustand'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { List } from '../../kit/lists/list.tsx'
import type { PlacementFinding } from '../geometry/collisions/findings.ts'
import type { PlacementController } from '../workspace/controller.ts'

/** With its place in the list: two cutouts that have left the board are told in the same words. */
type Row = [place: number, finding: PlacementFinding]
/**
 * The place is unique within one list but doesn't follow a finding into the next analysis, where
 * the same key may belong to another one.
 */
const keyOf = ([place]: Row) => String(place)
const textOf = ([, { text }]: Row) => text
const noTools = () => null

/** What the geometry doesn't allow, and below it what was only wished for. */
export function FindingsSection({ workspace: { focusParts, view } }: { workspace: PlacementController }) {
  const { findings, guidelines } = useStore(view, (state) => state.analysis)
  // `entries()` pairs each finding with its index, so two equal cutouts become [0, cutout] and [1,
  // cutout]. The memo keeps the same array until the analysis brings new findings.
  const rows = useMemo(() => [...findings.entries()], [findings])
  const checks = useStore(view, (state) => state.checks)
  return (
    <section>
      <h3 className="text-base">Findings to review</h3>
      {checks !== 'done' ? (
        <p className="zq-hint">{checks === 'running' ? 'Updating checks…' : 'The next change is checked again.'}</p>
      ) : (
        <List
          label="Findings to review"
          className="zq-placement-rows"
          items={rows}
          keyOf={keyOf}
          textOf={textOf}
          onOpen={([, { ids }]) => focusParts(ids)}
          tools={noTools}
          empty={
            <p className="zq-hint">
              No placement findings. Run KiCad DRC after routing to check the electrical design.
            </p>
          }
        >
          {([, { kind, text }]) => (
            <span className="zq-lines">
              <small className="zq-ref">{kind}</small>
              <b>{text}</b>
            </span>
          )}
        </List>
      )}
      {checks !== 'failed' && guidelines.length > 0 && (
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

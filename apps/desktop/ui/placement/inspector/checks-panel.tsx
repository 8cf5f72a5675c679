/*
 * Puts together the checks tab: the state of the checks first, then the changes of a preview, the
 * suggestions, and the longer sections. `Health` only reads the store, while `Suggestions` asks
 * `propose` for a better placement or for the removal of overlaps. Both follow `checks`, which is
 * 'running', 'failed' or 'done': it decides the status line, and it holds back new proposals while
 * a check is under way.
 */
import { counted } from '@orvenix/common/counted'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { Icon } from '../../kit/icon.tsx'
import { fmt } from '../screen/numbers.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { isBlocked } from '../workspace/workspace-state.ts'
import { ChangesSection } from './changes-section.tsx'
import { ExportedCopy } from './exported-copy.tsx'
import { FindingsSection } from './findings-section.tsx'
import { WeightsSection } from './weights-section.tsx'

/** How the layout stands, and how it could be better. Long lists come last: what can be done stays in sight. */
export const ChecksPanel = ({ workspace }: { workspace: PlacementController }) => (
  <>
    <Health workspace={workspace} />
    <ChangesSection workspace={workspace} />
    <Suggestions workspace={workspace} />
    <WeightsSection workspace={workspace} />
    <ExportedCopy workspace={workspace} />
    <FindingsSection workspace={workspace} />
  </>
)

function Health({ workspace: { view } }: { workspace: PlacementController }) {
  // The estimated length is shown only when the checks are done; until then an ellipsis stands in
  // for the number in `analysis`.
  const { findings, length } = useStore(view, (state) => state.analysis)
  const checks = useStore(view, (state) => state.checks)
  // Findings count only once the checks are done. With 3 findings the tone is a warning when
  // `checks` is 'done' but not while it is 'running', and 'failed' warns even with 0 findings.
  const needsLook = checks === 'failed' || (checks === 'done' && findings.length > 0)
  const texts = {
    running: 'Checking placement…',
    failed: 'Could not check the layout',
    done: counted(findings.length, 'placement finding'),
  }
  return (
    <section>
      <p role="status" className="zq-status text-base font-semibold" data-tone={needsLook ? 'warning' : undefined}>
        <Icon name={needsLook ? 'warning' : 'check'} width={16} height={16} aria-hidden />
        {texts[checks]}
      </p>
      <p className="zq-hint">Geometry checks, separate from KiCad DRC.</p>
      <dl className="zq-facts mt-2.5">
        <dt>Estimated connections</dt>
        <dd className="text-end">{checks === 'done' ? `${fmt(length)} mm` : '…'}</dd>
      </dl>
    </section>
  )
}

function Suggestions({ workspace: { propose, set, view } }: { workspace: PlacementController }) {
  const allowRotation = useStore(view, (state) => state.allowRotation)
  const blocked = useStore(view, isBlocked)
  // Stricter than `blocked`: the two proposal buttons also wait for a running check, while the
  // rotation switch stays usable.
  const off = useStore(view, (state) => isBlocked(state) || state.checks === 'running')
  const improve = () => {
    // The selection is read at the click, so this section need not render again whenever it
    // changes. With nothing selected, `ids` is empty and the proposal is named for the whole
    // placement.
    const ids = [...view.getState().selection]
    void propose({ kind: 'improve', ids, allowRotation }, ids.length > 0 ? 'Improve selection' : 'Improve placement')
  }
  return (
    <section className="flex flex-col gap-2.5">
      <p className="zq-hint">Explore shorter connections while preserving locks, groups and anchors.</p>
      <CheckLine
        label="Allow rotation in suggestions"
        checked={allowRotation}
        disabled={blocked}
        onChange={(isAllowed) => set({ allowRotation: isAllowed })}
      />
      <Button size="sm" disabled={off} onClick={improve}>
        Preview better placement →
      </Button>
      <Button
        variant="ghost"
        size="sm"
        disabled={off}
        onClick={() => void propose({ kind: 'relax' }, 'Resolve overlaps')}
      >
        Preview overlap cleanup
      </Button>
    </section>
  )
}

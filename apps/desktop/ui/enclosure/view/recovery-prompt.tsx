/*
 * Offers the choice between a local draft and the saved project, and leaves both outcomes to the
 * designer. It compares the revision the draft was based on with the store's current one to decide
 * whether to warn that settings have moved on.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { dayAndTimeText } from '../../kit/times.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import type { EnclosureRecoveryCopy } from '../recovery/recovery-copy.ts'

/** Asks what becomes of changes that were never saved, where others have been saved since. */
export function RecoveryPrompt({ designer, copy }: { designer: EnclosureDesigner; copy: EnclosureRecoveryCopy }) {
  // Selecting just the revision spares a render on unrelated store changes. The test below is
  // plain inequality, so any difference brings the warning, whichever side is newer.
  const revision = useStore(designer.view, (state) => state.revision)
  return (
    <section aria-labelledby="enclosure-recovery" className="zq-request grid gap-2 p-3">
      <h3 id="enclosure-recovery" className="text-base">
        Resume your unsaved work?
      </h3>
      <p>A local draft from {dayAndTimeText(copy.savedAt)} is available. Your saved project has not been changed.</p>
      {copy.baseRevision !== revision && (
        <p>Project settings have changed since this draft. Review the recovered settings before saving.</p>
      )}
      <div className="zq-actions">
        <Button size="sm" onClick={() => void designer.useSavedVersion()}>
          Use saved version
        </Button>
        <Button variant="primary" size="sm" onClick={designer.restoreDraft}>
          Restore draft
        </Button>
      </div>
    </section>
  )
}

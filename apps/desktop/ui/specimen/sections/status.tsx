/*
 * Renders the specimen section for Status, one sample for each of six states. The actions on the
 * outdated and failed samples do nothing, while the undo on the last sample works through local
 * state.
 */
import { useState } from 'react'
import { Status } from '../../kit/feedback/status.tsx'
import { Section } from '../section.tsx'

const nothing = () => {}

export default function States() {
  // Undo sets this to false and nothing sets it back, so onUndo is then undefined and the text
  // changes for good until a remount.
  const [isMoved, setMoved] = useState(true)
  return (
    <Section
      title="How things stand"
      note="In one place for each screen, beside its actions. After a change it says what was done."
    >
      <div className="flex flex-wrap items-center gap-x-6 gap-y-3">
        <Status state="saved">Saved in project</Status>
        <Status state="unsaved">Unsaved changes</Status>
        <Status state="outdated" action={{ label: 'Update', onClick: nothing }}>
          PCB changed since preview
        </Status>
        <Status state="checking">Updating preview…</Status>
        <Status state="failed" action={{ label: 'Retry save', onClick: nothing }}>
          Save failed
        </Status>
      </div>
      <Status state="changed" onUndo={isMoved ? () => setMoved(false) : undefined}>
        {isMoved ? 'R1 moved 2 mm to the right' : 'R1 is back in its place'}
      </Status>
    </Section>
  )
}

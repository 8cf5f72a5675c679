/*
 * Opens the footprint library while the store holds a request and a session is shown, and turns
 * the chosen footprint into a proposal to add or replace.
 */
import { useStore } from 'zustand'
import { FootprintLibrary } from '../library/footprint-library.tsx'
import type { PlacementController } from '../workspace/controller.ts'
import { shownSession } from '../workspace/workspace-state.ts'

/** The footprint library, for as long as somebody looks for a footprint. */
export function LibraryDialog({ workspace: { propose, set, view } }: { workspace: PlacementController }) {
  const request = useStore(view, (state) => state.library)
  const session = useStore(view, shownSession)
  if (!request || !session) return null
  // A null `target` asks for an additional part, perhaps at `at`; otherwise it is the id of the
  // part to be replaced.
  const { target, initial, at } = request
  return (
    <FootprintLibrary
      target={session.parts.find(({ id }) => id === target)}
      initial={initial}
      onClose={() => set({ library: null })}
      onPreview={({ name, text }) => {
        // Closes the library before proposing, so it doesn't cover the preview. The request was
        // read above and outlasts this.
        set({ library: null })
        if (target === null) void propose({ kind: 'add', text, name, at }, 'Add footprint')
        else void propose({ kind: 'replace', id: target, text, name }, 'Replace footprint')
      }}
    />
  )
}

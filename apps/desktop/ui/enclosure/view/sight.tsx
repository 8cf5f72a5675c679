/*
 * Holds the toggle buttons for seeing into the case, shared by the panels that offer view
 * controls. Each reads its flag from the view store and writes the opposite back, so copies in
 * different panels stay in step.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'

interface Props {
  designer: EnclosureDesigner
}

export function SeeThroughButton({ designer: { set, view } }: Props) {
  const transparent = useStore(view, (state) => state.transparent)
  return (
    <Button variant="ghost" size="sm" aria-pressed={transparent} onClick={() => set({ transparent: !transparent })}>
      See through
    </Button>
  )
}

/**
 * The pressed state is the inverse of the flag: pressed means the case is hidden.
 */
export function CaseButton({ designer: { set, view } }: Props) {
  const caseVisible = useStore(view, (state) => state.caseVisible)
  return (
    <Button variant="ghost" size="sm" aria-pressed={!caseVisible} onClick={() => set({ caseVisible: !caseVisible })}>
      {caseVisible ? 'Hide case' : 'Show case'}
    </Button>
  )
}

/** Only for a case that has a lid. */
export function LidButton({ designer: { set, view } }: Props) {
  // Without lid geometry in the preview the button is gone, but openLid keeps its value in the
  // store and applies again when a lid returns.
  const hasLid = useStore(view, ({ preview }) => preview?.meshes?.lid !== undefined)
  const openLid = useStore(view, (state) => state.openLid)
  if (!hasLid) return null
  return (
    <Button variant="ghost" size="sm" aria-pressed={openLid} onClick={() => set({ openLid: !openLid })}>
      {openLid ? 'Close lid' : 'Open lid'}
    </Button>
  )
}

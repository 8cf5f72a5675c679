/*
 * Puts the place of a single selected part into words for `Spoken`, with its nearest gap if one is
 * known; for several parts it tells only how many there are.
 */
import { useStore } from 'zustand'
import { Spoken } from '../../kit/feedback/spoken.tsx'
import type { PlacementController } from '../workspace/controller.ts'
import { type PlacementState, singlePart } from '../workspace/workspace-state.ts'
import { fmt } from './numbers.ts'

/** Where the selected part stands, for whoever moves it with the keys and doesn't see it. */
export const SpokenPlace = ({ workspace }: { workspace: PlacementController }) => (
  <Spoken>{useStore(workspace.view, placeText)}</Spoken>
)

function placeText(state: PlacementState): string {
  const part = singlePart(state)
  if (!part) return state.selection.length > 1 ? `${state.selection.length} parts selected` : ''
  const { gap } = state.context
  // An overlap is told without a distance. With no gap this holds no text, and the `??` below lets
  // the sentence end after the angle.
  const neighbour = gap && (gap.overlap ? `, overlaps ${gap.ref}` : `, ${fmt(gap.distance)} mm from ${gap.ref}`)
  return `${part.ref} at X ${fmt(part.x)} mm, Y ${fmt(part.y)} mm, ${fmt(part.angle)}°${neighbour ?? ''}`
}

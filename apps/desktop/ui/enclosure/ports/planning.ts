import { randomId } from '@orvenix/common/random-id'
import type { Cable, EnclosureDesign } from '@orvenix/model/enclosure'
import type { CheckedBoard } from '@orvenix/model/enclosure-fit'

export interface PlanProps {
  design: EnclosureDesign
  /** Those of which the connectors are known. */
  boards: readonly CheckedBoard[]
  /** Takes a whole new design, and what Undo will call the change. */
  onChange: (design: EnclosureDesign, label: string) => void
}

/** A connector of a board. */
export type Port = Cable['from']

export const samePort = (a: Port, b: Port): boolean => a.boardPath === b.boardPath && a.ref === b.ref

export const MOST_CABLES = 100

/** What a new cable is like until the user says otherwise. */
export const USUAL_CABLE = { length: 100, slack: 10 }

export const LENGTH_LIMITS = { min: 0.1, max: 2000 }
export const SLACK_LIMITS = { min: 0, max: 1000 }

export function withCable(design: EnclosureDesign, cable: Omit<Cable, 'id'>): EnclosureDesign {
  return { ...design, connections: [...(design.connections ?? []), { id: randomId(), ...cable }] }
}

/** The design with another cable in the place of the one with that id, or without it. */
export function withCableChanged(design: EnclosureDesign, id: string, next: Cable | null): EnclosureDesign {
  const connections = design.connections?.flatMap((cable) => (cable.id === id ? (next ?? []) : cable))
  return { ...design, connections }
}

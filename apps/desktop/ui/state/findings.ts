import type { AssemblySelection } from '../../data/inspections/assembly.ts'

interface PinnedFinding {
  /** The PCB that the report was made from. */
  sourceSha256: string
  /** The JSON text of the whole report, by which the finding is recognised again. */
  reportFingerprint: string
  /** On the PCB, in millimetres. */
  point: { x: number; y: number }
  description: string
  itemDescription: string
}

/** A check finding of a single-board project, pinned to be shown on its PCB. */
export interface RootCheckFinding extends PinnedFinding {
  /** The core service that served the report; the pin holds on no other. */
  endpoint: string
  projectId: string
}

/** The same for a member board of an assembly. */
export interface AssemblyCheckFinding extends PinnedFinding {
  selection: AssemblySelection
  reportRowIndex: number
  reportItemIndex: number
}

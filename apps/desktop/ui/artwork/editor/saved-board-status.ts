import type { PcbPreviewState } from '../../../data/inspections/board-revisions.ts'
import type { OutlineBounds } from '../../../data/inspections/pcb-outline.ts'

/** Lengths that differ by less are the same. */
const TOLERANCE_MM = 0.000001

/** What is known of the saved board and its drawing, and of the artwork that is to be laid over it. */
export interface SavedBoardFacts {
  /** The project is known to have exactly one board. */
  enabled: boolean
  checking: boolean
  /** The drawing or something about it couldn't be read. */
  failed: boolean
  receipt: PcbPreviewState | undefined
  /** The drawing's units are the board's millimetres. */
  nativeCoordinates: boolean
  /** Of an outline that is a plain rectangle. */
  bounds: OutlineBounds | null
  silkOnly: boolean
  widthMm: number
  heightMm: number
  marks: number
}

interface SavedBoardStatus {
  text: string
  /** The artwork can be shown where it would lie on the board. */
  isPlaced: boolean
  /** The size of the board, where the artwork has another. */
  fit: { widthMm: number; heightMm: number } | null
}

export function savedBoardStatus(facts: SavedBoardFacts): SavedBoardStatus {
  const { enabled, checking, failed, receipt, nativeCoordinates, bounds, widthMm, heightMm } = facts
  const hidden = (text: string) => ({ text, isPlaced: false, fit: null })
  if (!enabled) return hidden('Board source scope unverified · artwork overlay hidden')
  if (checking) return hidden('Checking saved PCB…')
  if (failed || receipt !== 'matches-source' || !nativeCoordinates) {
    if (receipt === 'source-changed') return hidden('PCB changed since preview · artwork overlay hidden')
    if (receipt === 'artifact-changed') return hidden('PCB preview changed outside export · artwork overlay hidden')
    return hidden('PCB preview unverified · artwork overlay hidden')
  }
  if (!bounds) return hidden('Saved PCB · Artwork placement unavailable for this boundary')

  const pcb = { widthMm: distance(bounds.minX, bounds.maxX), heightMm: distance(bounds.minY, bounds.maxY) }
  const isSame = Math.max(Math.abs(pcb.widthMm - widthMm), Math.abs(pcb.heightMm - heightMm)) <= TOLERANCE_MM
  const fit = isSame ? null : pcb
  if (!facts.silkOnly) return { ...hidden('Saved PCB · Circuit preview supports silkscreen artwork'), fit }
  if (fit) {
    const size = `${rounded(pcb.widthMm)} × ${rounded(pcb.heightMm)} mm`
    return { ...hidden(`Artwork canvas ${widthMm} × ${heightMm} mm · PCB ${size}`), fit }
  }
  const text = facts.marks
    ? `Proposed silkscreen · ${facts.marks} marks · Not applied`
    : 'No visible marks at this size · Try Line hatch or Solid silhouette'
  return { text, isPlaced: true, fit }
}

/** To the nanometre, as boards are drawn: a subtraction makes 50.099999999999994 mm of 50.1 mm, and fields would show it. */
const distance = (from: number, to: number): number => Number((to - from).toFixed(6))

const rounded = (length: number): number => Number(length.toFixed(3))

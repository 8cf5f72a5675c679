/** What is wrong with where parts stand. Electrical rules are checked on the routed board. */
export interface PlacementFinding {
  /** The parts concerned: none when it is about the board or an area, two that overlap. */
  ids: string[]
  kind: 'outline' | 'reserved-boundary' | 'edge' | 'reserved' | 'anchor' | 'overhang' | 'overlap'
  text: string
  areaId?: string
}

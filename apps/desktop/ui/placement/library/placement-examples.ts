/** A whole board to try the editor on. */
export interface PlacementExample {
  name: 'usb-timer' | 'constraint-board'
  text: string
}

/** The boards, fetched when somebody first asks for one. */
export const loadPlacementExamples = async (): Promise<PlacementExample[]> =>
  (await import('./example-boards.ts')).placementExamples

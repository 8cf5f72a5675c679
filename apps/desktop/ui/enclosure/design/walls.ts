import type { Edge } from '@orvenix/model/enclosure'

interface Wall {
  id: Edge
  name: string
  axis: string
}

/** The sides of a case, and of a board, as the 3D view shows them. */
export const WALLS: readonly Wall[] = [
  { id: 'minX', name: 'Left', axis: '−X' },
  { id: 'maxX', name: 'Right', axis: '+X' },
  { id: 'minY', name: 'Back', axis: '−Y' },
  { id: 'maxY', name: 'Front', axis: '+Y' },
]

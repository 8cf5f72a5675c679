import { placeRect } from '@orvenix/common/board-in-case'
import type { BoardConnector, BoardFeatures, EnclosureBoardInput } from './enclosure-fit.ts'
import { type Edge, type EnclosureDesign, matingAllowance, type MechanicalBox, type PortAccess } from './enclosure.ts'

// How connectors are reached through the walls of a case.

type Space = EnclosureDesign['space']

/** On each side of a connector's opening. */
export const DEFAULT_OPENING_CLEARANCE = 0.4

export function enclosureOpeningClearance(design: Pick<EnclosureDesign, 'openingClearance' | 'fitAllowance'>): number {
  return (design.openingClearance ?? DEFAULT_OPENING_CLEARANCE) + matingAllowance(design)
}

const EXTERNAL = /usb|hdmi|displayport|rj45|ethernet|audio|jack|barrel|micro.?sd|sd.?card|dm3|sma/i

/** Whether people plug something in from outside, by the name of the footprint. */
export function defaultConnectorAccess(footprint: string): PortAccess['access'] {
  return EXTERNAL.test(footprint) ? 'external' : 'internal'
}

/** Whether a connector is reached from outside as long as nobody has chosen. */
export const usualAccess = ({
  footprint = '',
  isForOutside,
}: Pick<BoardConnector, 'footprint' | 'isForOutside'>): PortAccess['access'] =>
  isForOutside ? 'external' : defaultConnectorAccess(footprint)

/** What the user has chosen for a connector. */
export function portAccessOf({ portAccess }: EnclosureDesign, boardPath: string, ref: string): PortAccess | undefined {
  return portAccess?.find((port) => port.boardPath === boardPath && port.ref === ref)
}

/** Whether a planned cable ends at a connector. */
export const isWired = ({ connections = [] }: EnclosureDesign, boardPath: string, ref: string): boolean =>
  connections.some(({ from, to }) => [from, to].some((end) => end.boardPath === boardPath && end.ref === ref))

export function connectorAccess(
  design: EnclosureDesign,
  path: string,
  connector: Pick<BoardConnector, 'ref' | 'footprint' | 'isForOutside'>,
): PortAccess['access'] {
  const chosen = portAccessOf(design, path, connector.ref)?.access
  // Wherever it stands, a cable that stays in the case needs no opening.
  const isForOutside = connector.isForOutside && !isWired(design, path, connector.ref)
  return chosen ?? usualAccess({ ...connector, isForOutside })
}

/** The opening that a connector needs. `x` and `y` are its centre on the board, which may be turned. */
export interface PortAperture {
  x: number
  y: number
  /** Along the wall. */
  width: number
  height: number
  /** From the board's surface on which the connector sits to the opening's centre. */
  centerZ: number
  shape: 'rectangle' | 'rounded'
  /** Where the size comes from. */
  source: string
}

const USB_C = /usb[_ -]?c([^a-z\d]|$)/i

export function connectorOpening(
  connector: BoardConnector,
  edge: Edge = connector.edge,
  override?: Pick<NonNullable<PortAccess['aperture']>, 'width' | 'height' | 'shape'>,
): PortAperture {
  const { face, heightMm, footprint = '' } = connector
  const box = portBounds(connector)
  const along = box && (runsAlongY(edge) ? box.maxY - box.minY : box.maxX - box.minX)
  return {
    x: box ? (box.minX + box.maxX) / 2 : connector.x,
    y: box ? (box.minY + box.maxY) / 2 : connector.y,
    width: override?.width ?? along ?? connector.widthMm,
    height: override?.height ?? face?.heightMm ?? heightMm,
    centerZ: portCenter(connector),
    shape: override?.shape ?? (USB_C.test(footprint) ? 'rounded' : 'rectangle'),
    source: override ? 'Custom dimensions' : (face?.source ?? 'Estimated footprint bounds'),
  }
}

/** Where a connector is plugged in, or else its body. */
export const portBounds = ({ face, bounds }: BoardConnector) => face?.bounds ?? bounds

const portCenter = ({ face, heightMm }: BoardConnector) => face?.centerZ ?? heightMm / 2

/** Whether a part sits on the underside of its board. */
export const isOnBottom = ({ components = [] }: BoardFeatures, ref: string): boolean =>
  components.some((part) => part.ref === ref && part.bottom)

/** The height in the case of what lies `centerZ` away from the board's surface. */
export const heightOnBoard = (z: number, thickness: number, centerZ: number, bottom: boolean): number =>
  bottom ? z - centerZ : z + thickness + centerZ

/** Each quarter turn, counter-clockwise, brings a side to the place of the next one. */
const AROUND: Edge[] = ['maxX', 'maxY', 'minX', 'minY']

/** Which way a side looks after a number of whole quarter turns, given in degrees. */
export function rotatedEdge(edge: Edge, rotation: number): Edge {
  return AROUND.at((AROUND.indexOf(edge) + rotation / 90) % 4) ?? edge
}

export const isQuarterTurn = (rotation: number): boolean => rotation % 90 === 0

/** Left and right walls run along y, front and back ones along x. */
export const runsAlongY = (wall: Edge): boolean => wall === 'minX' || wall === 'maxX'

/** Where the inside of a wall lies. */
function innerFace({ x, y, width, depth }: Space, wall: Edge): number {
  switch (wall) {
    case 'minX':
      return x
    case 'maxX':
      return x + width
    case 'minY':
      return y
    case 'maxY':
      return y + depth
  }
}

/** From the lower to the upper end of a port's opening, on a board whose underside lies at `z`. */
export function portVerticalBounds(
  design: Pick<EnclosureDesign, 'openingClearance' | 'fitAllowance'>,
  { aperture, bottom }: { aperture: Pick<PortAperture, 'centerZ' | 'height'>; bottom: boolean },
  z: number,
  thickness: number,
): { min: number; max: number } {
  const center = heightOnBoard(z, thickness, aperture.centerZ, bottom)
  const half = aperture.height / 2 + enclosureOpeningClearance(design)
  return { min: center - half, max: center + half }
}

/** How an external connector of a placed board meets the wall. */
export interface PortEnvelope {
  boardPath: string
  ref: string
  /** The wall to which it looks. */
  face: Edge
  /** From the connector's front to the inside of the wall; below 0 where it reaches into it. */
  gap: number
  /** How far its plug reaches in from outside the wall, null when no plug is known. */
  reach: number | null
  /** The room that the plug takes outside. */
  plug: MechanicalBox | null
}

/** A board that isn't turned by whole quarters has none: its connectors look at no wall. */
export function portEnvelopes(design: EnclosureDesign, boards: readonly EnclosureBoardInput[]): PortEnvelope[] {
  return boards.flatMap(({ placement, features }) => {
    if (!isQuarterTurn(placement.rotation)) return []
    return (features.connectors ?? []).flatMap((connector): PortEnvelope | [] => {
      const { ref } = connector
      const body = portBounds(connector)
      if (!body || connectorAccess(design, placement.path, connector) === 'internal') return []
      const chosen = portAccessOf(design, placement.path, ref)
      const face = rotatedEdge(chosen?.face ?? connector.edge, placement.rotation)
      const room = placeRect(placement, body)
      const wall = innerFace(design.space, face)
      const center = heightOnBoard(placement.z, features.thicknessMm, portCenter(connector), isOnBottom(features, ref))
      return {
        boardPath: placement.path,
        ref,
        face,
        gap: isMin(face) ? room[face] - wall : wall - room[face],
        reach: chosen?.plug?.reach ?? null,
        plug: chosen?.plug ? plugBox(design.space, face, room, center, { ref, ...chosen.plug }) : null,
      }
    })
  })
}

const isMin = (wall: Edge) => wall === 'minX' || wall === 'minY'

function plugBox(
  space: Space,
  wall: Edge,
  room: { minX: number; minY: number; maxX: number; maxY: number },
  center: number,
  plug: NonNullable<PortAccess['plug']> & { ref: string },
): MechanicalBox {
  const out = plug.depth + (plug.travel ?? 0)
  const face = innerFace(space, wall)
  return boxAtWall(wall, {
    name: `${plug.ref} plug access`,
    from: isMin(wall) ? face - space.wall - out : face + space.wall,
    through: out,
    along: runsAlongY(wall) ? (room.minY + room.maxY) / 2 : (room.minX + room.maxX) / 2,
    width: plug.width,
    z: center - plug.height / 2,
    height: plug.height,
  })
}

interface AtWall extends Pick<MechanicalBox, 'name' | 'z' | 'height'> {
  /** Across the wall. */
  from: number
  through: number
  /** The middle, along the wall. */
  along: number
  width: number
}

function boxAtWall(wall: Edge, { name, z, height, from, through, along, width }: AtWall): MechanicalBox {
  const side = along - width / 2
  return runsAlongY(wall)
    ? { name, x: from, y: side, z, width: through, depth: width, height }
    : { name, x: side, y: from, z, width, depth: through, height }
}

/** What each opening cuts out of the walls, and as much again inside of them. */
export function enclosureOpeningBounds({ space, openings }: EnclosureDesign): MechanicalBox[] {
  return openings.map(({ name, wall, offset, z, width, height }) =>
    boxAtWall(wall, {
      name,
      from: innerFace(space, wall) - space.wall,
      through: 2 * space.wall,
      along: offset,
      width,
      z,
      height,
    }),
  )
}

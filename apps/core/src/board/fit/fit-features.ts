import { type Box, turning } from '@orvenix/common/polygons'
import type { BoardConnector, BoardFeatures as FitFeatures, BoardHole } from '@orvenix/model/enclosure-fit'
import { defaultConnectorAccess } from '@orvenix/model/enclosure-ports'
import { nodeName } from '../draw/bodies.ts'
import { planOf } from '../draw/part-boxes.ts'
import type { BoardScene } from '../pcb/scene.ts'
import type { BoardFeatures, CasedConnector, UprightPart } from '../case/board-features.ts'
import { isForScrews, isMadeForScrews } from '../case/screw-holes.ts'
import { EDGES, runsAlongX } from '../case/sides.ts'
import { roomBelow } from './design-plan.ts'

/** What designers of cases may know of a board, in words that last from one version of its file to the next. */
export function fitFeatures(scene: BoardScene, features: BoardFeatures, pcbRevision: string): FitFeatures {
  const { outline, thicknessMm, hasOutline, parts, connectors, upright } = features
  const byName = new Map(scene.parts.map((part) => [nodeName(part), part]))
  const widthMm = outline.maxX - outline.minX
  const heightMm = outline.maxY - outline.minY
  return {
    pcbRevision,
    thicknessMm,
    outline: { ...outline, widthMm, heightMm, closed: hasOutline },
    holes: holesOf(scene, features),
    components: [
      ...parts.map(({ ref, bottom, room: { minZ, maxZ, ...bounds } }) => {
        const { x, y } = byName.get(ref) ?? middleOf(bounds)
        return { ref, x, y, bounds, heightMm: Math.max(0, bottom ? -minZ : maxZ - thicknessMm), bottom }
      }),
      ...belowBoard(features),
    ],
    connectors: [...connectors, ...upright.filter(isForCables(byName))].map((connector) => {
      const part = byName.get(connector.ref)
      return connectorOf(connector, {
        outline,
        thicknessMm,
        bottom: part?.flipped ?? false,
        footprint: part?.footprint,
      })
    }),
    warnings: isRectangular(features)
      ? []
      : ['Non-rectangular Edge.Cuts: holes are placed by the box around the board. Check them in a PCB editor.'],
  }
}

/** What reaches through the board, such as a plug at its edge: so low must the floor lie. It has no name, for it is no part. */
const belowBoard = ({ parts, connectors }: BoardFeatures) =>
  parts
    .filter(({ bottom }) => !bottom)
    .flatMap(({ ref, room }) => {
      const plug = connectors.find((connector) => connector.ref === ref)?.way.minZ ?? 0
      // The plug only needs its way, a part some room as well.
      const heightMm = Math.max(-room.minZ, -plug - 1)
      if (heightMm <= 0) return []
      const bounds = planOf(room)
      return [{ ref: '', ...middleOf(bounds), bounds, heightMm, bottom: true }]
    })

/** What people plug in from above needs no wall; cables between boards end at all others. */
const isForCables =
  (byName: ReadonlyMap<string, { footprint: string }>) =>
  ({ ref, kind }: UprightPart) =>
    kind === 'connector' && defaultConnectorAccess(byName.get(ref)?.footprint ?? '') === 'internal'

function holesOf({ parts }: BoardScene, { holes, below }: BoardFeatures): BoardHole[] {
  const isForScrew = (x: number, y: number) => holes.some((hole) => Math.hypot(hole.x - x, hole.y - y) < 0.01)
  const others = parts.flatMap((part) =>
    part.pads.flatMap(({ hole }, index): BoardHole | [] => {
      if (!hole || hole.plated || isForScrew(hole.x, hole.y)) return []
      const { x, y, width, height } = hole
      return {
        id: `${part.uuid || part.ref}:${index}`,
        x,
        y,
        diameterMm: Math.min(width, height),
        shape: width === height ? 'circle' : 'slot',
        drillWidthMm: width,
        drillHeightMm: height,
        purpose: 'component',
        ref: part.ref,
      }
    }),
  )
  const byShapeAlone = new Set(
    parts
      .filter((part) => isForScrews(part) && !isMadeForScrews(part))
      .flatMap(({ pads }) => pads.flatMap(({ hole }) => (hole ? placeOf(hole) : []))),
  )
  // A part keeps its name when it is moved; a cut-out has none.
  const named = new Map<string, number>()
  const idOf = ({ ref, x, y }: BoardFeatures['holes'][number]) => {
    if (!ref) return `at ${x.toFixed(2)}, ${y.toFixed(2)}`
    const count = (named.get(ref) ?? 0) + 1
    named.set(ref, count)
    return count > 1 ? `${ref} ${count}` : ref
  }
  return [
    ...holes.map((hole): BoardHole => {
      // No post is offered unasked where something soldered reaches into it.
      const hasRoom = roomBelow([hole.x, hole.y], [{ below }]) >= hole.diameterMm / 2
      const purpose = hasRoom && !byShapeAlone.has(placeOf(hole)) ? 'mounting' : 'unclassified'
      return { ...hole, id: idOf(hole), shape: 'circle', purpose }
    }),
    ...others,
  ]
}

const placeOf = ({ x, y }: { x: number; y: number }) => `${x},${y}`

function connectorOf(
  connector: CasedConnector | UprightPart,
  { outline, thicknessMm, bottom, footprint }: About,
): BoardConnector {
  const { ref, room } = connector
  const bounds = planOf(room)
  const heightOf = ({ minZ, maxZ }: typeof room) => (bottom ? -minZ : maxZ - thicknessMm)
  const edge = 'edge' in connector ? connector.edge : nearestEdge(bounds, outline)
  const plug = 'plug' in connector ? connector.plug : undefined
  const common = {
    ref,
    ...(footprint && { footprint: tellingName(footprint, plug) }),
    ...middleOf(bounds),
    edge,
    widthMm: runsAlongX(edge) ? bounds.maxX - bounds.minX : bounds.maxY - bounds.minY,
    heightMm: Math.max(0.5, heightOf(room)),
    bounds,
  }
  if (!('way' in connector)) return common
  const { way, isEstimated, isForOutside } = connector
  const middle = (way.minZ + way.maxZ) / 2
  return {
    ...common,
    ...((isForOutside || defaultConnectorAccess(ref) === 'external') && { isForOutside: true }),
    face: {
      bounds: planOf(way),
      heightMm: way.maxZ - way.minZ,
      centerZ: bottom ? -middle : middle - thicknessMm,
      // Screens have a sentence of their own for the first.
      source: isEstimated ? 'fabrication-outline' : 'Measured on its 3D model.',
    },
  }
}

/** By this name designers tell what people plug in from outside; not each says so. */
const tellingName = (footprint: string, plug: string | undefined): string =>
  plug && defaultConnectorAccess(footprint) === 'internal' ? `${footprint} (jack: ${plug})` : footprint

interface About {
  outline: Box
  thicknessMm: number
  bottom: boolean
  footprint: string | undefined
}

const middleOf = ({ minX, minY, maxX, maxY }: Box) => ({ x: (minX + maxX) / 2, y: (minY + maxY) / 2 })

const nearestEdge = (box: Box, outline: Box) =>
  EDGES.toSorted((a, b) => Math.abs(box[a] - outline[a]) - Math.abs(box[b] - outline[b]))[0] ?? 'minX'

/** Whether the board is a plain rectangle, whose corners may be round. */
export function isRectangular({ loops, outline: { minX, minY, maxX, maxY } }: BoardFeatures): boolean {
  const areas = loops.map((loop) => Math.abs(turning(loop)) / 2)
  return Math.max(0, ...areas) > 0.96 * (maxX - minX) * (maxY - minY)
}

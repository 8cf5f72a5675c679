import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import type { Manifold, Vec3 } from 'manifold-3d'
import { type Body, bodyOf } from '../case/body.ts'
import { type Builder, withBuilder } from '../case/case-solids.ts'
import { listed } from '../case/case-warnings.ts'
import { roomsInMaterial } from '../case/rooms-in-material.ts'
import { runsAlongX, spanOf } from '../case/sides.ts'
import { solids } from '../pcb/areas.ts'
import { askedChecks, notChecked } from './asked-checks.ts'
import { type EditedCase, editCase } from './case-edits.ts'
import { type CaseRoom, insideIssues, roomInCase } from './case-room.ts'
import type { DesignBoard } from './design-plan.ts'
import { existingCase, solidOf } from './existing-case.ts'
import { type FitQuestion, fitQuestion, issue, type NamedRoom, portName, type SeenBoard } from './issues.ts'
import type { PartModels } from './model-issues.ts'

/** Somebody's own case as it is once it has what the design asks for. */
export interface OwnCase extends Partial<Pick<EditedCase, 'posts' | 'rests'>> {
  body: Body
  isClosed: boolean
  /** Where boards can be in it. */
  room?: CaseRoom
  /** Connectors with material before them, named by `portName`. */
  shutIn?: ReadonlySet<string>
  issues: EnclosureFitIssue[]
}

/** The case of a design from the shape of its file, an STL. */
export async function ownCase(
  file: Uint8Array,
  design: EnclosureDesign,
  boards: DesignBoard[],
  models?: PartModels,
): Promise<OwnCase> {
  if (!design.source) throw new Error('Choose the enclosure file first.')
  const body = existingCase(file, design.source)
  const library = await solids()
  const whole = solidOf(library, body)
  if (!whole) {
    const issues = [openSurface(design), ...notChecked(design, 'the surface of your case has gaps')]
    return { body, isClosed: false, issues }
  }
  return withBuilder(library, (build) => {
    build.kept(whole)
    const question = fitQuestion(design, boards)
    const { x, y, width, depth, floor, height } = design.space
    const room = roomInCase(whole, [x + width / 2, y + depth / 2, floor + height / 2])
    const astray = insideIssues(design, room)
    // Cut where the case isn't, it would only be spoilt.
    if (astray.length > 0) {
      const issues = [...astray, ...notChecked(design, 'your case lies elsewhere')]
      return { body, isClosed: true, room, issues }
    }
    const { solid, posts, rests, added, issues } = editCase(build, whole, question, room)
    return {
      body: bodyOf('Base', solid),
      isClosed: true,
      room,
      posts,
      rests,
      shutIn: shutInPorts(solid, question),
      issues: [
        ...issues,
        ...question.boards.flatMap((board) => collisions(build, solid, board)),
        ...(room.isShut && isOnePiece(build, whole) ? [issue('review', 'assembly-obstruction', SHUT)] : []),
        ...askedChecks(library, build, { base: solid }, question, { posts, models, isOpen: room.isOpen }),
        issue('review', 'shell-coverage', [summary(added), ...leftShut(question)].join(' ')),
      ],
    }
  })
}

function openSurface({ openings, mounts }: EnclosureDesign): EnclosureFitIssue {
  const why = "The surface of this file isn't closed, so nobody can tell its walls from its inside."
  return openings.length + mounts.length > 0
    ? issue(
        'error',
        'import-coverage',
        `${why} Openings and posts can't be added: repair the file in a CAD program first.`,
      )
    : issue('review', 'import-coverage', `${why} Whether the boards fit was not checked.`)
}

function summary({ openings, posts, pillars }: EditedCase['added']): string {
  const parts = [
    [openings, 'opening'],
    [posts, 'screw post'],
    [pillars, 'pillar'],
  ] as const
  const all = parts.flatMap(([count, name]) => (count > 0 ? `${count} ${name}${count > 1 ? 's' : ''}` : []))
  const what =
    all.length > 0
      ? `A copy of your case got ${all.join(', ')}; your file stays as it is.`
      : 'Your case needed no change.'
  return `${what} Its surface was compared with the boxes around the parts.`
}

const SHUT =
  "Your case is closed all around and in one piece: the boards can't be put in. Use a file of it without the lid."

/** Its hollow is a piece as well, less than nothing. */
const isOnePiece = (build: Builder, solid: Manifold) =>
  build.pieces(solid).filter((piece) => piece.volume() > 0).length === 1

/** Nobody knows what the lid is like, and the floor is cut for nobody who hasn't asked for it. */
const leftShut = ({ boards }: FitQuestion): string[] =>
  [
    { where: 'lid', from: 'above', isBottom: false },
    { where: 'floor', from: 'below', isBottom: true },
  ].flatMap(({ where, from, isBottom }) => {
    const refs = boards.flatMap(({ placed }) =>
      placed.upright.flatMap(({ ref, bottom }) => (bottom === isBottom ? ref : [])),
    )
    return refs.length > 0
      ? [`The ${where} got no openings, although these are reached or seen from ${from}: ${listed(refs)}.`]
      : []
  })

/** Parts that stand in the material of the case. */
function collisions(build: Builder, solid: Manifold, { path, rooms, placed }: SeenBoard): EnclosureFitIssue[] {
  const onTop = new Set(placed.parts.filter(({ bottom }) => !bottom).map(({ ref }) => ref))
  // Of what stands on a board only thin wires reach below it.
  const bodies = rooms.map((room) => (onTop.has(room.name) ? { ...room, minZ: Math.max(room.minZ, placed.z) } : room))
  const hit = roomsInMaterial(build, solid, bodies)
  if (hit.length === 0) return []
  const names = listed(hit.map(({ name }: NamedRoom) => (name === 'Board' ? 'the board' : name)))
  return [issue('error', 'shell-surface', `${path}: the material of the case stands where ${names} should be.`, hit)]
}

/** Looks from the middle of each connector straight out. */
function shutInPorts(solid: Manifold, { boards }: FitQuestion): Set<string> {
  const { min, max } = solid.boundingBox()
  const shares = [0.3, 0.5, 0.7]
  const found = boards.flatMap(({ path, placed }) =>
    placed.connectors
      .filter(({ edge, room, way }) => {
        const [from, to] = spanOf(way, edge)
        const isX = !runsAlongX(edge)
        const end = (edge.startsWith('min') ? min : max)[isX ? 0 : 1]! + (edge.startsWith('min') ? -1 : 1)
        const place = (across: number, along: number, z: number): Vec3 =>
          isX ? [across, along, z] : [along, across, z]
        const looks = shares.flatMap((share) =>
          shares.map((up) => {
            const along = from + (to - from) * share
            const z = placed.z + way.minZ + (way.maxZ - way.minZ) * up
            return solid.rayCast(place(room[edge], along, z), place(end, along, z)).length
          }),
        )
        return looks.filter((hits) => hits > 0).length > looks.length / 3
      })
      .map(({ ref }) => portName(path, ref)),
  )
  return new Set(found)
}

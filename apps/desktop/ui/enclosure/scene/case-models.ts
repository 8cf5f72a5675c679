/*
 * Turns the designer's state, with case files that were read before, into one flat list of models
 * for the 3D view. A preview's parts take the place of the screw posts and the user's own case;
 * boards are listed either way, plugs and cables only when they are switched on. Nothing is read
 * or kept here, so a file that hasn't come yet is simply left out until the next call. Places and
 * boxes of the design are mirrored in y on their way into the list, and without a design it is
 * empty.
 */
import { enclosureBoardPose } from '@orvenix/common/board-in-case'
import { cableAssessments } from '@orvenix/model/enclosure-cables'
import { portEnvelopes } from '@orvenix/model/enclosure-ports'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { CheckedBoard } from '@orvenix/model/enclosure-fit'
import { mechanicalItem, type Vector } from '../../mechanical/assembly/assembly-items.ts'
import { detailedBoardSource } from '../../mechanical/assembly/model-sources.ts'
import type { MechanicalModelSource } from '../../mechanical/scene/model-source.ts'
import { type DesignerState, mountingBoards } from '../design/designer-state.ts'
import { flipBox, flipPoint, flipRotation } from './case-frame.ts'
import { casePose } from './case-pose.ts'
import { BOARD_MODEL, CASE_MODEL } from './model-ids.ts'

/** The files of the case, always in the same buffers: the scene knows them again by these. */
export interface CaseFiles {
  /** Of the preview, as the scene shows them. */
  base?: ArrayBuffer | undefined
  lid?: ArrayBuffer | undefined
  /** The user's own case. */
  existing?: ArrayBuffer | undefined
  /** Nothing more will come of it. */
  isComplete: boolean
}

/**
 * `caseModels` itself doesn't read `sourceVersion`: it is here for `CaseReader.files`, which takes
 * the same inputs and drops the file it has kept when this changes.
 */
export type ModelInputs = Pick<
  DesignerState,
  'design' | 'preview' | 'fitBoards' | 'board' | 'models' | 'showPlugs' | 'sourceVersion'
>

/** All that the 3D view shows of a design. */
export function caseModels(state: ModelInputs, files: CaseFiles): MechanicalModelSource[] {
  const { design, preview, showPlugs } = state
  if (!design) return []
  const boards = mountingBoards(state)
  return [
    ...design.obstacles.map((box, index) => ({
      ...guidance(`@obstacle-${index}`, box.name),
      volume: flipBox(box),
    })),
    ...(preview ? caseParts(files) : [...posts(design), ...existingCase(design, files)]),
    ...boards.map((board) => boardModel(board, state.models)),
    ...(showPlugs ? [...plugs(design, boards), ...cables(design, boards)] : []),
  ]
}

const IN_PLACE: Pick<MechanicalModelSource, 'origin'> = { origin: [0, 0, 0] }

/** Something that isn't there in reality, and can't be taken hold of. */
const guidance = (id: string, name: string) => ({
  item: mechanicalItem(id, 'import', name),
  selectable: false,
  ...IN_PLACE,
})

const posts = ({ mounts, space }: EnclosureDesign): MechanicalModelSource[] =>
  mounts.flatMap(({ x, y, outer, diameter, height }, index) => {
    if (height <= 0 || outer <= diameter) return []
    const item = mechanicalItem(`@mount-${index}`, 'base', `Screw post ${index + 1}`)
    return {
      item: { ...item, position: flipPoint([x, y, space.floor]) },
      post: { outer, diameter, height },
      enclosure: true,
      selectable: false,
      ...IN_PLACE,
    }
  })

const PARTS = { base: 'Enclosure preview', lid: 'Lid' } as const

const caseParts = (files: CaseFiles): MechanicalModelSource[] =>
  (['base', 'lid'] as const).flatMap((kind) => {
    // These buffers were mirrored by `flipStl` when they were decoded, so no flip is added here.
    // Either part can be missing without holding back the other.
    const data = files[kind]
    const item = mechanicalItem(`${CASE_MODEL}${kind}.stl`, kind, PARTS[kind])
    return data ? { item, data, enclosure: true, transformable: false, ...IN_PLACE } : []
  })

/** Its file shows the real thing already; only its place is one of the design. */
function existingCase({ mode, source, space }: EnclosureDesign, { existing }: CaseFiles): MechanicalModelSource[] {
  if (mode !== 'imported' || !source || !existing) return []
  // `casePose` has flipped these values already; flipping them again would undo that. `origin` is
  // taken out because it belongs to the model, while position, rotation and scale go over the
  // item.
  const { origin, ...pose } = casePose(source, space)
  const item = { ...mechanicalItem(source.path, 'import', 'Original enclosure'), ...pose }
  return [{ item, data: existing, enclosure: true, transformable: true, origin }]
}

/** A board with its detailed model, or the room that it takes as long as there is none. */
function boardModel(
  { placement, features: { outline, thicknessMm } }: CheckedBoard,
  { models, loading }: DesignerState['models'],
): MechanicalModelSource {
  const pose = enclosureBoardPose(placement, outline)
  const name = loading ? 'Loading PCB model…' : 'PCB bounds · detailed model unavailable'
  const item = {
    ...mechanicalItem(`${BOARD_MODEL}${placement.path}`, 'board', name),
    position: flipPoint(pose.position),
    rotation: flipRotation(pose.rotation),
  }
  const source = { item, origin: flipPoint(pose.origin) }
  const model = models[placement.path]
  if (model) return detailedBoardSource(source, model)
  const { minX: x, minY: y, maxX, maxY } = outline
  // Measured from the board's own zero, since the pose is already in `source`. The flip turns the
  // near edge into the far one: an outline with y from 0 to 40 becomes a box that begins at -40
  // and is 40 deep.
  return { ...source, volume: flipBox({ x, y, z: 0, width: maxX - x, depth: maxY - y, height: thicknessMm }) }
}

const [CYAN, RED] = [0x64cbd2, 0xf16c6c]

const plugs = (design: EnclosureDesign, boards: CheckedBoard[]): MechanicalModelSource[] =>
  portEnvelopes(design, boards).flatMap(({ boardPath, ref, plug }) =>
    plug
      ? { ...guidance(`@plug-${boardPath}-${ref}`, `${ref} plug envelope`), volume: flipBox(plug), volumeColor: CYAN }
      : [],
  )

const cables = (design: EnclosureDesign, boards: CheckedBoard[]): MechanicalModelSource[] =>
  cableAssessments(design, boards, true).flatMap(({ id, a, b, route, reachable }) => {
    // A route that was found is drawn along its points. Failing that, a straight line joins the
    // two ends, and when one end is unknown the cable isn't drawn.
    const found = route?.route?.points
    const points = (found ?? (a && b ? [a, b] : [])).map(({ x, y, z }): Vector => flipPoint([x, y, z]))
    const name = found ? 'Reserved cable corridor' : 'Cable direct-distance guide'
    // One guide for each pair of neighbours: `slice(1)` shifts the index by one, so
    // `points[index]` is the point before `to`. Three points give two guides; none or one gives
    // nothing.
    return points.slice(1).map((to, index) => ({
      ...guidance(`@cable-${id}-${index}`, name),
      guide: { from: points[index]!, to, color: reachable ? CYAN : RED },
    }))
  })

import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { CheckedBoard, EnclosureBoardInput } from '@orvenix/model/enclosure-fit'
import type { PcbDisplay } from '@orvenix/model/pcb-display'

export const MOST_BOARDS = 20
/** Above the floor, until somebody places it. */
const NEW_BOARD_STANDOFF = 3

/** Puts these boards into the case. What belongs to others goes with them. */
export function selectEnclosureBoards(design: EnclosureDesign, paths: readonly string[]): EnclosureDesign {
  const chosen = new Set(paths)
  if (chosen.size > MOST_BOARDS) throw new Error(`Choose up to ${MOST_BOARDS} boards for one case.`)
  const { boards, mounts, openings, holders, portAccess, connections, space } = design
  const isChosen = ({ boardPath }: { boardPath: string }) => chosen.has(boardPath)
  const isKept = ({ boardPath }: { boardPath?: string | undefined }) => !boardPath || chosen.has(boardPath)
  return {
    ...design,
    boards: [...chosen].map(
      (path) =>
        boards.find((board) => board.path === path) ?? {
          path,
          x: 0,
          y: 0,
          z: space.floor + NEW_BOARD_STANDOFF,
          rotation: 0,
        },
    ),
    mounts: mounts.filter(isKept),
    openings: openings.filter(isKept),
    ...(holders && { holders: holders.filter(isChosen) }),
    ...(portAccess && { portAccess: portAccess.filter(isChosen) }),
    ...(connections && { connections: connections.filter(({ from, to }) => isChosen(from) && isChosen(to)) }),
  }
}

/** Lets the search for a layout choose the size of the case anew. */
export function resizeEnclosureToFit(design: EnclosureDesign): EnclosureDesign {
  if (design.mode !== 'generated') {
    throw new Error('An imported case cannot grow automatically. Choose New case to size a new enclosure.')
  }
  if (keepsItsSize(design)) {
    throw new Error(
      'This case has fixed boards, obstacles or manual openings. Review those constraints before resizing automatically.',
    )
  }
  const { layoutLimit: _, ...unlimited } = design
  return { ...unlimited, confirmed: false }
}

/** Whether something in the case would lose its place if the case became larger or smaller. */
export const keepsItsSize = ({ mode, boards, obstacles, openings }: EnclosureDesign): boolean =>
  mode === 'imported' || boards.some(({ locked }) => locked) || obstacles.length > 0 || openings.some(staysInPlace)

/** Openings that don't follow a board. */
export const staysInPlace = ({ boardPath, followBoard }: EnclosureDesign['openings'][number]): boolean =>
  !boardPath || followBoard === false

/** Adds the room that detailed models take, as far as they show the boards as they are. */
export function withModelBounds(
  boards: readonly CheckedBoard[],
  models: Readonly<Record<string, Pick<PcbDisplay, 'pcbRevision' | 'bounds'>>>,
): EnclosureBoardInput[] {
  return boards.map(({ placement, features }) => {
    const model = models[placement.path]
    const isCurrent = model?.bounds && model.pcbRevision === features.pcbRevision
    return { placement, features, ...(isCurrent && { modelBounds: model.bounds }) }
  })
}

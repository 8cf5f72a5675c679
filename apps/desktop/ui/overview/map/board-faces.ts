import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { replaceEqualDeep } from '@tanstack/react-query'
import { useState, useSyncExternalStore } from 'react'
import type { OverviewImage } from '../../widgets/board-images.ts'
import type { MapCamera } from './map-camera.ts'

/** What a card tells of its board beside its name. */
export interface BoardFace {
  note: string
  needsReview: boolean
  /** Null where the project's files can't be read, undefined until they are. */
  images: readonly OverviewImage[] | null | undefined
}

type Faces = Readonly<Record<string, BoardFace>>

/**
 * The faces of all boards. While the camera moves they stay as they were: the browser would draw the whole map anew for each
 * word that changes on it.
 */
export function useFaces(camera: MapCamera, boards: ProjectBoardSources, current: () => Faces): Faces {
  useSyncExternalStore(camera.subscribe, () => camera.restedAt)
  const [known, setKnown] = useState(() => ({ boards, faces: current() }))
  if (camera.isMoving && known.boards === boards) return known.faces
  const faces = replaceEqualDeep(known.faces, current())
  if (faces !== known.faces || boards !== known.boards) setKnown({ boards, faces })
  return faces
}

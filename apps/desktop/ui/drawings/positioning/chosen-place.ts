import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { type RefObject, useEffect, useRef, useState } from 'react'
import type { Point } from '../viewer/svg-geometry.ts'
import { keepEdit, keptEdit } from './kept-edit.ts'

export interface PartToolsHandle {
  /** Shows the move that isn't applied yet, and asks to finish it. */
  remind: () => void
}

interface Options {
  projectId: string
  /** A member board of an assembly. */
  board?: BoardSourceSelection | undefined
  /** Whether parts can be moved at the place. */
  movesParts: boolean
  /** Whether a part is being moved in the saved board. */
  busy: boolean
}

/** The place that is chosen on a drawing. It stays as long as a part is being moved there: the move would be lost with it. */
export function useChosenPlace({ projectId, board, movesParts, busy }: Options) {
  const toolsRef: RefObject<PartToolsHandle | null> = useRef(null)
  const [point, setPoint] = useState<Point | null>(() => (movesParts && keptEdit(projectId, board)?.point) || null)
  useEffect(() => {
    if (movesParts && !point) keepEdit(projectId, board, null) // it ends with its place
  }, [movesParts, projectId, board, point])
  const isHeld = () => busy || (movesParts && point !== null && keptEdit(projectId, board) !== undefined)
  return {
    toolsRef,
    point,
    /** Whatever is going on there. */
    setPoint,
    /** Tells whether that was possible. */
    choose: (chosen: Point | null): boolean => {
      const mayGo = !isHeld()
      if (mayGo) setPoint(chosen)
      else toolsRef.current?.remind()
      return mayGo
    },
    /** Once the place has been used for something else. */
    leave: () => {
      if (!isHeld()) setPoint(null)
    },
  }
}

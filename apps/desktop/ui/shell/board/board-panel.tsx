import type { ReactNode } from 'react'
import { CanvasBoardPanel } from './canvas-board-panel.tsx'
import { ClassicBoardPanel } from './classic-board-panel.tsx'

interface Props {
  canvas?: boolean
  /** On the canvas: what stands first among the controls. */
  navigation?: ReactNode
}

/** The open project's boards, and the tools around them. */
export const BoardPanel = ({ canvas = false, navigation }: Props) =>
  canvas ? <CanvasBoardPanel navigation={navigation} /> : <ClassicBoardPanel />

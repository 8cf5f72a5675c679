import type { CSSProperties, ReactNode } from 'react'

interface Props {
  /** What is selected, and how one looks at the view. */
  children?: ReactNode
  /** How things stand, and what to do about it. */
  status?: ReactNode
  /** How many rows the groups take in a narrow window. */
  rows?: 1 | 2
}

/**
 * The line between the bar of a canvas and what is drawn there. Over a canvas it keeps its height, whatever it has to say: a
 * drawing moves only when the user moves it. What finds no room in the line lies over the drawing.
 */
export const ViewLine = ({ children, status, rows = 1 }: Props) => (
  <div className="zq-view-line" style={{ '--rows': rows } as CSSProperties}>
    {children}
    <div className="zq-view-state">{status}</div>
  </div>
)

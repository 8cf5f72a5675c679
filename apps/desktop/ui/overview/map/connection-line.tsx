import { memo } from 'react'

interface Props {
  id: string
  /** What it is called, and between which connectors it runs. */
  label: string
  path: string
  startX: number
  startY: number
  endX: number
  endY: number
  selected: boolean
  isTabStop: boolean
}

/** A declared connection. Its first path is wide and unseen, so that the pointer finds it. */
export const ConnectionLine = memo(function ConnectionLine(props: Props) {
  const { id, label, path, startX, startY, endX, endY, selected, isTabStop } = props
  return (
    <g
      data-assembly-link={id}
      className="zq-link"
      role="button"
      tabIndex={isTabStop ? 0 : -1}
      aria-pressed={selected}
      aria-label={`${label}. Compatibility unverified.`}
    >
      <path d={path} />
      <path d={path} />
      <circle cx={startX} cy={startY} r={5} />
      <circle cx={endX} cy={endY} r={5} />
    </g>
  )
})

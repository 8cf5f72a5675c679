import { useEffect, useRef } from 'react'
import { Segment } from '../../kit/fields/segment.tsx'
import { focusIfLost } from '../../kit/focus/focus.ts'

const PICTURES = [
  { id: 'realistic', label: 'Realistic' },
  { id: 'drawing', label: 'Drawing' },
] as const

interface Props {
  shown: (typeof PICTURES)[number]['id']
  /** Shows the other one. */
  onSwitch: () => void
}

/** Each picture brings a switch of its own. The one that comes has the focus of the one that was used. */
let isSwitching = false

/** A board's two flat pictures: as it will look, and as it is drawn, with its comments and findings. */
export function PictureSwitch({ shown, onSwitch }: Props) {
  const ref = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!isSwitching) return undefined
    isSwitching = false
    return focusIfLost(() => ref.current?.querySelector<HTMLElement>('[aria-pressed="true"]'))
  }, [])
  const choose = (id: Props['shown']) => {
    if (id === shown) return
    isSwitching = true
    onSwitch()
  }
  return <Segment ref={ref} label="Picture" options={PICTURES} value={shown} onChange={choose} />
}

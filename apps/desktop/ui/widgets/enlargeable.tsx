import { type ReactNode, useState } from 'react'
import { SCREENS } from '../state/screens.ts'

interface Props {
  name: string
  /** The drawing as text; nothing when it can't be had. */
  read: () => Promise<string | null>
  children: ReactNode
}

/** A drawing that opens in the whole window, where one can zoom into it. It may stand in a line of text. */
export function Enlargeable({ name, read, children }: Props) {
  const [svg, setSvg] = useState<string | null>(null)
  const Drawing = SCREENS.drawing
  if (!Drawing) return children
  return (
    <span className="relative block w-full">
      {children}
      {/* Over the picture, not around it: what it shows is read out apart from the button. */}
      <button
        type="button"
        aria-label={`Enlarge ${name}`}
        className="absolute inset-0 cursor-zoom-in rounded-md"
        onClick={() => void read().then(setSvg)}
      />
      {svg !== null && <Drawing name={name} svg={svg} onClose={() => setSvg(null)} />}
    </span>
  )
}

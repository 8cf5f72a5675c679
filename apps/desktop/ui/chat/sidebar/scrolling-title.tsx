import { useLayoutEffect, useRef } from 'react'
import { useTooltip } from '../../kit/popups/tooltip.tsx'

const PIXELS_PER_SECOND = 24
const SHORTEST_SLIDE = 2 // seconds

/** A title on one line. Where it is too long, it slides to its end for whoever stays on its row. */
export function ScrollingTitle({ text }: { text: string }) {
  const boxRef = useRef<HTMLSpanElement>(null)
  const [tip, tipLabel] = useTooltip({ text, cut: true })

  useLayoutEffect(() => {
    const box = boxRef.current
    const title = box?.firstElementChild
    if (!box || !title) return undefined
    const measure = () => {
      const overflow = Math.max(0, title.scrollWidth - box.clientWidth)
      box.toggleAttribute('data-overflows', overflow > 1)
      box.style.setProperty('--travel', `${-overflow}px`)
      box.style.setProperty('--duration', `${Math.max(SHORTEST_SLIDE, overflow / PIXELS_PER_SECOND)}s`)
    }
    const sizes = new ResizeObserver(measure) // measures at once, too
    sizes.observe(box)
    sizes.observe(title)
    return () => sizes.disconnect()
  }, [text])

  return (
    <span {...tip} ref={boxRef} className="zq-scrolling-title">
      <span>{text}</span>
      {tipLabel}
    </span>
  )
}

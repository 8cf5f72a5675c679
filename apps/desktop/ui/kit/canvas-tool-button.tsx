import { useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { Button, type ButtonProps } from './button.tsx'
import { cn } from './cn.ts'
import { Icon, type IconName } from './icon.tsx'
import { labelPlace } from './popup.ts'

type Props = Omit<ButtonProps, 'children'> & { label: string; icon: IconName; active?: boolean }

/** A tool shown by its glyph alone. Its label floats beside it, also while the tool is off, to say why. */
export function CanvasToolButton({ label, icon, active, variant = 'ghost', className, ...rest }: Props) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  return (
    <span
      className="zq-canvas-tool"
      onPointerEnter={(event) => setAnchor(event.currentTarget)}
      onPointerLeave={() => setAnchor(null)}
      onFocus={(event) => setAnchor(event.currentTarget)}
      onBlur={(event) => {
        if (!event.currentTarget.contains(event.relatedTarget)) setAnchor(null)
      }}
    >
      <Button
        {...rest}
        size="sm"
        variant={active ? 'secondary' : variant}
        aria-label={label}
        aria-pressed={active}
        className={cn('zq-canvas-tool-button', className)}
      >
        <Icon name={icon} aria-hidden />
      </Button>
      {anchor && createPortal(<FloatingLabel anchor={anchor} text={label} />, document.body)}
    </span>
  )
}

function FloatingLabel({ anchor, text }: { anchor: HTMLElement; text: string }) {
  const labelRef = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const label = labelRef.current
    if (!label) return
    const place = () => {
      const viewport = { width: innerWidth, height: innerHeight }
      const { left, top } = labelPlace(anchor.getBoundingClientRect(), label.getBoundingClientRect(), viewport)
      label.style.left = `${left}px`
      label.style.top = `${top}px`
    }
    place()
    const sizes = new ResizeObserver(place)
    sizes.observe(label)
    for (let element: Element | null = anchor; element; element = element.parentElement) sizes.observe(element)
    addEventListener('resize', place)
    addEventListener('scroll', place, true) // on their way down: scrolling containers don't let the event bubble
    return () => {
      sizes.disconnect()
      removeEventListener('resize', place)
      removeEventListener('scroll', place, true)
    }
  }, [anchor, text])
  return (
    <span ref={labelRef} className="zq-floating-tool-label" aria-hidden>
      {text}
    </span>
  )
}

import { type ReactNode, useLayoutEffect, useRef } from 'react'
import type { MapCamera } from './map-camera.ts'

/** Of a map that has shrunk further than this since it was drawn, the browser would keep many times more pixels than show. */
const MOST_SHRUNK = 0.5

/**
 * Follows the camera by itself: it draws no component anew. While the camera moves, neither does the browser: it only moves
 * the pixels that are there. After a mere shift they stay, as they are sharp already.
 */
export function MapSurface({ camera, children }: { camera: MapCamera; children: ReactNode }) {
  const svgRef = useRef<SVGSVGElement>(null)
  useLayoutEffect(() => {
    const svg = svgRef.current!
    let drawn = { box: camera.box, viewport: camera.viewport }
    const draw = () => {
      const { box, viewport } = camera
      drawn = { box, viewport }
      svg.setAttribute('viewBox', `${box.x} ${box.y} ${box.width} ${box.height}`)
      svg.style.transform = ''
    }
    const follow = () => {
      const { box, viewport, isMoving } = camera
      svg.parentElement?.toggleAttribute('data-moving', isMoving)
      const zoom = drawn.box.width / box.width
      const isSharp = zoom === 1 && viewport === drawn.viewport
      if (!isSharp && (!isMoving || zoom < MOST_SHRUNK)) return draw()
      const scale = camera.scaleOf(box)
      const [x, y] = [(drawn.box.x - box.x) * scale, (drawn.box.y - box.y) * scale]
      svg.style.transform = isSharp
        ? `translate(${Math.round(x)}px, ${Math.round(y)}px)`
        : `translate(${x}px, ${y}px) scale(${zoom})`
    }
    draw()
    return camera.subscribe(follow)
  }, [camera])
  return (
    <svg
      ref={svgRef}
      className="zq-map block size-full origin-top-left will-change-transform"
      role="group"
      aria-label="Declared board connections"
    >
      {children}
    </svg>
  )
}

/*
 * Places a toolbar beside the selected item of the map and keeps it there. One function measures
 * the map, the bar, the item and the heading, has `toolsPlace` turn them into a position and
 * writes that straight to the style of the bar. Camera changes call it directly, so following a
 * pan takes no render.
 */
import { type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react'
import { IconButton } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { keepPlaced } from '../../kit/popups/popup.ts'
import { useRovingFocus } from '../../kit/focus/roving-focus.ts'
import type { MapCamera } from './map-camera.ts'
import { toolsPlace } from './map-geometry.ts'
import { type MapSelection, selectionKey, selectionSelector } from './map-selection.ts'

/** Further down than this, menus have more room above the tools. */
const MENU_ROOM = 300

interface Props {
  selection: MapSelection
  /** Names the tools: what is selected. */
  label: string
  camera: MapCamera
  headingRef: RefObject<HTMLElement | null>
  onClose: () => void
  children: ReactNode
}

/** What can be done with the selection, beside it. Its parent is the whole map. */
export function ContextTools({ selection, label, camera, headingRef, onClose, children }: Props) {
  const barRef = useRef<HTMLDivElement>(null)
  const onKeyDown = useRovingFocus(barRef)
  // This is a string so that the effect can depend on it: a new selection object with an equal
  // selector doesn't set everything up again.
  const selector = selectionSelector(selection)
  useLayoutEffect(() => {
    const bar = barRef.current
    const host = bar?.parentElement // a ref to it would be empty while both appear together
    if (!bar || !host) return undefined
    const place = () => {
      // Rectangles are read anew each time, since the camera moves the item without a render here.
      // The item or the heading may be absent and is then passed as undefined.
      const { left, top, maxWidth } = toolsPlace(
        host.getBoundingClientRect(),
        { width: bar.offsetWidth, height: bar.offsetHeight },
        host.querySelector(selector)?.getBoundingClientRect(),
        headingRef.current?.getBoundingClientRect(),
      )
      bar.style.maxWidth = `${maxWidth}px`
      bar.style.translate = `${Math.round(left)}px ${Math.round(top)}px`
      // At a top of 340 the attribute is set; at 300 or less it is removed.
      bar.toggleAttribute('data-opens-up', top > MENU_ROOM)
    }
    const stopPlacing = keepPlaced(place, [bar, host])
    const stopFollowing = camera.subscribe(place)
    return () => {
      stopPlacing()
      stopFollowing()
    }
  }, [selector, camera, headingRef])
  return (
    <div
      ref={barRef}
      role="toolbar"
      aria-label={label}
      data-context-selection={selectionKey(selection)}
      className="zq-map-tools zq-float zq-toolbar"
      onKeyDown={onKeyDown}
    >
      {children}
      <IconButton title="Deselect assembly item" size="sm" onClick={onClose}>
        <Icon name="close" width={16} height={16} aria-hidden />
      </IconButton>
    </div>
  )
}

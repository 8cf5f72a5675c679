import { type DragEvent, useState } from 'react'

/** Lets files be dropped on an element, which gets the props. Other things that are dragged over it pass by. */
export function useFileDrop(onFiles: (files: File[]) => void, disabled = false) {
  const [isOver, setOver] = useState(false)
  const take = (event: DragEvent, act: () => void) => {
    if (!event.dataTransfer.types.includes('Files')) return
    event.preventDefault() // the browser would open the file
    event.stopPropagation()
    act()
  }
  const props = {
    onDragOver: (event: DragEvent) =>
      take(event, () => {
        event.dataTransfer.dropEffect = disabled ? 'none' : 'copy'
        setOver(!disabled)
      }),
    onDragLeave: (event: DragEvent) => {
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(false)
    },
    onDrop: (event: DragEvent) =>
      take(event, () => {
        setOver(false)
        const files = [...event.dataTransfer.files]
        if (!disabled && files.length > 0) onFiles(files)
      }),
  }
  return { isOver, props }
}

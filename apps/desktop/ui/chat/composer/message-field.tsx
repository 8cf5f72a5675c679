import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef } from 'react'
import { useUiStore } from '../../state/ui-store.ts'
import { draftText } from './composer-draft.ts'
import { applyComposerTextareaHeight } from './textarea-height.ts'

interface Props {
  draftKey: string
  fieldRef: RefObject<HTMLTextAreaElement | null>
  placeholder: string
  onKeyDown: (event: KeyboardEvent) => void
}

/** Grows with its text. It alone follows what is typed, so that a key redraws nothing else. */
export function MessageField({ draftKey, fieldRef, placeholder, onKeyDown }: Props) {
  const text = useUiStore((state) => draftText(state, draftKey))
  const boxRef = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    const [field, box] = [fieldRef.current, boxRef.current]
    if (field && box) box.style.height = `${applyComposerTextareaHeight(field, text)}px`
  }, [fieldRef, text])

  useLayoutEffect(() => {
    const [field, box] = [fieldRef.current, boxRef.current]
    if (!field || !box) return undefined
    field.setSelectionRange(field.value.length, field.value.length) // to go on with what was written before
    let width = field.clientWidth
    const sizes = new ResizeObserver(() => {
      if (field.clientWidth === width) return // its own growth
      width = field.clientWidth
      box.style.height = `${applyComposerTextareaHeight(field, field.value)}px`
    })
    sizes.observe(field)
    return () => sizes.disconnect()
  }, [fieldRef])

  return (
    // Measuring the field mustn't lay out the conversation above it, hence a box that keeps its size meanwhile.
    <div ref={boxRef} className="contain-strict">
      <textarea
        ref={fieldRef}
        aria-label="Message"
        data-testid="composer-input"
        placeholder={placeholder}
        value={text}
        onChange={(event) => useUiStore.getState().setDraft(draftKey, event.target.value)}
        onKeyDown={onKeyDown}
      />
    </div>
  )
}

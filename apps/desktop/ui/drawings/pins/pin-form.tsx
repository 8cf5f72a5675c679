/*
 * Draws the form for a new pin's question and optional details, and starts its saving. It holds no
 * text of its own: typing goes through edit.write into the drawing's store and comes back as
 * texts, so the words can outlive the form. The submit button and the keyboard shortcut both end
 * in edit.save. When that fails, the texts stay in the fields and the error appears below the
 * buttons.
 */
import { type FormEvent, type KeyboardEvent, useEffect, useRef } from 'react'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Field, Input, Textarea } from '../../kit/fields/field.tsx'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import type { DrawingComments } from './drawing-comments.ts'

/**
 * Each name is a key of the pin's texts, and "as const" keeps it a literal, so that texts[name]
 * type-checks. Fields left blank do no harm: saving trims them, and an empty one gets no key in
 * the anchor.
 */
const DETAILS = [
  {
    name: 'ref',
    label: 'Component reference (optional)',
    placeholder: 'e.g. R2, D1, U12',
    hint: 'The part’s label on the board or schematic.',
  },
  {
    name: 'pad',
    label: 'Pin or pad number (optional)',
    placeholder: 'e.g. 1 or A1',
    hint: 'A specific connection on that component.',
  },
  {
    name: 'net',
    label: 'Signal / net name (optional)',
    placeholder: 'e.g. GND, VCC, SPI.CS',
    hint: 'The named electrical connection you’re asking about.',
  },
] as const

/** The question for a new pin. It is locked while it is being saved. */
export function PinForm({ comments }: { comments: DrawingComments }) {
  const { edit, texts, isSavingPin, isSaving, pinFailure } = comments
  const questionRef = useRef<HTMLTextAreaElement>(null)
  // Runs on mount alone, so that later renders don't pull the focus back out of a detail field.
  useEffect(() => questionRef.current?.focus(), [])
  const onSubmit = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load the page anew. The promise can
    // be dropped because save catches a failed request and keeps it as pinFailure.
    event.preventDefault()
    void edit.save()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // Plain Enter passes through and breaks the line in the question. The shortcut also works from
    // the detail fields, as their key events bubble up to the form. It gets past the disabled
    // button, but save itself returns early on a blank question or during another save.
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
    event.preventDefault()
    event.stopPropagation() // elsewhere it sends the message to the agent
    void edit.save()
  }
  return (
    <form
      className="flex flex-col gap-3 border-t border-line pt-3.5 first:border-0 first:pt-0"
      onSubmit={onSubmit}
      onKeyDown={onKeyDown}
    >
      <div>
        <p className="font-medium">New pin</p>
        <p className="zq-hint">
          The blue marker shows the selected location. Click another spot on the board to move it.
        </p>
      </div>
      <Textarea
        ref={questionRef}
        aria-label="Comment question"
        placeholder="What is this?"
        rows={4}
        readOnly={isSavingPin}
        value={texts.question}
        onChange={({ target }) => edit.write({ question: target.value })}
      />
      <details>
        <DisclosureSummary label="Component, pin or net" icon="pcb" badge="Optional" variant="compact" />
        <div className="flex flex-col gap-3 pt-2">
          <p className="zq-hint">The board location is already captured. Add these details if you know them.</p>
          {DETAILS.map(({ name, label, placeholder, hint }) => (
            <Field key={name} label={label} hint={hint}>
              <Input
                size="sm"
                placeholder={placeholder}
                readOnly={isSavingPin}
                value={texts[name]}
                onChange={({ target }) => edit.write({ [name]: target.value })}
              />
            </Field>
          ))}
        </div>
      </details>
      <div className="flex gap-2">
        <Button type="submit" variant="primary" size="sm" disabled={!texts.question.trim() || isSaving}>
          {isSavingPin ? 'Saving pin…' : 'Save pin'}
        </Button>
        <Button variant="ghost" size="sm" disabled={isSavingPin} onClick={edit.cancel}>
          Cancel
        </Button>
      </div>
      {pinFailure !== null && <ErrorNotice error={pinFailure} />}
    </form>
  )
}

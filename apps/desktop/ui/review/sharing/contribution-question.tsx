/*
 * Asks for consent before a board's design files are published, and says what that means. A board
 * that has a revision is already shared, so the question is about replacing it. Without one it is
 * about sharing it for the first time. The answer goes to the caller through onPublish or
 * onCancel.
 */
import type { LocalContributionBoard } from '@orvenix/model/core-answers'
import { useEffect, useRef } from 'react'
import { Button } from '../../kit/button.tsx'
import { publishLabel } from './contribution-row.tsx'

interface Props {
  board: LocalContributionBoard
  /**
   * Blocks both buttons, while isPublishing only changes the label.
   */
  isBusy: boolean
  isPublishing: boolean
  onPublish: () => void
  onCancel: () => void
}

/** Says what publishing a board's design files gives away, before it happens. */
export function ContributionQuestion({ board, isBusy, isPublishing, onPublish, onCancel }: Props) {
  const { name, revision } = board
  const title = revision ? `Replace the shared version of ${name}?` : `Share design files for ${name}?`
  const section = useRef<HTMLElement>(null)
  // Moves the focus here once, when the question appears, because the row's own button is gone
  // while it is being asked. The tabIndex of -1 lets a script focus the section without making it
  // a tab stop.
  useEffect(() => section.current?.focus(), [])
  return (
    <section ref={section} tabIndex={-1} aria-label={title} className="zq-card flex flex-col gap-3 p-3">
      <b className="font-medium wrap-anywhere">{title}</b>
      <p>
        {revision
          ? 'Your local PCB and saved schematic will replace the shared board files.'
          : 'Contributors will be able to download this board’s PCB and saved schematic.'}{' '}
        Its saved previews, 3D model and checks will also update on the shared page.
      </p>
      <p className="zq-hint">
        Missing saved outputs will be removed from the shared page. Downloaded files cannot be recalled.
      </p>
      <div className="zq-actions">
        <Button disabled={isBusy} onClick={onCancel}>
          Cancel
        </Button>
        <Button variant="primary" disabled={isBusy} onClick={onPublish}>
          {isPublishing ? 'Publishing…' : publishLabel(board)}
        </Button>
      </div>
    </section>
  )
}

/*
 * Draws a card with a title and a button that shows or hides its content. With `expanded` the
 * parent decides whether it is open, and a click merely asks for the change; without it the card
 * keeps that state itself. `blocked` alters the icon, the colours and the accessible name, and
 * adds a line that export has to wait.
 */
import { type ReactNode, useId, useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Badge } from '../../kit/marks.tsx'

interface Props {
  title: string
  /** The case can't be built before it is mended. */
  blocked?: boolean
  /** How many findings it stands for. */
  count?: number
  /** Without it the card opens and closes by itself. */
  expanded?: boolean
  /**
   * Gets the state that the click asks for, also when the card opens by itself.
   */
  onExpandedChange?: (expanded: boolean) => void
  /**
   * Rendered while the card is closed too, only hidden, so state within it survives closing.
   */
  children: ReactNode
}

/** Something that doesn't fit, with what can be done about it. */
export function FitProblem({ title, blocked = false, count = 1, expanded, onExpandedChange, children }: Props) {
  const [isOwnOpen, setOwnOpen] = useState(false)
  // `??` keeps an `expanded` of false in charge; with `||` the card's own state could open it
  // against the parent.
  const isOpen = expanded ?? isOwnOpen
  const contentId = useId()
  const word = isOpen ? 'Hide solution' : 'Show solution'
  return (
    <article
      aria-label={blocked ? `${title} — required fix` : title}
      className="border-t border-line py-1.5 first:border-0"
    >
      <header className="flex items-start gap-2">
        <Icon
          name={blocked ? 'warning' : 'info'}
          width={16}
          height={16}
          className={blocked ? 'mt-2 flex-none text-danger' : 'mt-2 flex-none text-muted'}
          aria-hidden
        />
        <h3 className="min-w-0 flex-1 py-1.5 text-base font-medium wrap-anywhere">
          {title}
          {count > 1 && (
            <Badge tone={blocked ? 'danger' : 'neutral'} role="img" aria-label={`${count} findings`} className="ms-1.5">
              {count}
            </Badge>
          )}
        </h3>
        <Button
          variant="ghost"
          size="sm"
          aria-label={`${word}: ${title}`}
          aria-expanded={isOpen}
          aria-controls={contentId}
          className="-me-2 flex-none text-muted"
          onClick={() => {
            // Flips what is on view, not the card's own state, which may differ while the parent
            // is in charge.
            setOwnOpen(!isOpen)
            onExpandedChange?.(!isOpen)
          }}
        >
          {word}
        </Button>
      </header>
      <div id={contentId} hidden={!isOpen} className="ps-6 pt-0.5 pb-2">
        <div className="grid gap-2">
          {blocked && <p className="text-sm font-medium text-danger">Fix this before exporting.</p>}
          {children}
        </div>
      </div>
    </article>
  )
}

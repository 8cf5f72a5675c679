/*
 * Draws images and videos as a grid that grows as the user scrolls and can be walked with the
 * keyboard. OutputCards holds how many cards may be drawn and which one was focused last; End
 * raises the first, focus events set the second. Keys are handled once, on the grid: Space
 * selects, and for others cardDestination finds the next card from the measured places. Selecting
 * goes out through CardActions and comes back as changed cards.
 */
import { counted } from '@orvenix/common/counted'
import { type KeyboardEvent, memo, useEffect, useRef, useState } from 'react'
import { formatFileSize } from '../../kit/byte-size.ts'
import { cn } from '../../kit/cn.ts'
import { basename } from '../../kit/file-kinds.ts'
import { Icon } from '../../kit/icon.tsx'
import { useInnerStops } from '../../kit/lists/row-tools.tsx'
import { Badge } from '../../kit/marks.tsx'
import { useProjectMedia } from '../../widgets/project-media.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { ProjectVideo } from '../../widgets/project-video.tsx'
import type { CardActions } from './card-actions.ts'
import { cardDestination } from './card-keys.ts'
import { CardCheckbox, FileTools, FormatSelect } from './file-tools.tsx'
import type { ShownCard } from './library-view.ts'
import { outputName, timeText } from './output-texts.ts'
import { StateLines } from './state-lines.tsx'

interface Props {
  projectId: string
  cards: readonly ShownCard[]
  actions: CardActions
}

/** Drawn at first, and added whenever the end comes into view: each card reads its picture. */
const CARDS_AT_ONCE = 8

/** Pictures and videos, known by how they look. Tab stops at one card, arrow keys lead to the others. */
export const OutputCards = memo(function OutputCards({ projectId, cards, actions }: Props) {
  const [limit, setLimit] = useState(CARDS_AT_ONCE)
  // A key and not an index, so that it still means the same card after the cards are filtered or
  // come in another order.
  const [usedKey, setUsedKey] = useState<string>()
  const gridRef = useRef<HTMLDivElement>(null)
  // The card focused last, else the first selected one, else the first of all. A focused card that
  // a filter removes no longer counts, and without cards this is undefined.
  const stop = cards.find(({ card }) => card.key === usedKey) ?? cards.find(({ isSelected }) => isSelected) ?? cards[0]

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    // The grid draws the cards from the first on without gaps, so openers[i] belongs to cards[i].
    // A key pressed in a checkbox, tool or select gives -1 below, finds no card and keeps its
    // usual effect.
    const openers = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-open]')]
    const from = openers.findIndex((opener) => opener === event.target)
    const card = cards[from]
    if (!card) return
    if (event.key === ' ') {
      // Without this, Space could also press the focused button and open the output.
      event.preventDefault()
      actions.toggle(card)
      return
    }
    // Measured at each press, since the number of columns follows the width of the page. Only
    // cards already drawn take part: with 20 cards and a limit of 8, the End key leads to index 7.
    const places = openers.map((opener) => opener.getBoundingClientRect())
    const to = cardDestination(places, from, event.key)
    if (to === undefined) return
    // Keeps the page from scrolling as well, but only when the key leads somewhere.
    event.preventDefault()
    openers[to]?.focus()
  }

  return (
    <section aria-labelledby="output-cards">
      <div className="mt-5 flex items-baseline gap-2">
        <h2 id="output-cards" className="text-base">
          Images &amp; videos
        </h2>
        <span className="zq-hint">{counted(cards.length, 'output')}</span>
      </div>
      <div
        ref={gridRef}
        className="mt-2 grid grid-cols-[repeat(auto-fill,minmax(min(260px,100%),1fr))] gap-3"
        onKeyDown={onKeyDown}
        onFocus={({ target }) => setUsedKey(target.closest<HTMLElement>('[data-card]')?.dataset['card'])}
      >
        {cards.slice(0, limit).map((card) => (
          <Card key={card.card.key} {...{ projectId, card, actions }} isStop={card === stop} />
        ))}
      </div>
      {limit < cards.length && <End key={limit} onSeen={() => setLimit(limit + CARDS_AT_ONCE)} />}
    </section>
  )
})

/** Tells when it comes near the part of the page that is seen. */
function End({ onSeen }: { onSeen: () => void }) {
  const endRef = useRef<HTMLDivElement>(null)
  // Keeps the callback of the first draw. That is enough because End is keyed by the limit: at 8
  // it asks for 16, however often it is seen, and at 16 a new End with a new callback takes its
  // place.
  const seen = useRef(onSeen)
  useEffect(() => {
    // A new observer soon reports whether its target is in view, not just later changes. In a tall
    // window one End therefore follows the other until the space is filled or no cards are left.
    const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && seen.current(), {
      rootMargin: '600px',
    })
    if (endRef.current) observer.observe(endRef.current)
    return () => observer.disconnect()
  }, [])
  return <div ref={endRef} className="h-px" />
}

interface CardProps {
  projectId: string
  card: ShownCard
  actions: CardActions
  /** Whether Tab stops here. */
  isStop: boolean
}

function Card({ projectId, card: shown, actions, isStop }: CardProps) {
  // The file is the chosen format: picture, size and tools follow it, while label, time and
  // selection belong to the whole card.
  const { card, file, concern, isSelected } = shown
  const boxRef = useInnerStops<HTMLElement>(isStop)
  const verb = file.kind === 'videos' ? 'Play' : 'Open'
  return (
    <article ref={boxRef} className="zq-card relative" aria-current={isSelected || undefined} data-card={card.key}>
      <CardCheckbox card={shown} actions={actions} className="absolute top-2.5 left-2.5 z-1" />
      <button
        type="button"
        className="zq-thumb aspect-4/3 w-full"
        aria-label={`${verb} ${outputName(file)}`}
        data-open
        onClick={() => actions.open(shown)}
      >
        <Thumbnail projectId={projectId} path={file.path} isVideo={file.kind === 'videos'} />
        {concern && (
          <Badge tone="warning" className="absolute top-2 right-2 bg-panel">
            <Icon name="warning" width={12} height={12} aria-hidden />
            Needs review
          </Badge>
        )}
      </button>
      <div className="border-t border-line py-2 pr-1.5 pl-3">
        <div className="flex items-center">
          <Tooltip cut text={card.label} className="min-w-0 flex-1">
            <b className="block truncate font-medium">{card.label}</b>
          </Tooltip>
          <FileTools card={shown} actions={actions} />
        </div>
        {file.sourceName && <p className="zq-hint truncate">{file.sourceName}</p>}
        <p className="zq-hint truncate">
          {formatFileSize(file.size)} · {timeText(card.time)}
        </p>
        <div className="zq-hint">
          <StateLines card={shown} />
        </div>
        <FormatSelect card={shown} actions={actions} className="mt-1.5" />
      </div>
    </article>
  )
}

/** The picture of an output, or a still of its video. */
const Thumbnail = memo(function Thumbnail({ projectId, path, isVideo }: ThumbnailProps) {
  // Stands before the branch because hooks must run at every draw; for a video the result is not
  // used.
  const picture = useProjectMedia(projectId, isVideo ? '' : path)
  if (isVideo) {
    return (
      <>
        <ProjectVideo projectId={projectId} path={path} className="opacity-60" thumbnail />
        <span className="absolute grid size-11 place-items-center rounded-2xl bg-panel shadow-md">
          <Icon name="play" width={20} height={20} className="text-fg" aria-hidden />
        </span>
      </>
    )
  }
  if (picture.unreadable || picture.undisplayable) return <span className="zq-hint">Preview unavailable</span>
  if (!picture.url) return null
  // For example, board.png gets p-0, docs/sheet.svg gets the paper ground, and renders/pcb.svg
  // gets neither.
  return (
    <img
      src={picture.url}
      alt={basename(path)}
      className={cn(!/\.svg$/i.test(path) && 'p-0', SHEET.test(path) && 'bg-(--zq-paper)')}
      onError={picture.onUndisplayable}
    />
  )
})

/** Drawings but those of boards have dark lines and no ground of their own. */
const SHEET = /(?<!(^|\/)renders\/pcb)\.svg$/i

/**
 * Plain values, so memo can skip the picture when its card is drawn again, as happens when the
 * focus moves to another card. A ShownCard here would spoil that, since shownCards builds new
 * objects at each call.
 */
interface ThumbnailProps {
  projectId: string
  path: string
  isVideo: boolean
}

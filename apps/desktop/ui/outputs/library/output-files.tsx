/*
 * Lists models and manufacturing files in a table with the same controls as the cards of the grid.
 * The columns turn a ShownCard into cells, and a media query decides whether the time gets a
 * column. Opening, choosing a format and selecting go out through CardActions. Space on a row is
 * caught by the section around the table before the table sees it, so that it selects the row's
 * card.
 */
import { counted } from '@orvenix/common/counted'
import { type KeyboardEvent, memo, useSyncExternalStore } from 'react'
import { formatFileSize } from '../../kit/byte-size.ts'
import { Icon } from '../../kit/icon.tsx'
import { Table } from '../../kit/lists/table.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { fileAppearance } from '../../widgets/file-appearance.ts'
import type { CardActions } from './card-actions.ts'
import { CardCheckbox, FileTools, FormatSelect } from './file-tools.tsx'
import type { ShownCard } from './library-view.ts'
import { outputName, timeText } from './output-texts.ts'
import { StateLines } from './state-lines.tsx'

interface Props {
  cards: readonly ShownCard[]
  actions: CardActions
}

/** Models and manufacturing files, as a list. */
export const OutputFiles = memo(function OutputFiles({ cards, actions }: Props) {
  const isWide = useIsWide()
  // Built at each draw because the cells use the current actions. There are seven columns in a
  // wide window and six in a narrow one, where the time is left out.
  const columns = [
    {
      id: 'selected',
      heading: 'Selected',
      hidesHeading: true,
      width: 40,
      cell: (card: ShownCard) => <CardCheckbox {...{ card, actions }} className="grid" />,
    },
    { id: 'name', heading: 'Name', cell: (card: ShownCard) => <Name {...{ card, actions }} /> },
    {
      id: 'kind',
      heading: 'Kind',
      width: 210,
      // FormatSelect draws nothing for a single file, which would leave the cell empty; the name
      // of the file's type stands there instead.
      cell: (card: ShownCard) => (card.card.files.length > 1 ? <FormatSelect {...{ card, actions }} /> : format(card)),
    },
    ...(isWide
      ? [
          {
            id: 'time',
            heading: 'Made',
            width: 230,
            cell: ({ card }: ShownCard) => <span className="text-muted">{timeText(card.time)}</span>,
          },
        ]
      : []),
    { id: 'state', heading: 'Source', cell: (card: ShownCard) => <StateLines card={card} /> },
    {
      id: 'size',
      heading: 'Size',
      width: 84,
      isNumber: true,
      // The size of the file that is shown, not the sum over the card, so it changes with the
      // chosen format, while the time stays that of the card.
      cell: ({ file }: ShownCard) => formatFileSize(file.size),
    },
    {
      id: 'tools',
      heading: 'Actions',
      hidesHeading: true,
      width: 96,
      cell: (card: ShownCard) => <FileTools {...{ card, actions }} />,
    },
  ]
  const onKeyDown = (event: KeyboardEvent) => {
    // False for other keys and undefined when the target is no row, so Space in a checkbox, button
    // or select inside a row keeps its usual effect.
    const key = event.key === ' ' && (event.target as HTMLElement).dataset['row']
    const card = key && cards.find((shown) => shown.card.key === key)
    if (!card) return
    event.preventDefault()
    // The handler runs in the capture phase, on the way down to the row. Stopping here keeps Space
    // from handlers further in, which could otherwise act on it a second time.
    event.stopPropagation()
    actions.toggle(card)
  }
  return (
    <section aria-labelledby="output-files" onKeyDownCapture={onKeyDown}>
      <div className="mt-6 mb-2 flex items-baseline gap-2">
        <h2 id="output-files" className="text-base">
          Models &amp; files
        </h2>
        <span className="zq-hint">{counted(cards.length, 'output')}</span>
      </div>
      <Table
        label="Models & files"
        columns={columns}
        items={cards}
        keyOf={keyOfCard}
        textOf={labelOfCard}
        onOpen={actions.open}
      />
    </section>
  )
})

/**
 * Defined outside the component, so the table gets the same functions at every draw.
 */
const keyOfCard = ({ card }: ShownCard) => card.key
const labelOfCard = ({ card }: ShownCard) => card.label
const format = ({ file }: ShownCard) => <span className="text-muted">{fileAppearance(file.path).label}</span>

function Name({ card: shown, actions }: { card: ShownCard; actions: CardActions }) {
  // The label names the card and the icon follows the shown file, so choosing another format can
  // change the icon but not the label.
  const { card, file } = shown
  const name = (
    <>
      <Icon
        name={file.kind === 'models' ? 'cube' : 'fileLayers'}
        width={16}
        height={16}
        className="flex-none text-muted"
        aria-hidden
      />
      <Tooltip cut text={card.label} className="min-w-0">
        <span className="block truncate">
          {card.label}
          {file.sourceName && <span className="text-muted"> · {file.sourceName}</span>}
        </span>
      </Tooltip>
    </>
  )
  return (
    <button
      type="button"
      className="flex w-full min-w-0 items-center gap-2 text-base"
      aria-description={`Open ${outputName(file)}`}
      onClick={() => actions.open(shown)}
    >
      {name}
    </button>
  )
}

/** The table has less to say in a narrow window. */
const wideWindow = () => matchMedia('(width > 1200px)')
/**
 * The value read is a boolean, so a resize redraws the list only when it crosses the limit: 1200px
 * is still narrow, 1201px is wide.
 */
const useIsWide = () =>
  useSyncExternalStore(
    (onChange) => {
      // Each call of wideWindow asks for a query anew, so this one is kept: the listener has to be
      // removed from the same object to which it was added.
      const query = wideWindow()
      query.addEventListener('change', onChange)
      return () => query.removeEventListener('change', onChange)
    },
    () => wideWindow().matches,
  )

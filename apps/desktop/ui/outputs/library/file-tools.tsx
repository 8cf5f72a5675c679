/*
 * Gives cards in the grid and rows in the list the same controls: buttons for the file that is
 * shown, a checkbox for the card, and a choice among its files. They keep no state of their own.
 * What they draw comes from the ShownCard, and clicks and changes go out through CardActions; a
 * new choice shows once a changed card comes back.
 */
import { IconButton } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Select } from '../../kit/fields/field.tsx'
import { basename } from '../../kit/file-kinds.ts'
import { Icon } from '../../kit/icon.tsx'
import type { ShownCard } from './library-view.ts'
import type { CardActions } from './card-actions.ts'

interface Props {
  card: ShownCard
  actions: CardActions
}

/** What can be done with the file that a card shows. */
export function FileTools({ card: { file }, actions }: Props) {
  const name = basename(file.path)
  // null means that the file can be moved. Otherwise the text both disables the button and becomes
  // part of its title, so the user can read why.
  const reason = actions.removalReason(file.path)
  return (
    <span className="flex flex-none justify-end">
      <IconButton title={`Show ${name} in Files`} size="xs" onClick={() => actions.showInFiles(file)}>
        <Icon name="folderOpen" width={14} height={14} />
      </IconButton>
      <IconButton
        title={`Download ${name}`}
        size="xs"
        disabled={actions.downloading}
        onClick={() => actions.download(file)}
      >
        <Icon name="download" width={14} height={14} />
      </IconButton>
      <IconButton
        title={reason === null ? `Move only ${name} to Trash` : `Cannot move ${name}: ${reason}`}
        size="xs"
        disabled={reason !== null}
        onClick={() => actions.moveToTrash(file)}
      >
        <Icon name="trash" width={14} height={14} />
      </IconButton>
    </span>
  )
}

/** Selects all files of a card. */
export function CardCheckbox({ card, actions, className }: Props & { className?: string }) {
  // Speaks for the whole card, whichever file is shown: isSelected needs each of its files, so a
  // card with 1 of 2 files selected looks unchecked.
  const { key, label, files, primary } = card.card
  const source = primary.sourceName ? `${primary.sourceName} · ` : ''
  return (
    <input
      type="checkbox"
      className={className}
      aria-label={`Select ${source}${label}${files.length > 1 ? ` (${files.length} files)` : ''}`}
      checked={card.isSelected}
      data-select={key}
      onChange={() => actions.toggle(card)}
    />
  )
}

/** How many files there are, and which of them the card shows. */
export function FormatSelect({ card: { card, file }, actions, className }: Props & { className?: string }) {
  const { files, label, key } = card
  // With one file there is nothing to choose, so nothing is drawn. A caller that needs something
  // in this place must supply it, as the list of files does in its Kind column.
  if (files.length === 1) return null
  return (
    <span className={cn('flex min-w-0 items-center gap-2 text-sm text-muted', className)}>
      <span className="flex-none">
        {files.length} {file.kind === 'videos' ? 'formats' : 'files'}
      </span>
      <Select
        size="sm"
        className="min-w-0"
        aria-label={`Format or file for ${label}`}
        value={file.path}
        onChange={({ target }) => actions.chooseFormat(key, target.value)}
      >
        {files.map(({ path }) => (
          <option key={path} value={path}>
            {basename(path)}
          </option>
        ))}
      </Select>
    </span>
  )
}

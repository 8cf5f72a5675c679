/*
 * Draws the bar above the outputs: one checkbox for everything shown and, once something is
 * selected, the actions for it. It keeps no state of its own; selection and removal rules come
 * from the library, and downloading, trashing and clearing are handed to the parent.
 */
import { counted } from '@orvenix/common/counted'
import { IconButton, Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { basename } from '../../kit/file-kinds.ts'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import type { SavedOutput } from '../saved/saved-outputs.ts'
import type { Library } from './use-library.ts'

interface Props {
  library: Library
  downloading: boolean
  onDownload: () => void
  onTrash: () => void
  onClear: () => void
}

/** Selects all that is shown, and says what can be done with what is selected. */
export function SelectionBar({ library, downloading, onDownload, onTrash, onClear }: Props) {
  const { shown, selectedFiles, select } = library
  const count = selectedFiles.length
  // Compares numbers, not paths, so it relies on `selectedFiles` holding only files that are among
  // `shown`. With 3 of 3 selected the box is checked and a click clears; with 1 of 3 a click
  // selects the rest.
  const isAll = count === shown.length
  return (
    <div
      className={cn('mt-3 flex min-h-11 flex-wrap items-center gap-x-3 rounded-lg px-3', count > 0 && 'bg-selected')}
    >
      <label className="flex items-center gap-2.5">
        <input
          type="checkbox"
          aria-label="Select all matching outputs"
          checked={isAll}
          ref={(box) => {
            // HTML has no attribute for the mixed state, so it is set on the element. The function
            // is new at each render, which makes React call it again and keeps the box up to date.
            if (box) box.indeterminate = count > 0 && !isAll
          }}
          onChange={() => select(isAll ? [] : shown.map(({ path }) => path))}
        />
        Select all {counted(shown.length, 'file')}
      </label>
      {count > 0 && (
        <div className="flex min-w-0 flex-1 flex-wrap items-center gap-x-2" data-testid="output-actions">
          <b className="ml-3">{counted(count, 'file')} selected</b>
          <span className="min-w-0 flex-1 truncate text-muted">
            {count === 1 ? <OneFile file={selectedFiles[0]!} /> : 'Actions for the selected files'}
          </span>
          <Button variant="ghost" size="sm" disabled={downloading} data-testid="download-outputs" onClick={onDownload}>
            <Icon name="download" width={16} height={16} aria-hidden />
            {downloading ? 'Preparing download…' : count > 1 ? 'Download ZIP' : 'Download'}
          </Button>
          <TrashButton library={library} onTrash={onTrash} />
          <IconButton title="Clear output selection" size="sm" onClick={onClear}>
            <Icon name="close" width={16} height={16} />
          </IconButton>
        </div>
      )}
    </div>
  )
}

/**
 * Shows the short name and leaves the full path to the tooltip, since files in different folders
 * may share a name.
 */
const OneFile = ({ file: { path, sourceName } }: { file: SavedOutput }) => (
  <Tooltip text={path}>
    <span className="zq-ref">{basename(path)}</span>
    {sourceName && ` · ${sourceName}`}
  </Tooltip>
)

function TrashButton({ library, onTrash }: Pick<Props, 'library' | 'onTrash'>) {
  const { selectedFiles, removalReason, trash } = library
  // A null reason means that the file may be moved; any text says why it must stay. With 5
  // selected and 2 kept, `removable` is 3 and the button adds "· 3 of 5".
  const kept = selectedFiles.filter(({ path }) => removalReason(path) !== null)
  const removable = selectedFiles.length - kept.length
  // If at least one file can go, the tooltip counts those; otherwise it lists each file with its
  // reason on a line of its own.
  const hint =
    removable > 0
      ? `${removable} files can be moved; review the exact list first.`
      : kept.map(({ path }) => `${path}: ${removalReason(path)}`).join('\n')
  // While the trash data is being fetched the reasons may still change, so the hint waits, except
  // when the project is active.
  const saysWhy = kept.length > 0 && (trash.projectActive || !trash.isFetching)
  // The first file's reason is shown only if nothing is removable. There is then at least one kept
  // file, so the first entry exists.
  return (
    <>
      {saysWhy && (
        <span className="zq-hint">
          {removable > 0
            ? 'Protected files stay in place; review the exact list before moving.'
            : removalReason(selectedFiles[0]!.path)}
        </span>
      )}
      <Tooltip text={hint}>
        <Button variant="ghost" size="sm" disabled={removable === 0} data-testid="trash-outputs" onClick={onTrash}>
          <Icon name="trash" width={16} height={16} aria-hidden />
          Move to Trash
          {kept.length > 0 && ` · ${removable} of ${selectedFiles.length}`}
        </Button>
      </Tooltip>
    </>
  )
}

import { useRef } from 'react'
import { cn } from '../cn.ts'
import { FileChooser } from './file-chooser.tsx'
import { useFileDrop } from './file-drop.ts'
import { Icon } from '../icon.tsx'

interface Props {
  /** What to do, as in "Drop a KiCad board". */
  label: string
  /** What dropping will do, shown while files are held above the place. */
  overLabel?: string
  /** The kinds that the file chooser offers. Dropped files may be of any kind. */
  accept?: string
  multiple?: boolean
  disabled?: boolean
  onFiles: (files: File[]) => void
  className?: string
}

/** A place for files, dropped or chosen. */
export function DropZone(props: Props) {
  const { label, overLabel = label, accept, multiple = false, disabled = false, onFiles, className } = props
  const chooser = useRef<HTMLInputElement>(null)
  const drop = useFileDrop((files) => onFiles(multiple ? files : files.slice(0, 1)), disabled)
  return (
    <div className={cn('zq-drop', className)} data-over={drop.isOver || undefined} {...drop.props}>
      <Icon name="upload" aria-hidden />
      {drop.isOver ? (
        <b>{overLabel}</b>
      ) : (
        <span>
          {label}, or{' '}
          <button
            type="button"
            className="text-accent underline underline-offset-2"
            disabled={disabled}
            onClick={() => chooser.current?.click()}
          >
            choose {multiple ? 'files' : 'a file'}
          </button>
        </span>
      )}
      <FileChooser
        ref={chooser}
        accept={accept}
        multiple={multiple}
        onFiles={(files) => files.length > 0 && onFiles(files)}
      />
    </div>
  )
}

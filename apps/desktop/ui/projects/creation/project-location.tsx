/*
 * Shows the folder a new project will go into, with up to two buttons to change it. It keeps no
 * state: the caller owns the folder, gets each click through a handler and passes the new value
 * back in. Hints and problems come in as children and stand below the row.
 */
import type { ReactNode } from 'react'
import { Button } from '../../kit/button.tsx'
import { FieldGroup } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'

interface Props {
  label: string
  /**
   * Null means the default folder: fixed text is shown and the button reads chooseLabel. With
   * '/work/lamp' the path is shown and the button reads 'Change folder'.
   */
  folder: string | null
  /** What the button says while the usual folder is meant. */
  chooseLabel: string
  /**
   * Undefined takes away both buttons, so onUsual can't be reached either.
   */
  onChoose: (() => void) | undefined
  onUsual: () => void
  /**
   * Changes the button's text and nothing else. Clicks are blocked by disabled, which the caller
   * has to set as well.
   */
  isChoosing: boolean
  disabled: boolean
  /** Hints, and what is wrong with the place. */
  children?: ReactNode
}

/** Where the folder of a project will be made. */
export function ProjectLocation({ label, folder, chooseLabel, onChoose, onUsual, ...props }: Props) {
  const { isChoosing, disabled, children } = props
  return (
    <FieldGroup label={label}>
      <div className="flex min-h-9 items-center gap-2">
        <Icon name="folder" width={16} height={16} className="flex-none text-muted" aria-hidden />
        {folder === null ? (
          <span className="flex-1">Default projects folder</span>
        ) : (
          <Tooltip cut text={folder} className="zq-ref block min-w-0 flex-1 truncate">
            {folder}
          </Tooltip>
        )}
        {onChoose && folder !== null && (
          <Button variant="ghost" size="sm" disabled={disabled} onClick={onUsual}>
            Use default
          </Button>
        )}
        {onChoose && (
          <Button size="sm" disabled={disabled} onClick={onChoose}>
            {isChoosing ? 'Choosing…' : folder === null ? chooseLabel : 'Change folder'}
          </Button>
        )}
      </div>
      {children}
    </FieldGroup>
  )
}

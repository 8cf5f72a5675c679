import { Fragment, type ReactNode, useRef, useState } from 'react'
import { AnchoredMenu } from '../popups/anchored-menu.tsx'
import { Button } from '../button.tsx'
import { CanvasToolButton } from './canvas-tool-button.tsx'
import { cn } from '../cn.ts'
import { MenuItem } from '../popups/context-menu.tsx'
import { Icon, type IconName } from '../icon.tsx'
import { Kbd } from '../marks.tsx'
import { useRovingFocus } from '../focus/roving-focus.ts'
import { Tooltip } from '../popups/tooltip.tsx'
import { useSqueeze } from './use-squeeze.ts'

export interface Tool {
  label: string
  /** Where its name has to say more than the label. */
  name?: string
  icon: IconName
  onClick: () => void
  /** What the word doesn't say: what Undo will undo, why the tool is off. */
  hint?: string | undefined
  keys?: string | undefined
  /** Whether it is on, for tools that are switched. */
  pressed?: boolean | undefined
  /** Whether it leads to where one is. */
  current?: boolean | undefined
  disabled?: boolean | undefined
  /** Shown by its glyph alone, however much room there is. */
  wordless?: boolean | undefined
}

interface Props {
  label: string
  groups: readonly (readonly Tool[])[]
  /** Other controls, before the tools. They always stay. */
  children?: ReactNode
  className?: string
}

/**
 * Tools in a row, which are one tab stop. Where there isn't room for all, their words go first, then the last tools into a
 * menu.
 */
export function Toolbar({ label, groups, children, className }: Props) {
  const boxRef = useRef<HTMLDivElement>(null)
  const onKeyDown = useRovingFocus(boxRef)
  const tools = groups.flat()
  const squeeze = useSqueeze(boxRef, tools.length + 1, tools.map((tool) => tool.label).join('\n'))
  const shownCount = tools.length - Math.max(0, squeeze - 1)
  const shown = new Set(tools.slice(0, shownCount))
  /** Its label may change when it is pressed, and it has to keep the focus. */
  const keyOf = (tool: Tool) => tools.indexOf(tool)
  const shownGroups = groups.map((group) => group.filter((tool) => shown.has(tool))).filter((group) => group.length > 0)
  return (
    <div
      ref={boxRef}
      role="toolbar"
      aria-label={label}
      className={cn('zq-toolbar min-w-0', className)}
      onKeyDown={onKeyDown}
    >
      {children}
      {shownGroups.map((group, index) => (
        <Fragment key={keyOf(group[0]!)}>
          {(index > 0 || children) && <hr />}
          {group.map((tool) => (
            <ToolButton key={keyOf(tool)} {...tool} wordless={tool.wordless || squeeze > 0} />
          ))}
        </Fragment>
      ))}
      {shownCount < tools.length && <MoreTools tools={tools.slice(shownCount)} />}
    </div>
  )
}

function ToolButton({ label, name, icon, hint, keys, pressed, current, disabled, wordless, onClick }: Tool) {
  const state = { disabled, onClick, 'aria-current': current || undefined }
  if (wordless) return <CanvasToolButton {...state} {...{ icon, hint, keys }} label={name ?? label} active={pressed} />
  return (
    <Tooltip text={hint ?? (keys && label)} keys={keys}>
      <Button {...state} variant="ghost" size="sm" aria-label={name} aria-pressed={pressed}>
        <Icon name={icon} width={16} height={16} aria-hidden />
        {label}
      </Button>
    </Tooltip>
  )
}

/** The tools for which there is no room. */
function MoreTools({ tools }: { tools: readonly Tool[] }) {
  const [isOpen, setOpen] = useState(false)
  const anchorRef = useRef<HTMLButtonElement>(null)
  return (
    <>
      <CanvasToolButton
        ref={anchorRef}
        label="More tools"
        icon="more"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      />
      {isOpen && (
        <AnchoredMenu
          anchorRef={anchorRef}
          label="More tools"
          align="end"
          reserve={12}
          maxHeight={440}
          onClose={() => setOpen(false)}
        >
          {tools.map(({ label, icon, keys, pressed, current, disabled, onClick }) => (
            <MenuItem
              key={label}
              {...(pressed !== undefined && { role: 'menuitemcheckbox', 'aria-checked': pressed })}
              aria-current={current || undefined}
              disabled={disabled}
              onClick={() => {
                setOpen(false)
                onClick()
              }}
            >
              <Icon name={icon} width={16} height={16} aria-hidden />
              <span className="flex-1">{label}</span>
              {keys && <Kbd>{keys}</Kbd>}
            </MenuItem>
          ))}
        </AnchoredMenu>
      )}
    </>
  )
}

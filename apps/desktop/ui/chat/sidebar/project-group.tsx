/*
 * Draws a project as a row with its tools and a foldable area for its chats. The parent decides
 * whether it is open; the group merely asks for a change through `onFold`. If `onOpenProject` is
 * given, a click on the row opens the project and a separate arrow button folds it. Otherwise the
 * row itself folds and tells its state in `aria-expanded`. Pinning and new chats go straight to
 * the UI store, while renaming and deleting are handed to the parent, which shows the dialog.
 */
import { type ReactNode, useState } from 'react'
import { IconButton } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Icon } from '../../kit/icon.tsx'
import { RowTools } from '../../kit/lists/row-tools.tsx'
import { type ProjectAction } from '../../state/screens.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { atPointer, belowButton, useRowMenu } from './row-menu.tsx'
import { ScrollingTitle } from './scrolling-title.tsx'

interface Props {
  projectId: string
  title: string
  isOpen: boolean
  /** Whether the Tab key stops here. */
  isStop: boolean
  onFold: (isOpen: boolean) => void
  /** Without it, a click on the project folds its chats. */
  onOpenProject?: ((projectId: string) => void) | undefined
  onAction: (project: ProjectAction) => void
  /** The chats, or why there are none. */
  children: ReactNode
}

/** A project in the sidebar, with its chats below it. */
export function ProjectGroup(props: Props) {
  const { projectId, title, isOpen, isStop, onFold, onOpenProject, onAction, children } = props
  const isActive = useUiStore((ui) => ui.activeProjectId === projectId)
  // Tells apart two cases for `aria-current`: the active project is marked 'location' while some
  // chat is open, and true while none is.
  const hasOpenChat = useUiStore((ui) => ui.activeThreadId !== null)
  const isPinned = useUiStore((ui) => ui.pinnedProjectIds.includes(projectId))
  // Returns a handler, so `act('rename')` in the menu entries does nothing until the entry is
  // chosen.
  const act = (action: ProjectAction['action']) => () => onAction({ id: projectId, name: title, action })
  const {
    menu,
    isOpen: menuIsOpen,
    open,
  } = useRowMenu([
    {
      label: isPinned ? 'Unpin' : 'Pin',
      onClick: () => useUiStore.getState().setProjectPinned(projectId, !isPinned),
    },
    { label: 'Rename', onClick: act('rename') },
    { label: 'Delete', onClick: act('delete'), danger: true },
  ])
  // Asks for the opposite of the state last drawn, which is the parent's and not kept here.
  const fold = () => onFold(!isOpen)
  // The chats are first mounted when the group opens, and stay mounted when it folds again. A
  // group that starts folded thus costs no chat rows, and one that closes still has its content
  // while it does. `inert` keeps the hidden rows out of reach of focus and clicks.
  const [hasBeenOpen, setHasBeenOpen] = useState(isOpen)
  // Setting state while rendering makes React render again at once, before the children. The check
  // on `hasBeenOpen` lets it happen a single time; without it the component would loop.
  if (isOpen && !hasBeenOpen) setHasBeenOpen(true)
  return (
    <li data-testid={`project-${projectId}`}>
      <div className="flex items-center" data-row={projectId}>
        {onOpenProject && (
          <IconButton
            title={`${isOpen ? 'Hide' : 'Show'} chats in ${title}`}
            size="xs"
            className="text-muted"
            tabIndex={-1} // arrow keys fold, too
            onClick={fold}
          >
            <Icon
              name="chevronRight"
              width={14}
              height={14}
              className={cn('transition-[rotate]', isOpen && 'rotate-90')}
            />
          </IconButton>
        )}
        <div className="zq-tool-row">
          <button
            type="button"
            className="zq-row"
            tabIndex={isStop ? 0 : -1}
            aria-current={isActive ? (hasOpenChat ? 'location' : true) : undefined}
            aria-expanded={onOpenProject ? undefined : isOpen}
            onClick={() => (onOpenProject ? onOpenProject(projectId) : fold())}
            onContextMenu={(event) => {
              event.preventDefault()
              open(atPointer(event))
            }}
          >
            <Icon name={isOpen ? 'folderOpen' : 'folder'} width={16} height={16} className="text-muted" aria-hidden />
            <ScrollingTitle text={title} />
          </button>
          <RowTools isStop={isStop}>
            <IconButton
              title={`Project menu for ${title}`}
              size="xs"
              className="text-muted"
              aria-haspopup="menu"
              aria-expanded={menuIsOpen}
              onClick={(event) => open(belowButton(event))}
            >
              <Icon name="more" width={14} height={14} />
            </IconButton>
            <IconButton
              title={`New chat in ${title}`}
              size="xs"
              className="text-muted"
              onClick={() => {
                // Passes true instead of calling `fold`, which would close a group that is already
                // open.
                onFold(true)
                useUiStore.getState().startNewChatInProject(projectId)
              }}
            >
              <Icon name="compose" width={14} height={14} />
            </IconButton>
          </RowTools>
          {menu}
        </div>
      </div>
      <div className="zq-fold" inert={!isOpen}>
        <div className={onOpenProject ? 'ps-12' : 'ps-6'}>{hasBeenOpen && children}</div>
      </div>
    </li>
  )
}

/*
 * Draws the sidebar and decides which of its lists is in view. The UI store supplies the open
 * project and the chosen tab, while the search text is kept here. An open project, or projectOnly,
 * limits the sidebar to the conversations tab; otherwise the catalog can take the place of the
 * lists. Below the shortest search length the text goes to the chat lists, and from there on
 * result lists replace them.
 */
import { useDeferredValue, useState } from 'react'
import { useThreads } from '../../../data/accessors/threads.ts'
import { Button } from '../../kit/button.tsx'
import { Input } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { SCREENS } from '../../state/screens.ts'
import { SIDEBAR_LIST_TAB_LABELS, SIDEBAR_LIST_TABS, useUiStore } from '../../state/ui-store.ts'
import { ChatLists } from './chat-lists.tsx'
import { useFolds } from './folds.ts'
import { OpenSourceList } from '../catalog/open-source-list.tsx'
import { ProjectResults } from './project-results.tsx'
import { SearchResults } from './search-results.tsx'
import './sidebar.css'

/**
 * Counted after trimming, so 'a ' is still one character and leaves the chat lists in place.
 */
const SHORTEST_SEARCH = 2

export interface ThreadSidebarProps {
  onNewChat: () => void
  /** Without it, a click on a project folds its chats. */
  onOpenProject?: (projectId: string) => void
  /** Shows the open project only, as it does anyway while there is one. */
  projectOnly?: boolean
}

/** All conversations by project, the search in them, and the open-source catalog. */
export function ThreadSidebar({ onNewChat, onOpenProject, projectOnly = false }: ThreadSidebarProps) {
  const activeProjectId = useUiStore((ui) => ui.activeProjectId)
  const storedTab = useUiStore((ui) => ui.sidebarListTab)
  const setTab = useUiStore((ui) => ui.setSidebarListTab)
  // Kept above the tabs, so the text is still there after a visit to the catalog.
  const [find, setFind] = useState('')
  const listedFind = useDeferredValue(find) // unfolding hundreds of chats mustn't hold up the next letter
  // Called here and not in ChatLists, which leaves the tree whenever search results or the catalog
  // are shown.
  const folds = useFolds(useThreads().data)

  // Used for the tabs, the labels and the scope of the search alike, so these can't disagree.
  const isLimited = projectOnly || activeProjectId !== null
  // The stored tab is overruled but not changed: whoever had the catalog open finds it again once
  // the project is closed, unless they clicked the tab meanwhile.
  const tab = isLimited ? 'projects' : storedTab
  const tabs = isLimited ? (['projects'] as const) : SIDEBAR_LIST_TABS
  // The wording follows the scope: project results are left out while the sidebar is limited.
  const findLabel = isLimited ? 'Find conversations' : 'Find projects or chats'
  // Renamed with a capital because JSX takes a lower-case name for an HTML element. A screen set
  // without a footer leaves the place empty.
  const { userFooter: UserFooter } = SCREENS
  return (
    <div className="flex h-full min-h-0 flex-col bg-panel" data-testid="thread-sidebar">
      <nav aria-label="Workspace navigation" className="flex gap-1 px-3 pt-2">
        {tabs.map((id) => (
          <button
            key={id}
            type="button"
            className="zq-tab"
            aria-current={id === tab ? 'page' : undefined}
            onClick={() => setTab(id)}
          >
            {isLimited ? 'Conversations' : SIDEBAR_LIST_TAB_LABELS[id]}
          </button>
        ))}
      </nav>
      {tab === 'open_source' ? (
        <OpenSourceList />
      ) : (
        <>
          <div className="flex flex-col gap-2 p-3">
            <Button size="sm" data-testid="new-chat" onClick={onNewChat}>
              <Icon name="compose" width={16} height={16} aria-hidden />
              New chat
            </Button>
            <Input
              type="search"
              className="h-8"
              aria-label={findLabel}
              placeholder={`${findLabel}…`}
              value={find}
              onChange={(event) => setFind(event.target.value)}
            />
          </div>
          <div className="min-h-0 flex-1 overflow-y-auto px-2 pb-3">
            {find.trim().length < SHORTEST_SEARCH ? (
              <ChatLists
                {...{ folds, onOpenProject }}
                find={listedFind}
                onlyProjectId={isLimited ? activeProjectId : null}
              />
            ) : (
              <>
                {!isLimited && <ProjectResults query={find} onOpenProject={onOpenProject} />}
                <SearchResults query={find} projectId={(isLimited && activeProjectId) || undefined} />
              </>
            )}
          </div>
        </>
      )}
      {UserFooter && <UserFooter />}
    </div>
  )
}

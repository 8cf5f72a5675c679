/*
 * Shows the palette in a dialog and runs what is picked. The outer component holds the query and
 * the last picked id, because the content leaves the page when the dialog closes. While it is
 * open, usePaletteGroups gathers commands, projects, chats and search results, filterPalette ranks
 * them, and cmdk is left with the selection and the keys, its own filter being off. A pick goes
 * back up through the callbacks before its command runs.
 */
import { Command } from 'cmdk'
import { useDeferredValue, useState } from 'react'
import { flushSync } from 'react-dom'
import { modKey } from '../../../bridge/adapters.ts'
import { useAuthStore } from '../../../data/connection/auth-store.ts'
import { useProjects } from '../../../data/accessors/projects.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { useChatSearch, useThreads } from '../../../data/accessors/threads.ts'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Kbd } from '../../kit/marks.tsx'
import { runCommand, useAppActions } from './app-actions.ts'
import { CLOSE_PROJECT, paletteCommands } from './palette-commands.ts'
import { filterPalette, type PaletteGroup, type PaletteItem, withEveryWord } from './palette-filter.ts'
import { projectItems, SEARCH_LENGTH, searchGroups, threadItems } from './palette-search.ts'
import { useIsAssembly } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'

/** Finds commands, views, projects and chats by a few letters. */
export function CommandPalette() {
  const open = useUiStore((state) => state.paletteOpen)
  const [query, setQuery] = useState('')
  const [lastId, setLastId] = useState<string>()
  // Used by the dialog and by picks. Setting `paletteOpen` to false elsewhere, as togglePalette
  // does, skips this and keeps the query for the next opening.
  const close = () => {
    useUiStore.getState().setPaletteOpen(false)
    setQuery('')
  }
  return (
    <Dialog bare open={open} onClose={close} ariaLabel="Command palette" className="w-[560px] self-start mt-[12vh]">
      <Palette {...{ query, lastId }} onQuery={setQuery} onPick={setLastId} onClose={close} />
    </Dialog>
  )
}

/**
 * The state behind these props belongs to CommandPalette, so it outlasts this content.
 */
interface Props {
  query: string
  /** The item that was picked last: it may be wanted again. */
  lastId: string | undefined
  onQuery: (query: string) => void
  onPick: (id: string) => void
  onClose: () => void
}

function Palette({ query, lastId, onQuery, onPick, onClose }: Props) {
  const canvas = useUiStore((state) => state.canvasMode)
  // On the canvas an item needs every word of the query and scores 1 or 0; undefined lets
  // filterPalette fall back to cmdk's fuzzy score.
  const groups = filterPalette(usePaletteGroups(query), query, canvas ? withEveryWord : undefined)

  // In the order shown, after filtering: the last pick is taken up only if it is still offered,
  // otherwise the first row other than closing the project. With no such row the start value is
  // empty.
  const items = groups.flatMap((group) => group.items)
  /** Enter alone never asks to close the project, though that stands first. */
  const start = items.find(({ id }) => id === lastId) ?? items.find(({ id }) => id !== CLOSE_PROJECT.id)

  const pick = ({ id, run, keepsOpen }: PaletteItem) => {
    // Rows that only inform, such as the loading one, have nothing to run and leave the palette as
    // it is.
    if (!run) return
    // Remembering this one would make it the start of the next opening, where Enter alone would
    // then pick it.
    if (id !== CLOSE_PROJECT.id) onPick(id)
    // The focus is back on the page before the command runs: a dialog that it opens can return it there.
    if (!keepsOpen) flushSync(onClose)
    runCommand(run)
  }
  return (
    <Command label="Command palette" shouldFilter={false} vimBindings={false} defaultValue={start?.id ?? ''}>
      <Command.Input
        autoFocus
        value={query}
        onValueChange={onQuery}
        placeholder={canvas ? 'Find a tool, workspace or conversation…' : 'Type a command or search chats...'}
        className="h-12 w-full border-b border-line bg-transparent px-4 text-md outline-none placeholder:text-muted"
      />
      <Command.List className="max-h-[70vh] overflow-auto p-1.5">
        {groups.length === 0 && <p className="p-3 text-muted">No results.</p>}
        {groups.map(({ heading, items, id = heading }) => (
          <Command.Group
            key={id}
            heading={
              items[0]?.label === heading ? ( // its only row says it
                <span className="zq-menu-divider block" />
              ) : (
                <span className="zq-menu-caption block px-2">{heading}</span>
              )
            }
          >
            {items.map((item) => (
              <Command.Item
                key={item.id}
                value={item.id}
                disabled={!item.run}
                onSelect={() => pick(item)}
                className="zq-row"
              >
                <span className="flex-1 truncate">{item.label}</span>
                {item.note && <span className="text-xs text-muted">{item.note}</span>}
                {item.hint && <Kbd>{item.hint}</Kbd>}
              </Command.Item>
            ))}
          </Command.Group>
        ))}
      </Command.List>
    </Command>
  )
}

/**
 * Builds the groups anew on each render, in the order they have without a query: filterPalette
 * then scores all items 1 and its sorting keeps equal ones in place. Groups may be empty here,
 * since it drops them.
 */
function usePaletteGroups(query: string): PaletteGroup[] {
  const { host } = useCore()
  const actions = useAppActions()
  const canvas = useUiStore((state) => state.canvasMode)
  const projectId = useUiStore((state) => state.activeProjectId)
  const threadId = useUiStore((state) => state.activeThreadId)
  // Without an address the dashboard command gets null and is left out.
  const dashboardUrl = useAuthStore((auth) => auth.state?.dashboardUrl)
  const assembly = useIsAssembly()
  const { data: projects = [] } = useProjects()
  // Until the data arrives the lists count as empty, so commands can be used at once.
  const { data: threads = [] } = useThreads({ projectId })
  const text = query.trim()
  // The deferred query may lag behind `text` for a moment. The rows are still built with the
  // current text, so the filter does not hide them meanwhile.
  const search = useChatSearch(useDeferredValue(query)) // typing goes first
  // Counted without outer spaces: ` a ` has length 1 and stays local, `am` has 2 and searches.
  // From then on the search groups stand in for the plain list of chats.
  const searching = text.length >= SEARCH_LENGTH

  return [
    ...paletteCommands({
      canvas,
      projectId,
      threadId,
      actions,
      mod: modKey(host.platform),
      assembly,
      hasReleaseNotes: host.releaseNotes !== undefined,
      openDashboard: dashboardUrl ? () => host.openExternal(dashboardUrl) : null,
    }),
    {
      heading: 'Projects',
      items: !projectId && (searching || !canvas) ? projectItems(projects) : [],
    },
    { heading: 'Chats', items: canvas || searching ? [] : threadItems(threads) },
    ...(searching ? searchGroups(text, search, projectId) : []),
  ]
}

/*
 * Lists the saved projects and ideas with a search field, the ways to add one and the tools to
 * rename or remove one. The entries and task counts come from the caller; the search text is kept
 * here and narrows them before they reach the List. Opening a row goes through openEntry, while
 * renaming and removing are passed up to the caller, which shows the dialog. Opening a KiCad
 * folder runs through useOpenFolder, with its error shown above the search. A workspace without a
 * count in the running or waiting map is shown with 0.
 */
import { useMemo, useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Input } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { List } from '../../kit/lists/list.tsx'
import { PageHead } from '../../kit/page-head.tsx'
import { SCREENS } from '../../state/screens.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { useOpenFolder } from '../creation/use-open-folder.ts'
import { openEntry } from './open-entry.ts'
import { RemoveButton, RenameButton, SavedWorkspace } from './saved-workspace.tsx'
import { TasksUnknown } from './tasks-unknown.tsx'
import type { useSavedWorkspaces } from './use-saved-workspaces.ts'
import { matchingEntries, type WorkspaceEntry } from './workspace-entries.ts'

interface Props {
  saved: ReturnType<typeof useSavedWorkspaces>
  /**
   * The row tools need this and onRemove together; if one is undefined, a row has neither button.
   */
  onRename: ((entry: WorkspaceEntry) => void) | undefined
  onRemove: ((entry: WorkspaceEntry) => void) | undefined
  onCreate: () => void
  onImport: () => void
  onBrowse: () => void
}

/**
 * This and the next two stand outside the component, so they are the same functions on each
 * render.
 */
const keyOf = ({ project }: WorkspaceEntry) => project.id
const titleOf = ({ title }: WorkspaceEntry) => title
/**
 * The delete and rename dialogs find a card by this test id when they give the focus back. A
 * change here has to be made in their wayBack too.
 */
const dataOf = ({ project }: WorkspaceEntry) => ({ 'data-testid': `saved-workspace-${project.id}` })

/** All projects and ideas, to be searched. */
export function ProjectListing({ saved, onRename, onRemove, onCreate, onImport, onBrowse }: Props) {
  const [search, setSearch] = useState('')
  // Filtered again when the entries or the text change. Other renders, such as those while a
  // folder is being opened, reuse the same array.
  const entries = useMemo(() => matchingEntries(saved.entries, search), [saved.entries, search])
  // Spaces alone don't count as a search: with '  ' the heading stays 'Recent projects & ideas',
  // and an empty list is explained as having nothing saved.
  const isSearch = search.trim() !== ''
  // Where choose is undefined the button is left out, and the footer instead tells the user to
  // copy a KiCad folder into the projects folder.
  const folder = useOpenFolder()
  return (
    <div className="zq-page flex h-full flex-col gap-3 pt-5" data-testid="project-home">
      <PageHead title="Your projects & ideas" text="Resume a project or keep exploring a saved draft.">
        {folder.choose && (
          <Button size="sm" disabled={folder.isRunning} onClick={folder.choose}>
            Open KiCad folder
          </Button>
        )}
        <WaysToAdd onCreate={onCreate} onImport={onImport} />
      </PageHead>
      {folder.error !== null && <ErrorNotice error={folder.error} />}
      <Input
        type="search"
        aria-label="Find a project or idea"
        placeholder="Find a project or idea…"
        className="flex-none"
        before={<Icon name="search" width={16} height={16} className="text-muted" aria-hidden />}
        value={search}
        onChange={(event) => setSearch(event.target.value)}
      />
      <section aria-label="Saved projects and ideas" className="flex min-h-60 flex-1 flex-col">
        <div className="flex flex-none items-baseline gap-2 pb-2">
          <h2 className="flex-1 text-base">{isSearch ? 'Matching projects & ideas' : 'Recent projects & ideas'}</h2>
          <p role="status" className="zq-hint">
            {entries.length} saved workspaces · Opened recently first
          </p>
        </div>
        <List
          {...saved.state}
          label="Projects and ideas"
          className="zq-card min-h-30 flex-initial p-1.5 [--zq-row:48px] [--tools:76px]"
          items={entries}
          keyOf={keyOf}
          textOf={titleOf}
          dataOf={dataOf}
          onOpen={openEntry}
          tools={
            onRename &&
            onRemove &&
            ((entry) => (
              <>
                <RenameButton entry={entry} onClick={() => onRename(entry)} />
                <RemoveButton entry={entry} onClick={() => onRemove(entry)} />
              </>
            ))
          }
          empty={<Nothing isSearch={isSearch} />}
        >
          {(entry) => (
            <SavedWorkspace
              inList
              entry={entry}
              running={saved.running.get(entry.project.id) ?? 0}
              waiting={saved.waiting.get(entry.project.id) ?? 0}
            />
          )}
        </List>
        {saved.hidesTasks && entries.length > 0 && <TasksUnknown />}
      </section>
      <footer className="flex flex-none flex-wrap items-center gap-x-3 gap-y-1">
        <Button variant="ghost" size="sm" className="-ml-2.5" onClick={onBrowse}>
          Browse open-source designs &amp; conversations
        </Button>
        <p className="zq-hint">
          Closing a project keeps its saved files and conversations. Running tasks continue on the connected core.
          {!folder.choose && ' A KiCad folder that you copy into your projects folder appears here.'}
        </p>
      </footer>
    </div>
  )
}

/**
 * The buttons in the page head. New project and the GitHub import appear if the createProject
 * screen is registered, Shared projects if teamProjects is.
 */
function WaysToAdd({ onCreate, onImport }: Pick<Props, 'onCreate' | 'onImport'>) {
  // Kept here and not in the listing, so that opening the shared projects doesn't render the whole
  // list again.
  const [showsShared, setShowsShared] = useState(false)
  // createProject keeps its lower-case name because it is only tested for presence; its dialog is
  // left to the caller's handlers. TeamProjects is rendered below and needs the capital.
  const { createProject, teamProjects: TeamProjects } = SCREENS
  return (
    <>
      {TeamProjects && (
        <Button size="sm" onClick={() => setShowsShared(true)}>
          Shared projects
        </Button>
      )}
      {createProject && (
        <>
          <Button size="sm" onClick={onImport}>
            Import from GitHub
          </Button>
          <Button variant="primary" size="sm" onClick={onCreate}>
            New project
          </Button>
        </>
      )}
      {TeamProjects && showsShared && <TeamProjects onClose={() => setShowsShared(false)} />}
    </>
  )
}

/**
 * Tells a search without matches from a list with nothing in it, since the first calls for another
 * word and the second for a first project.
 */
const Nothing = ({ isSearch }: { isSearch: boolean }) =>
  isSearch ? (
    <EmptyState title="No matching projects">Try another name or path.</EmptyState>
  ) : (
    <EmptyState title="No saved projects or ideas yet">
      Start an idea from Home, create a project, or import a repository.
    </EmptyState>
  )

/*
 * Lists the projects that match a search text and opens the chosen one. The names are filtered
 * here from the loaded projects, so a new text needs no request of its own. `useRows` gets the
 * results in the order in which they are drawn and tells at which index Tab stops. After a failure
 * the list gives way to a message with a button that loads again, even if older projects are still
 * there.
 */
import { useProjects } from '../../../data/accessors/projects.ts'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { useRows } from '../../kit/lists/use-rows.ts'
import { openProject } from '../../state/opening.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ScrollingTitle } from './scrolling-title.tsx'
import { groupThreadsByProject, searchProjectGroups } from './sidebar-groups.ts'

interface Props {
  query: string
  onOpenProject?: ((projectId: string) => void) | undefined
}

/** The projects whose name holds every word of the text. */
export function ProjectResults({ query, onOpenProject = openAfresh }: Props) {
  const { data: projects, isPending, isError, refetch } = useProjects()
  // Grouping with no chats still gives a group for a project, and just its key and title are used
  // here. While the projects are loading, nothing is found, but the text for no match waits until
  // they are there.
  const found = searchProjectGroups(groupThreadsByProject([], projects ?? []), query)
  const rows = found.map(({ key, title }) => ({ key, text: title }))
  const { bodyRef, stop, handlers } = useRows<HTMLUListElement>({ rows })
  return (
    <section aria-label="Project search results">
      <h2 className="px-2 py-1.5 text-xs text-muted">Projects</h2>
      {isPending && <p className="zq-hint px-2 py-1.5">Loading projects…</p>}
      {isError && (
        <p role="alert" className="zq-hint px-2 py-1.5">
          Could not load projects.{' '}
          <Button size="sm" onClick={() => void refetch()}>
            Try again
          </Button>
        </p>
      )}
      {!isError && projects && found.length === 0 && <p className="zq-hint px-2 py-1.5">No matching projects.</p>}
      {!isError && (
        <ul ref={bodyRef} {...handlers}>
          {found.map(({ key, title }, index) => (
            <li key={key} className="zq-tool-row" data-row={key}>
              <button
                type="button"
                className="zq-row"
                tabIndex={index === stop ? 0 : -1}
                onClick={() => onOpenProject(key)}
              >
                <Icon name="folder" width={16} height={16} className="text-muted" aria-hidden />
                <ScrollingTitle text={title} />
              </button>
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}

/** With a new chat. */
function openAfresh(projectId: string): void {
  // If the project could not be opened, the open chat stays as it is.
  if (openProject(projectId)) useUiStore.getState().setActiveThread(null)
}

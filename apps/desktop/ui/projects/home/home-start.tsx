/*
 * Draws the start page: the conversation in its start form above, and cards for the first few
 * saved workspaces below. It loads nothing itself; entries, task counts and loading state arrive
 * in saved, and clicks on rename or the full list go back to the caller. Without entries, NoRows
 * takes the place of the cards and gets the loading state together with the text for an empty
 * list. The notice about unknown tasks needs at least one card, as it speaks about what the cards
 * show.
 */
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Icon } from '../../kit/icon.tsx'
import { NoRows } from '../../kit/lists/list-state.tsx'
import { SCREENS } from '../../state/screens.ts'
import { SavedWorkspaceCard } from './saved-workspace.tsx'
import { TasksUnknown } from './tasks-unknown.tsx'
import type { useSavedWorkspaces } from './use-saved-workspaces.ts'
import type { WorkspaceEntry } from './workspace-entries.ts'

interface Props {
  /**
   * Typed after the hook's result through a type import; the hook itself is called in ProjectHome,
   * so both views of home share one result.
   */
  saved: ReturnType<typeof useSavedWorkspaces>
  /**
   * Undefined where no dialog can rename. The card then gets undefined too, not a function that
   * does nothing.
   */
  onRename: ((entry: WorkspaceEntry) => void) | undefined
  onViewProjects: () => void
}

/**
 * Matches the three columns of the grid below, so that the cards fill one row. Change both
 * together.
 */
const LATEST = 3

/** A place to begin, and the way back to what was open last. */
export function HomeStart({ saved, onRename, onViewProjects }: Props) {
  const { conversation: Conversation } = SCREENS
  // Takes the order as it comes and doesn't sort, so the entries must already have the latest
  // first. Five entries give the first three, two give both, none gives the empty state.
  const latest = saved.entries.slice(0, LATEST)
  return (
    <div
      className="zq-canvas-main flex h-full flex-col items-center justify-center-safe gap-14 overflow-auto px-6 py-8 [@media(height<=720px)]:gap-6 [@media(height<=720px)]:py-4"
      data-testid="project-home"
    >
      <section
        aria-label="Start with an idea"
        className="w-full max-w-180 flex-none [&_.zq-thread-head]:hidden [&_footer]:border-0"
      >
        {Conversation && <Conversation presentation="start" />}
        <p className="zq-hint text-center">
          Your ideas are saved as drafts. Create a project when you’re ready to build.
        </p>
      </section>
      <section aria-label="Saved projects and ideas" className="w-full max-w-260 flex-none">
        <div className="flex items-end gap-3">
          <div className="flex-1">
            <h2 className="text-lg">Open a project or draft</h2>
            <p className="zq-hint">Pick up where you left off.</p>
          </div>
          <Button variant="ghost" size="sm" className="-mr-2.5" onClick={onViewProjects}>
            View all projects
            <Icon name="chevronRight" width={14} height={14} aria-hidden />
          </Button>
        </div>
        {latest.length === 0 ? (
          <NoRows
            {...saved.state}
            empty={
              <EmptyState title="Your work will appear here">
                Start with the composer or a sketch above. Your saved ideas and projects will be kept here.
              </EmptyState>
            }
          />
        ) : (
          <div className="mt-3 grid grid-cols-3 gap-3 max-[900px]:grid-cols-1">
            {latest.map((entry) => (
              <SavedWorkspaceCard
                key={entry.project.id}
                entry={entry}
                running={saved.running.get(entry.project.id) ?? 0}
                waiting={saved.waiting.get(entry.project.id) ?? 0}
                onRename={onRename && (() => onRename(entry))}
              />
            ))}
          </div>
        )}
        {saved.hidesTasks && latest.length > 0 && <TasksUnknown />}
      </section>
    </div>
  )
}

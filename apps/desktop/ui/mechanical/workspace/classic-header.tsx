/*
 * Draws the header of the classic layout and the row of views below it. Both read small derived
 * values from the workspace's view store and send clicks back through the workspace's functions,
 * its session or `go`, which takes a partial change of the view. Whether the chat is hidden is the
 * exception: the parent holds that and hands it down. Running work locks switching projects,
 * exporting and changing between the views.
 */
import { useStore } from 'zustand'
import { useProject, useProjects } from '../../../data/accessors/projects.ts'
import { Button } from '../../kit/button.tsx'
import { Select } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { CircuitLogo } from '../../kit/pictures.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { breadcrumb, hasLid, isBusy, isDesigning, mayRedo, mayUndo, reviewCount } from './mechanical-view.ts'
import { SaveStatus } from './save-status.tsx'
import { AT_PARTS } from './workspace-state.ts'
import type { Workspace } from './workspace.ts'

/**
 * Shared by the header and its options menu; the header passes all three on unchanged. `onExpand`
 * is given the state wanted next, not the present one.
 */
interface Props {
  workspace: Workspace
  expanded: boolean
  onExpand: (expanded: boolean) => void
}

/** In the classic layout: where one is, and what there is to do. */
export function ClassicHeader({ workspace, expanded, onExpand }: Props) {
  const { openAssembly, view } = workspace
  // When this is empty, the trail ends at the Mechanical button and the last separator goes too.
  const subject = useStore(view, breadcrumb)
  const busy = useStore(view, isBusy)
  return (
    <header className="zq-mechanical-header">
      <span className="flex items-center gap-2 @max-[480.01px]:hidden">
        <CircuitLogo width={22} height={22} viewBox="6 6 40 40" className="flex-none text-accent" />
        <b className="@max-[1000.01px]:hidden">Tallvine</b>
      </span>
      <ProjectSwitcher workspace={workspace} />
      <nav aria-label="Breadcrumbs" className="flex min-w-0 items-center gap-1">
        <span className="text-muted">/</span>
        <Button variant="ghost" size="sm" onClick={openAssembly}>
          Mechanical
        </Button>
        {subject && (
          <span className="flex min-w-0 items-center gap-2 @max-[750.01px]:hidden">
            <span className="text-muted">/</span>
            <Tooltip cut text={subject} className="block truncate">
              {subject}
            </Tooltip>
          </span>
        )}
      </nav>
      <span className="flex-1" />
      <SaveStatus workspace={workspace} short yielding="@max-[750.01px]:hidden" />
      <Button variant="ghost" size="sm" disabled={busy} onClick={workspace.openExport}>
        <Icon name="export" width={16} height={16} aria-hidden />
        Export
      </Button>
      <Options workspace={workspace} expanded={expanded} onExpand={onExpand} />
    </header>
  )
}

/** Another project is opened once this one is closed: the choice asks about that. */
function ProjectSwitcher({ workspace: { projectId, view } }: { workspace: Workspace }) {
  // Changing the active project is blocked during running work.
  const busy = useStore(view, isBusy)
  const title = useProject(projectId).data?.name ?? 'Project'
  // Until the list is there it counts as empty. The present project then gets an option of its own
  // below, because the value of the select would otherwise match none of its options. The same
  // holds when the list has arrived without this project.
  const { data: projects = [] } = useProjects()
  return (
    <Select
      size="sm"
      className="w-auto max-w-48 min-w-0"
      aria-label="Mechanical project"
      value={projectId}
      disabled={busy}
      onChange={(event) => useUiStore.getState().setActiveProject(event.currentTarget.value)}
    >
      {!projects.some(({ id }) => id === projectId) && <option value={projectId}>{title}</option>}
      {projects.map(({ id, name }) => (
        <option key={id} value={id}>
          {name}
        </option>
      ))}
    </Select>
  )
}

function Options({ workspace, expanded, onExpand }: Props) {
  const { go, session, view } = workspace
  const hasDesigner = useStore(view, ({ designer }) => designer !== null)
  // A number, not a flag: anything above 0 counts as exploded. The menu switches between two ends
  // only, so a value of 10 goes to 0 first and the next click sets 25.
  const explode = useStore(view, (shown) => shown.explode)
  const ghost = useStore(view, (shown) => shown.ghost)
  // Without a lid the explode option stays in the menu but is disabled, whereas the two enclosure
  // options disappear when there is no designer.
  const mayExplode = useStore(view, hasLid)
  const canUndo = useStore(view, mayUndo)
  const canRedo = useStore(view, mayRedo)
  // Builds one menu button. `onClick` stands after the spread, so `rest` can add attributes but
  // not replace the action. The results are placed one by one in the markup and not as an array,
  // so they need no keys.
  const option = (label: string, run: () => void, rest: { disabled?: boolean; 'aria-pressed'?: boolean } = {}) => (
    <button type="button" {...rest} onClick={run}>
      {label}
    </button>
  )
  // Undo and redo go through the same session method; passing true makes it a redo.
  return (
    <WorkspaceMenu align="end" ariaLabel="Workspace options" label={<Icon name="more" aria-hidden />}>
      {option('Add enclosure or model', workspace.openAssembly)}
      {option('Parts & arrangement', () => go(AT_PARTS))}
      {hasDesigner && option('Generate enclosure', workspace.openEnclosure)}
      {hasDesigner && option('Save enclosure draft', workspace.saveDraft)}
      {option('Advanced CAD', () => go({ advancedOpen: true }))}
      {option(ghost ? 'Show solid surfaces' : 'See through models', () => go({ ghost: !ghost }), {
        'aria-pressed': ghost,
      })}
      {option(explode > 0 ? 'Close exploded view' : 'Explode lid', () => go({ explode: explode > 0 ? 0 : 25 }), {
        disabled: !mayExplode,
      })}
      {option('Undo assembly edit', () => session.undo(), { disabled: !canUndo })}
      {option('Redo assembly edit', () => session.undo(true), { disabled: !canRedo })}
      {option(expanded ? 'Show chat' : 'Focus CAD', () => onExpand(!expanded), { 'aria-pressed': expanded })}
    </WorkspaceMenu>
  )
}

/** Below the header: the views of the assembly, and what needs a look. */
export function ClassicViews({ workspace }: { workspace: Workspace }) {
  const { view } = workspace
  const busy = useStore(view, isBusy)
  const hasDesigner = useStore(view, ({ designer }) => designer !== null)
  // While designing, the review button is hidden and so is the switch between the views, except on
  // the connections tab. There the switch stays, so that the way back to the assembly isn't lost.
  const isCovered = useStore(view, isDesigning)
  const report = useStore(view, (shown) => shown.report)
  const tab = useStore(view, (shown) => shown.tab)
  // The count only picks the icon: 0 gives the checklist, 1 or more the warning in its colour. The
  // button can be pressed either way, also while work is running.
  const count = useStore(view, reviewCount)
  return (
    <div className="zq-mechanical-views">
      {hasDesigner && (!isCovered || tab === 'connections') && (
        <div role="group" aria-label="Mechanical views" className="zq-segment">
          <Button size="sm" aria-pressed={tab === 'assembly'} disabled={busy} onClick={workspace.openAssembly}>
            Assembly
          </Button>
          <Button size="sm" aria-pressed={tab === 'connections'} disabled={busy} onClick={workspace.openConnections}>
            Connections
          </Button>
        </div>
      )}
      {!isCovered && (
        <Button size="sm" aria-pressed={report === 'review'} onClick={workspace.openReview}>
          <Icon
            name={count > 0 ? 'warning' : 'checklist'}
            width={16}
            height={16}
            className={count > 0 ? 'text-warning' : ''}
            aria-hidden
          />
          Review updates
        </Button>
      )}
    </div>
  )
}

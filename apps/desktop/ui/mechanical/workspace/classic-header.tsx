import { useProjects } from '../../../data/accessors/projects.ts'
import { Button } from '../../kit/button.tsx'
import { Select } from '../../kit/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { CircuitLogo } from '../../kit/pictures.tsx'
import { Tooltip } from '../../kit/tooltip.tsx'
import { WorkspaceMenu } from '../../kit/workspace-menu.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { SaveStatus } from './save-status.tsx'
import type { Workspace } from './use-workspace.ts'
import { AT_PARTS } from './workspace-state.ts'

interface Props {
  workspace: Workspace
  expanded: boolean
  onExpand: (expanded: boolean) => void
}

/** In the classic layout: where one is, and what there is to do. */
export function ClassicHeader({ workspace, expanded, onExpand }: Props) {
  const { assembly, breadcrumb, openAssembly } = workspace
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
        {breadcrumb && (
          <span className="flex min-w-0 items-center gap-2 @max-[750.01px]:hidden">
            <span className="text-muted">/</span>
            <Tooltip cut text={breadcrumb} className="block truncate">
              {breadcrumb}
            </Tooltip>
          </span>
        )}
      </nav>
      <span className="flex-1" />
      <SaveStatus workspace={workspace} short yielding="@max-[750.01px]:hidden" />
      <Button variant="ghost" size="sm" disabled={assembly.busy !== ''} onClick={workspace.openExport}>
        <Icon name="export" width={16} height={16} aria-hidden />
        Export
      </Button>
      <Options workspace={workspace} expanded={expanded} onExpand={onExpand} />
    </header>
  )
}

/** Another project is opened once this one is closed: the choice asks about that. */
function ProjectSwitcher({ workspace: { projectId, title, assembly } }: { workspace: Workspace }) {
  const { data: projects = [] } = useProjects()
  return (
    <Select
      size="sm"
      className="w-auto max-w-48 min-w-0"
      aria-label="Mechanical project"
      value={projectId}
      disabled={assembly.busy !== ''}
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
  const { assembly, designer, editable, explode, ghost, go, hasLid } = workspace
  const option = (label: string, run: () => void, rest: { disabled?: boolean; 'aria-pressed'?: boolean } = {}) => (
    <button type="button" {...rest} onClick={run}>
      {label}
    </button>
  )
  return (
    <WorkspaceMenu align="end" ariaLabel="Workspace options" label={<Icon name="more" aria-hidden />}>
      {option('Add enclosure or model', workspace.openAssembly)}
      {option('Parts & arrangement', () => go(AT_PARTS))}
      {designer && option('Generate enclosure', workspace.openEnclosure)}
      {designer && option('Save enclosure draft', () => designer.controllerRef.current?.saveDraft())}
      {option('Advanced CAD', () => workspace.setAdvancedOpen(true))}
      {option(ghost ? 'Show solid surfaces' : 'See through models', () => workspace.setGhost(!ghost), {
        'aria-pressed': ghost,
      })}
      {option(explode > 0 ? 'Close exploded view' : 'Explode lid', () => workspace.setExplode(explode > 0 ? 0 : 25), {
        disabled: !hasLid,
      })}
      {option('Undo assembly edit', () => assembly.undo(), { disabled: !editable || !assembly.canUndo })}
      {option('Redo assembly edit', () => assembly.undo(true), { disabled: !editable || !assembly.canRedo })}
      {option(expanded ? 'Show chat' : 'Focus CAD', () => onExpand(!expanded), { 'aria-pressed': expanded })}
    </WorkspaceMenu>
  )
}

/** Below the header: the views of the assembly, and what needs a look. */
export function ClassicViews({ workspace }: { workspace: Workspace }) {
  const { assembly, designer, isDesigning, report, reviewCount, tab } = workspace
  const isBusy = assembly.busy !== ''
  return (
    <div className="zq-mechanical-views">
      {designer && (!isDesigning || tab === 'connections') && (
        <div role="group" aria-label="Mechanical views" className="zq-segment">
          <Button size="sm" aria-pressed={tab === 'assembly'} disabled={isBusy} onClick={workspace.openAssembly}>
            Assembly
          </Button>
          <Button size="sm" aria-pressed={tab === 'connections'} disabled={isBusy} onClick={workspace.openConnections}>
            Connections
          </Button>
        </div>
      )}
      {!isDesigning && (
        <Button size="sm" aria-pressed={report === 'review'} onClick={workspace.openReview}>
          <Icon
            name={reviewCount > 0 ? 'warning' : 'checklist'}
            width={16}
            height={16}
            className={reviewCount > 0 ? 'text-warning' : ''}
            aria-hidden
          />
          Review updates
        </Button>
      )}
    </div>
  )
}

/*
 * Draws the tools of one selected board and chooses them by the ownership state of the selection.
 * Buttons that show a view check that the project is still active, store the selection as the
 * chosen board in the UI store and then switch the tab. Opening the board goes through the
 * callback of the parent, and asking through `askAboutBoard`. When the source is unavailable, the
 * menu gives details of the source and a way to the project definition; otherwise it offers the
 * views of the PCB.
 */
import { ASSEMBLY_MANIFEST_PATH, type ProjectBoardSources } from '@orvenix/model/assembly'
import {
  type AssemblyNode,
  type AssemblySelection,
  type AssemblySelectionState,
  memberBoard,
} from '../../../data/inspections/assembly.ts'
import { AutomaticPreviewStatus } from '../../drawings/embed/automatic-preview-status.tsx'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { BoardTab } from '../../state/view-facts.ts'
import { askAboutBoard } from './asking.ts'
import { ShortName } from './short-name.tsx'

interface Props {
  boards: ProjectBoardSources
  node: AssemblyNode
  selection: AssemblySelection
  ownership: AssemblySelectionState
  /** It isn't certain what the boards are now. */
  unavailable: boolean
  onOpen: () => void
}

/** The tools of the selected board. */
export function BoardTools(props: Props) {
  const { node, selection, ownership, unavailable, onOpen } = props
  const { name } = node.instance
  // A stale selection switches off the buttons beside the name, but the menu still appears and
  // judges by the same props for itself.
  const isOff = unavailable || ownership === 'stale'
  return (
    <>
      <ShortName name={name} length={24} />
      <Button variant="ghost" size="sm" disabled={isOff} onClick={() => openView(selection, 'updates')}>
        <Icon name="checkCircle" width={16} height={16} aria-hidden />
        Review updates
      </Button>
      {ownership !== 'unavailable' && (
        <Button variant="primary" size="sm" disabled={isOff} onClick={onOpen}>
          <Icon name="pcb" width={16} height={16} aria-hidden />
          Open board
        </Button>
      )}
      <Button
        variant="ghost"
        size="sm"
        disabled={isOff}
        onClick={() => askAboutBoard(selection, name, ownership === 'owned')}
      >
        <Icon name="sparkles" width={16} height={16} aria-hidden />
        {ownership === 'unavailable' ? 'Resolve source' : 'Ask'}
      </Button>
      <MoreTools key={selection.instanceId} {...props} />
      {ownership === 'stale' && <span className="px-2 text-sm text-warning">Project changed · select again</span>}
    </>
  )
}

/** Shows a view of the board, which the view finds as the chosen one. */
function openView(selection: AssemblySelection, view: BoardTab): void {
  // The store is shared, so without this check a board of a project that is no longer active would
  // become the chosen one.
  if (!isActiveProject(selection.projectId)) return
  const { setAssemblyBoard, setBoardTab } = useUiStore.getState()
  // The board goes in before the tab, so whatever reacts to the new tab already finds this board.
  setAssemblyBoard(selection)
  setBoardTab(view)
}

/**
 * `BoardTools` keys this by the instance, so selecting another board mounts a new menu and nothing
 * inside it carries over from the previous one.
 */
function MoreTools({ boards, node, selection, ownership, unavailable }: Props) {
  const { sourceId, manifestSha256, projectId } = selection
  // The selected board counts too. With boards of the sources A, A and B, selecting an A gives 2
  // and shows the caption; selecting B gives 1, so `shared` is false and nothing appears. Without
  // an assembly the count is 0.
  const sharing = boards.assembly?.instances.filter((instance) => instance.sourceId === sourceId).length ?? 0
  const shared = sharing > 1 && <p className="zq-menu-caption">Shared design · {sharing} boards</p>
  const { source } = node
  // The button for the definition also needs the manifest hash of the selection to equal that of
  // the boards now. `source` may be undefined here: a general sentence then stands in for its
  // reason, and the details are left out.
  if (ownership === 'unavailable') {
    const openDefinition = () => {
      if (isActiveProject(projectId)) useUiStore.getState().openProjectFile(ASSEMBLY_MANIFEST_PATH)
    }
    return (
      <WorkspaceMenu
        align="end"
        label={
          <>
            Source details
            <Icon name="chevronDown" width={14} height={14} aria-hidden />
          </>
        }
      >
        <p className="px-2.5 pt-1.5 font-medium">{node.instance.name}</p>
        <p className="px-2.5 pb-1.5 text-sm text-muted">
          {source?.reason ?? 'Resolve this source before opening its PCB'}
        </p>
        <button
          type="button"
          disabled={unavailable || manifestSha256 !== boards.manifestSha256}
          onClick={openDefinition}
        >
          <Icon name="folderOpen" width={16} height={16} aria-hidden />
          Open project definition
        </button>
        {source && <SourceDetails {...source} />}
        {shared}
      </WorkspaceMenu>
    )
  }
  // A stale selection gets here too: it keeps the PCB checks in sight but disabled, and loses the
  // 3D model and the preview status.
  const isOwned = ownership === 'owned'
  return (
    <WorkspaceMenu
      align="end"
      ariaLabel="More board actions"
      label={<Icon name="moreVertical" width={16} height={16} aria-hidden />}
    >
      <button type="button" disabled={unavailable || !isOwned} onClick={() => openView(selection, 'drc')}>
        PCB checks
      </button>
      {isOwned && (
        <button type="button" disabled={unavailable} onClick={() => openView(selection, '3d')}>
          3D model
        </button>
      )}
      {isOwned && (
        // Also while the menu is closed: the drawing of the selected board follows its file.
        <div className="px-2.5 py-1.5">
          <AutomaticPreviewStatus kind="pcb" board={memberBoard(boards, selection)} enabled={!unavailable} />
        </div>
      )}
      {shared}
    </WorkspaceMenu>
  )
}

/**
 * The caller spreads the source entry of the node, so `source` here is the description nested
 * within it. Provenance may be missing, as may each of its three values; those are skipped.
 */
function SourceDetails({ source }: NonNullable<AssemblyNode['source']>) {
  const { provenance } = source
  return (
    <dl className="px-2.5 py-1.5 text-sm wrap-anywhere select-text [&>dd]:mb-1.5 [&>dt]:text-muted">
      <dt>Source ID</dt>
      <dd className="zq-ref">{source.id}</dd>
      {source.location === 'project' && (
        <>
          <dt>Project folder</dt>
          <dd className="zq-ref">{source.directory}</dd>
        </>
      )}
      {provenance && (
        <>
          <dt>Declared origin · unverified</dt>
          {[provenance.repository, provenance.ref, provenance.path].map(
            (value) =>
              value && (
                <dd key={value} className="zq-ref">
                  {value}
                </dd>
              ),
          )}
        </>
      )}
    </dl>
  )
}

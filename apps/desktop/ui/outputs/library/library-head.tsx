/*
 * Draws the head of the outputs page: refresh, the review filter, the trash, and the ways to make
 * new outputs. What is enabled follows from the board sources: until they are known for certain,
 * neither rendering nor the board model and video screens can be started from here. Clicks change
 * the Library's filter, call back to the page or, in CreateMenu, switch tabs in the UI store.
 * Rendering and switching tabs first check that this project is still the active one.
 */
import { certain } from '../../../data/accessors/certain.ts'
import { Button } from '../../kit/button.tsx'
import { CanvasToolButton } from '../../kit/bars/canvas-tool-button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { PageHead } from '../../kit/page-head.tsx'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { Library } from './use-library.ts'

interface Props {
  projectId: string
  library: Library
  refresh: { busy: boolean; run: () => Promise<void> }
  onRender: () => void
  onTrash: () => void
}

export function LibraryHead({ projectId, library, refresh, onRender, onTrash }: Props) {
  // The review button stays while its filter is on, even when needsReview falls to 0; otherwise
  // the user could not turn the filter off where it was turned on.
  const { boards, isAssembly, hasPcb, filter, needsReview } = library
  // Not knowing the sources differs from knowing that there is no board: only the second may lead
  // to the hint that a PCB is missing.
  const ready = certain(boards) !== undefined
  return (
    <PageHead title="Saved outputs" text="Images, videos, models and manufacturing files from this project.">
      <CanvasToolButton
        icon="refresh"
        label={refresh.busy ? 'Refreshing outputs…' : 'Refresh outputs'}
        disabled={refresh.busy}
        onClick={() => void refresh.run()}
      />
      {(needsReview > 0 || filter.reviewOnly) && (
        <Button
          variant="ghost"
          size="sm"
          className="text-warning"
          aria-pressed={filter.reviewOnly}
          data-testid="outputs-need-review"
          onClick={() => {
            library.setFilter({ reviewOnly: !filter.reviewOnly })
            library.setError(null)
          }}
        >
          <Icon name="warning" width={16} height={16} aria-hidden />
          {filter.reviewOnly ? 'Needs review only' : 'Needs review'} · {needsReview}
          <Icon name={filter.reviewOnly ? 'check' : 'filter'} width={14} height={14} aria-hidden />
          <span className="max-[1100px]:sr-only">{filter.reviewOnly ? 'Filter on' : 'Filter'}</span>
        </Button>
      )}
      <Button variant="ghost" size="sm" data-testid="output-trash-open" onClick={onTrash}>
        <Icon name="trash" width={16} height={16} aria-hidden />
        <span className="max-[1100px]:sr-only">Trash</span>
      </Button>
      <CreateMenu projectId={projectId} library={library} ready={ready} />
      <Button
        variant="primary"
        size="sm"
        disabled={!ready || (!isAssembly && !hasPcb)}
        data-testid="render-board-image"
        onClick={() => isActiveProject(projectId) && onRender()}
      >
        <Icon name="image" width={16} height={16} aria-hidden />
        Render board image
      </Button>
    </PageHead>
  )
}

interface MenuProps {
  projectId: string
  library: Library
  ready: boolean
}

/** Leads to the screens where other outputs are made. */
function CreateMenu({ projectId, library: { project, boards, isAssembly, hasPcb }, ready }: MenuProps) {
  // Not the opposite of canMake: before the sources are known both are false, so the buttons are
  // disabled without claiming that a PCB is missing. Once ready, a single board without a PCB
  // gives lacksPcb true and canMake false.
  const lacksPcb = ready && !isAssembly && !hasPcb
  // An assembly is enough by itself; a single board needs its PCB and also a project that is known
  // for certain.
  const canMake = ready && (isAssembly || (hasPcb && certain(project) !== undefined))
  // Makes a click handler. The active project and the store are read at the click and not when the
  // menu was drawn, so a menu still showing another project does not switch tabs in the one that
  // is now open.
  const go = (act: (ui: ReturnType<typeof useUiStore.getState>) => void) => () => {
    if (isActiveProject(projectId)) act(useUiStore.getState())
  }
  return (
    <WorkspaceMenu
      align="end"
      label={
        <>
          <Icon name="plus" width={16} height={16} aria-hidden />
          Create output
          <Icon name="chevronDown" width={14} height={14} aria-hidden />
        </>
      }
    >
      {!ready && (
        <p className="zq-menu-caption">
          {boards.isError ? 'Board sources could not be checked.' : 'Checking board sources…'}
        </p>
      )}
      {boards.isError && (
        <button type="button" onClick={() => void boards.refetch()}>
          Retry source check
        </button>
      )}
      {lacksPcb && (
        <>
          <p className="zq-menu-caption">Add a saved PCB in Board to create images, models or videos.</p>
          <button type="button" onClick={go((ui) => ui.setBoardTab('pcb'))}>
            Open Board
          </button>
        </>
      )}
      <Tooltip text={lacksPcb ? 'Add a saved PCB first' : undefined}>
        <button type="button" disabled={!canMake} onClick={go((ui) => ui.setBoardTab('3d'))}>
          Open board model
        </button>
      </Tooltip>
      <button type="button" disabled={!canMake} onClick={go((ui) => ui.setWorkspaceTab('3d'))}>
        Make video…
      </button>
      <button type="button" onClick={go((ui) => ui.setWorkspaceTab('files'))}>
        Export files…
      </button>
    </WorkspaceMenu>
  )
}

/*
 * Draws a menu with a way back to all boards and one row for each instance of the assembly. A row
 * is enabled only if a selection can be captured for it and counts as owned by the given data.
 * What is passed to onChoose is that captured selection, not the bare id. Clicks ask the UI store
 * afresh whether the project is still the active one, and do nothing if it isn't.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import {
  type AssemblySelection,
  assemblySelectionState,
  captureAssemblySelection,
} from '../../data/inspections/assembly.ts'
import { useUiStore } from '../state/ui-store.ts'
import { Icon } from '../kit/icon.tsx'
import { WorkspaceMenu } from '../kit/popups/workspace-menu.tsx'
import { Tooltip } from '../kit/popups/tooltip.tsx'

interface Props {
  projectId: string
  /** The boards of an assembly. */
  data: ProjectBoardSources
  /**
   * With null or undefined no row is marked as current, and the menu's label reads "Choose board".
   */
  selection: AssemblySelection | null | undefined
  /** The board is being changed. */
  disabled?: boolean
  onChoose: (selection: AssemblySelection) => void
  onBack: () => void
}

/** Leads from one member board of a project to another. */
export function AssemblyBoardPicker({ projectId, data, selection, disabled = false, onChoose, onBack }: Props) {
  // Without an assembly the list is empty and only the way back remains.
  const instances = data.assembly?.instances ?? []
  // Stays undefined if the selected instance is no longer in the data, and the label then falls
  // back as if nothing were selected.
  const chosen = instances.find(({ id }) => id === selection?.instanceId)
  /** The project may have been closed while its menu was still open. */
  const mayAct = () => !disabled && useUiStore.getState().activeProjectId === projectId
  return (
    <WorkspaceMenu
      className="zq-assembly-board-picker"
      label={
        <>
          <span aria-label="Switch board">{chosen?.name ?? 'Choose board'}</span>
          <Icon name="chevronDown" width={16} height={16} aria-hidden />
        </>
      }
    >
      <button type="button" disabled={disabled} onClick={() => mayAct() && onBack()}>
        ← All boards
      </button>
      <div className="zq-menu-divider" />
      <p className="zq-menu-caption">Switch board</p>
      {instances.map(({ id, name }) => {
        // Captured while the row is drawn, so a click hands over the selection that belongs to the
        // data on show. Null makes the row unavailable.
        const captured = captureAssemblySelection(data, id)
        // A function because it is asked twice: here for the look of the row, and again at the
        // click before the selection is handed over.
        const isOwned = () => captured !== null && assemblySelectionState(data, captured) === 'owned'
        const available = isOwned()
        const current = id === selection?.instanceId
        return (
          <Tooltip
            key={id}
            className="flex"
            text={available ? undefined : 'Source unavailable; resolve it from the project overview'}
          >
            <button
              type="button"
              className="zq-menu-item"
              aria-current={current || undefined}
              disabled={disabled || !available || current}
              onClick={() => captured && mayAct() && isOwned() && onChoose(captured)}
            >
              <span className="min-w-0 flex-1">
                <span className="block truncate">{name}</span>
                {!available && <small className="zq-hint block">Source unavailable</small>}
              </span>
              {current && <Icon name="check" width={15} height={15} aria-hidden />}
            </button>
          </Tooltip>
        )
      })}
      {disabled && <p className="zq-menu-caption">Finish the current board operation before switching.</p>}
    </WorkspaceMenu>
  )
}

/*
 * Describes the mechanical view to the assistant and drafts a question about it. The description
 * is built from a snapshot of the view store at the moment of asking, so later edits don't reach
 * it. A surface that has the focus goes before the assembly's own.
 */
import { askAboutSurface, focusedSurface } from '../../state/assistant.ts'
import { type AssistantSurface, useUiStore } from '../../state/ui-store.ts'
import { reviewWarnings } from '../assembly/case-status.ts'
import { currentModel, type MechanicalView, projectSaveState } from './mechanical-view.ts'
import type { Workspace } from './workspace.ts'

/**
 * The warnings are cut to this many from the front of the list: of 15, the last three aren't sent.
 */
const WARNINGS = 12

const INSTRUCTION =
  'Use the current saved sources and named model paths. Original PCB/import files are preserved; assembly transforms and an unapplied preview do not establish physical fit or manufacturability. Explain the next visible action; inspect before proposing edits.'

const QUESTION =
  'Help me with this mechanical view. Explain what is selected, what needs review, and the next useful action. Inspect the saved sources before proposing changes.'

/** What the assistant is told of the assembly on show. */
export function assemblySurface(projectId: string, view: MechanicalView): AssistantSurface {
  const { tab, panel, listed, assembly } = view
  const { busy, confirmedScales, status } = assembly
  const current = currentModel(view)
  // JSON leaves out keys that are undefined, so an empty `busy` sends no key at all. Units count
  // as confirmed only for the very scale that was confirmed: after confirming 25.4, a change to 1
  // makes `unitsConfirmed` false.
  return {
    projectId,
    label: `Mechanical / ${tab === 'connections' ? 'Connections' : (current?.name ?? 'Assembly')}`,
    priority: 15,
    details: JSON.stringify({
      task: panel,
      selectedModel: current && {
        name: current.name,
        path: current.path,
        kind: current.kind,
        position: current.position,
        rotation: current.rotation,
        scale: current.scale,
        unitsConfirmed: confirmedScales[current.id] === current.scale,
      },
      saveState: projectSaveState(view),
      preview: false,
      busy: busy || undefined,
      boardModels: listed.flatMap(({ kind, name, path }) => (kind === 'board' ? { name, path } : [])),
      warnings: reviewWarnings(status).slice(0, WARNINGS),
      instruction: INSTRUCTION,
    }),
  }
}

/** Drafts a question about the screen in front, or about the assembly when none tells of itself. */
export const askMechanical = ({ projectId, view }: Workspace): void =>
  askAboutSurface(focusedSurface(useUiStore.getState()) ?? assemblySurface(projectId, view.getState()), QUESTION)

import { type ComponentType, type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import type { CadRuntimeState } from '../../../bridge/contract/channels.ts'
import type { EnclosureDesignerProps } from '../../enclosure/embed/designer.ts'
import { Button, IconButton } from '../../kit/button.tsx'
import { Dialog } from '../../kit/dialog.tsx'
import { EmptyState } from '../../kit/empty-state.tsx'
import { useFileDrop } from '../../kit/file-drop.ts'
import { focusIfLost } from '../../kit/focus.ts'
import { Icon } from '../../kit/icon.tsx'
import { takesText, userIsTyping } from '../../kit/keys.ts'
import { Spinner } from '../../kit/marks.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { BOARD_ENVELOPE } from '../assembly/assembly-items.ts'
import { IMPORT_TYPES, importModel, type ImportTarget, retryStepPreview } from '../assembly/import-model.ts'
import { AddEntry, DropHint } from './add-entry.tsx'
import { askMechanical, assemblySurface } from './assistant.ts'
import { generateDetailedBoard } from './case-actions.ts'
import { ClassicHeader, ClassicViews } from './classic-header.tsx'
import { FormatsDialog } from './formats-dialog.tsx'
import { ImportToolbar } from './import-toolbar.tsx'
import './mechanical.css'
import { PartsPanel } from './parts-panel.tsx'
import { ExportPanel, ReviewPanel } from './reports.tsx'
import { SelectionCard } from './selection-card.tsx'
import { HelpLine, StageTools, ViewTools } from './stage-tools.tsx'
import { TaskTools } from './task-tools.tsx'
import { useWorkspace, type Workspace } from './use-workspace.ts'
import { AT_PARTS } from './workspace-state.ts'

interface Props {
  projectId: string
  /** What the "Advanced CAD" dialog shows. */
  advanced: ReactNode
  /** For the enclosure designer. */
  cadRuntime: CadRuntimeState | null
  /** Makes cases for the project's boards. Without one the assembly stands alone. */
  designer?: ComponentType<EnclosureDesignerProps>
}

/** The project's board, its case and other models, arranged in one 3D scene. */
export function MechanicalWorkspace({ projectId, advanced, cadRuntime, designer: Designer }: Props) {
  const workspace = useWorkspace({ projectId, Designer })
  const { assembly, canvas, current, designer, editable, go, isDesigning, report, shown } = workspace
  const { busy, error, loaded, session, sources, stepRetry } = assembly
  const rootRef = useRef<HTMLElement>(null)
  const chooserRef = useRef<HTMLInputElement>(null)
  const [formatsOpen, setFormatsOpen] = useState(false)
  const [expanded, setExpanded] = useExpanded()
  useAssistantSurface(isDesigning ? null : assemblySurface(workspace))
  /** A field that was confirmed, or a button that has gone, leaves the keys to the assembly. */
  const keepKeys = () => focusIfLost(() => rootRef.current)
  useEffect(keepKeys, [editable, current?.id])

  const importTarget: ImportTarget = {
    session,
    onImported: (id) => {
      go({ ...AT_PARTS, selected: id, mode: 'translate', report: null })
      if (!userIsTyping()) rootRef.current?.focus({ preventScroll: true }) // the next keys are for the new model
    },
  }
  const addFile = (file: File | undefined) => file && void importModel(importTarget, file)
  const drop = useFileDrop(([file]) => addFile(file), isDesigning || !editable)
  const chooseFile = () => chooserRef.current?.click()
  const hasModels = sources.length > 0

  return (
    <section
      ref={rootRef}
      aria-label="Mechanical workspace"
      data-testid="mechanical-workspace"
      data-canvas={canvas}
      data-enclosure-design={isDesigning}
      data-add-entry={shown.addEntry}
      data-import-selected={shown.isImport}
      data-expanded={expanded}
      tabIndex={-1}
      className="zq-mechanical"
      onKeyDown={(event) => handleKey(event, workspace)}
      onBlur={({ relatedTarget }) => relatedTarget === null && keepKeys()}
      {...drop.props}
    >
      {canvas ? (
        <TaskTools workspace={workspace} onAsk={() => askMechanical(workspace)} />
      ) : (
        <ClassicHeader workspace={workspace} expanded={expanded} onExpand={setExpanded} />
      )}
      <div className="zq-mechanical-body">
        <div ref={workspace.setStage} className="zq-mechanical-stage" inert={isDesigning} />
        {designer && (
          <designer.Component
            key={projectId}
            projectId={projectId}
            active={isDesigning}
            cadRuntime={cadRuntime}
            controllerRef={designer.controllerRef}
            {...designer.callbacks}
          />
        )}
        <div ref={workspace.setFrame} className="zq-mechanical-frame">
          {!canvas && <ClassicViews workspace={workspace} />}
          {!isDesigning && (
            <>
              {!hasModels && loaded && !error && !busy && (
                <NoModels addEntry={shown.addEntry} onImport={chooseFile} disabled={!editable} />
              )}
              {hasModels && !shown.addEntry && <ViewTools workspace={workspace} />}
              {shown.addEntry && (
                <AddEntry workspace={workspace} onImport={chooseFile} onFormats={() => setFormatsOpen(true)} />
              )}
              {shown.addEntry && hasModels && <DropHint disabled={!editable} onClick={chooseFile} />}
              {shown.left && <PartsPanel workspace={workspace} onImport={chooseFile} />}
              {current && shown.isImport && <ImportToolbar workspace={workspace} item={current} />}
              {current && !shown.isImport && <SelectionCard workspace={workspace} item={current} />}
              {report === 'review' && <ReviewPanel workspace={workspace} />}
              {report === 'export' && <ExportPanel workspace={workspace} />}
              {shown.isImport && <ImportNotes />}
              <StageTools workspace={workspace} />
              <HelpLine workspace={workspace} />
              <EnvelopeNote workspace={workspace} />
            </>
          )}
          {busy && (
            <p role="status" className="zq-mechanical-busy zq-float">
              <Spinner aria-hidden />
              {busy}
            </p>
          )}
          {error && (
            <div className="zq-mechanical-error zq-float">
              <Icon name="warning" width={16} height={16} className="flex-none text-danger" aria-hidden />
              <p role="alert" className="min-w-0 flex-1 wrap-anywhere whitespace-pre-line">
                {error}
              </p>
              {stepRetry && (
                <Button size="sm" disabled={busy !== ''} onClick={() => void retryStepPreview(importTarget)}>
                  Retry STEP
                </Button>
              )}
              <IconButton title="Dismiss error" size="sm" onClick={assembly.clearError}>
                <Icon name="close" width={16} height={16} aria-hidden />
              </IconButton>
            </div>
          )}
        </div>
      </div>
      <input
        ref={chooserRef}
        type="file"
        hidden
        accept={IMPORT_TYPES}
        disabled={!editable}
        onChange={({ currentTarget }) => {
          const file = currentTarget.files?.[0]
          currentTarget.value = '' // the same file can be chosen again
          addFile(file)
        }}
      />
      <FormatsDialog
        open={formatsOpen}
        onClose={() => setFormatsOpen(false)}
        onSetUp={() => {
          setFormatsOpen(false)
          workspace.setAdvancedOpen(true)
        }}
      />
      <Dialog
        open={workspace.advancedOpen}
        title="Advanced CAD"
        className="w-[1200px]"
        bare
        onClose={() => workspace.setAdvancedOpen(false)}
      >
        {advanced}
      </Dialog>
    </section>
  )
}

/** Keys of the assembly. Those of fields and dialogs are their own. */
function handleKey(event: KeyboardEvent<HTMLElement>, { assembly, closeSelection, editable, go, scene }: Workspace) {
  const { key, target, currentTarget, ctrlKey, metaKey, altKey, shiftKey } = event
  if (!currentTarget.contains(target as Node) || takesText(target)) return
  const isCommand = ctrlKey || metaKey
  const letter = key.toLowerCase()
  if (key === 'Escape') {
    closeSelection()
    go({ report: null })
  } else if (letter === 'f' && !isCommand && !altKey) scene?.fit()
  else if (letter === 'z' && isCommand && editable) assembly.undo(shiftKey)
  else return
  event.preventDefault()
  event.stopPropagation()
}

/** Whether the workspace covers the chat. It makes room again with the board panel. */
function useExpanded() {
  const [expanded, setExpanded] = useState(false)
  const isShown = useUiStore((ui) => ui.boardOpen && !ui.activeOpenSourceId && !ui.inventoryOpen)
  if (expanded && !isShown) setExpanded(false)
  return [expanded, setExpanded] as const
}

function NoModels({ addEntry, disabled, onImport }: { addEntry: boolean; disabled: boolean; onImport: () => void }) {
  if (addEntry) {
    return (
      <div className="zq-mechanical-empty @max-[480.01px]:hidden">
        <EmptyState icon="cube">
          Drop a model
          <br />
          onto the canvas
        </EmptyState>
      </div>
    )
  }
  return (
    <div className="zq-mechanical-empty">
      <EmptyState
        icon="cube"
        title="Your mechanical workspace"
        action={
          <Button variant="primary" disabled={disabled} onClick={onImport}>
            Import 3D model
          </Button>
        }
      >
        Import a model or open a project with a PCB to start assembling.
      </EmptyState>
    </div>
  )
}

const ImportNotes = () => (
  <p className="zq-mechanical-notes zq-hint">
    Imported mesh · original preserved
    <span className="flex items-center gap-1 text-warning">
      <Icon name="warning" width={14} height={14} aria-hidden />
      Fit not checked
    </span>
  </p>
)

/** Says that the board is drawn from its measures as long as it has no model. */
function EnvelopeNote({ workspace: { assembly } }: { workspace: Workspace }) {
  const { busy, items, loaded, session, status } = assembly
  if (status.board?.pcbRevision || !items.some(({ path }) => path === BOARD_ENVELOPE)) return null
  return (
    <p className="zq-mechanical-notes zq-hint @max-[480.01px]:hidden">
      PCB envelope · estimated parts
      <Button
        variant="ghost"
        size="sm"
        disabled={!loaded || busy !== ''}
        onClick={() => void generateDetailedBoard(session)}
      >
        Load detailed PCB
      </Button>
    </p>
  )
}

/*
 * Puts together the stage, the optional designer, the panels over the stage, the foot, the file
 * chooser and the dialogs. The object from `useWorkspace` carries the store, the session and the
 * actions to these parts; what to show is selected from its view, and `go` changes it. Picked and
 * dropped files meet in `addFile`, which imports the first one and then selects the new model.
 * Shortcuts are handled on the section itself, so much of the remaining code keeps the focus
 * inside it.
 */
import { type ComponentType, type ReactNode, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { CadRuntimeState } from '../../../bridge/contract/channels.ts'
import type { EnclosureDesignerProps } from '../../enclosure/embed/designer.ts'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { FileChooser } from '../../kit/fields/file-chooser.tsx'
import { useFileDrop } from '../../kit/fields/file-drop.ts'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { userIsTyping } from '../../kit/focus/keys.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { IMPORT_TYPES, importModel, type ImportTarget, retryStepPreview } from '../assembly/import-model.ts'
import { AddEntry, DropHint, NoModels } from './add-entry.tsx'
import { askMechanical } from './assistant.ts'
import { ClassicHeader, ClassicViews } from './classic-header.tsx'
import { Foot } from './foot.tsx'
import { FormatsDialog } from './formats-dialog.tsx'
import { ImportToolbar } from './import-toolbar.tsx'
import { currentModel, isBusy, isDesigning, isEditable, panelsOver } from './mechanical-view.ts'
import './mechanical.css'
import { PartsPanel } from './parts-panel.tsx'
import { ExportPanel, ReviewPanel } from './reports.tsx'
import { SelectionCard } from './selection-card.tsx'
import { Stage } from './stage.tsx'
import { ViewTools } from './stage-tools.tsx'
import { TaskTools } from './task-tools.tsx'
import { useExpanded } from './use-expanded.ts'
import { useWorkspace } from './use-workspace.ts'
import { handleKey } from './workspace-keys.ts'
import { AT_PARTS } from './workspace-state.ts'
import type { Workspace } from './workspace.ts'

interface Props {
  /**
   * Also the designer's React key: another project mounts it afresh instead of keeping the last
   * project's state.
   */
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
  const workspace = useWorkspace(projectId, Designer !== undefined)
  const { go, scene, session, view } = workspace
  const canvas = useUiStore((ui) => ui.canvasMode)
  // The designer stays mounted when this is false and learns it through `active`, so it can go on
  // lending its boards. It is the panels over the stage that come and go.
  const designing = useStore(view, isDesigning)
  const editable = useStore(view, isEditable)
  // The panels come as an object. `useShallow` compares its fields, so an equal answer doesn't
  // render the whole workspace.
  const shown = useStore(view, useShallow(panelsOver))
  const report = useStore(view, (state) => state.report)
  // Just the id: a selected model that moves keeps it, so the move alone causes no render through
  // this line.
  const selected = useStore(view, (state) => currentModel(state)?.id)
  const hasModels = useStore(view, ({ assembly }) => assembly.sources.length > 0)
  // An empty list says nothing before loading is done or after it failed, so the invitation to add
  // a first model waits for this.
  const isIdle = useStore(view, (state) => state.assembly.loaded && !state.assembly.error && !isBusy(state))
  const advancedOpen = useStore(view, (state) => state.advancedOpen)
  // State and not a ref, because Stage needs the element: it is null in the first render, and
  // setting it renders Stage again with the real one.
  const [frame, setFrame] = useState<HTMLElement | null>(null)
  const rootRef = useRef<HTMLElement>(null)
  const chooserRef = useRef<HTMLInputElement>(null)
  const [formatsOpen, setFormatsOpen] = useState(false)
  const [expanded, setExpanded] = useExpanded()
  /** A field that was confirmed, or a button that has gone, leaves the keys to the assembly. */
  const keepKeys = () => focusIfLost(() => rootRef.current)
  // `editable` turns false while the assembly is busy, which disables controls that may have the
  // focus, and a new selection swaps the panel they are in. Both can drop the focus, so both run
  // this.
  useEffect(keepKeys, [editable, selected])

  // Fits the view again after the layout has changed between normal and expanded. It also runs on
  // mount, when there may be no scene yet.
  useEffect(() => scene()?.fit(), [scene, expanded])

  // Given both to a new import and to the retry of a STEP preview, so the two work with the same
  // session and the same follow-up.
  const importTarget: ImportTarget = {
    session,
    onImported: (id) => {
      // One call changes panel, selection, mode and report together. The spread comes first, so
      // the fields after it win over those of `AT_PARTS`.
      go({ ...AT_PARTS, selected: id, mode: 'translate', report: null })
      if (!userIsTyping()) rootRef.current?.focus({ preventScroll: true }) // the next keys are for the new model
    },
  }
  // An empty pick gives undefined and does nothing. Of several files only the first is taken, by
  // the callers' destructuring.
  const addFile = (file: File | undefined) => file && void importModel(importTarget, file)
  // Dropping is off while designing and whenever the assembly can't be edited: not loaded, busy,
  // or with the lid lifted.
  const drop = useFileDrop(([file]) => addFile(file), designing || !editable)
  const chooseFile = () => chooserRef.current?.click()

  return (
    <section
      ref={rootRef}
      aria-label="Mechanical workspace"
      data-testid="mechanical-workspace"
      data-canvas={canvas}
      data-enclosure-design={designing}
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
        <Stage workspace={workspace} frame={frame} />
        {Designer && (
          <Designer
            key={projectId}
            projectId={projectId}
            active={designing}
            cadRuntime={cadRuntime}
            {...workspace.designerProps}
          />
        )}
        <div ref={setFrame} className="zq-mechanical-frame">
          {!canvas && <ClassicViews workspace={workspace} />}
          {!designing && (
            <>
              {!hasModels && isIdle && (
                <NoModels workspace={workspace} addEntry={shown.addEntry} onImport={chooseFile} disabled={!editable} />
              )}
              {hasModels && !shown.addEntry && <ViewTools workspace={workspace} />}
              {shown.addEntry && (
                <AddEntry workspace={workspace} onImport={chooseFile} onFormats={() => setFormatsOpen(true)} />
              )}
              {shown.addEntry && hasModels && <DropHint disabled={!editable} onClick={chooseFile} />}
              {shown.left && <PartsPanel workspace={workspace} onImport={chooseFile} />}
              <SelectedModel workspace={workspace} />
              {report === 'review' && <ReviewPanel workspace={workspace} />}
              {report === 'export' && <ExportPanel workspace={workspace} />}
            </>
          )}
          <Foot workspace={workspace} onRetryStep={() => void retryStepPreview(importTarget)} />
        </div>
      </div>
      <FileChooser ref={chooserRef} accept={IMPORT_TYPES} disabled={!editable} onFiles={([file]) => addFile(file)} />
      <FormatsDialog
        open={formatsOpen}
        onClose={() => setFormatsOpen(false)}
        onSetUp={() => {
          // Closes this dialog before the CAD dialog opens, so the two aren't stacked.
          setFormatsOpen(false)
          go({ advancedOpen: true })
        }}
      />
      <Dialog
        open={advancedOpen}
        title="Advanced CAD"
        className="w-[1200px]"
        bare
        onClose={() => go({ advancedOpen: false })}
      >
        {advanced}
      </Dialog>
    </section>
  )
}

/**
 * Selects the whole item here and not in the parent, so a change to the selected model renders
 * just its own tools. Imports get the toolbar with units; other kinds, such as a board or a lid,
 * get the card.
 */
function SelectedModel({ workspace }: { workspace: Workspace }) {
  const current = useStore(workspace.view, currentModel)
  if (!current) return null
  return current.kind === 'import' ? (
    <ImportToolbar workspace={workspace} item={current} />
  ) : (
    <SelectionCard workspace={workspace} item={current} />
  )
}

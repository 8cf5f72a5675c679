import { type ComponentType, type ReactNode, useEffect, useRef, useState } from 'react'
import type { CadRuntimeState } from '../../../bridge/contract/channels.ts'
import type { EnclosureDesignerProps } from '../../enclosure/embed/designer.ts'
import { Dialog } from '../../kit/dialog.tsx'
import { useFileDrop } from '../../kit/file-drop.ts'
import { focusIfLost } from '../../kit/focus.ts'
import { userIsTyping } from '../../kit/keys.ts'
import { useAssistantSurface } from '../../state/assistant.ts'
import { IMPORT_TYPES, importModel, type ImportTarget, retryStepPreview } from '../assembly/import-model.ts'
import { AddEntry, DropHint, NoModels } from './add-entry.tsx'
import { askMechanical, assemblySurface } from './assistant.ts'
import { ClassicHeader, ClassicViews } from './classic-header.tsx'
import { Foot } from './foot.tsx'
import { FormatsDialog } from './formats-dialog.tsx'
import { ImportToolbar } from './import-toolbar.tsx'
import './mechanical.css'
import { PartsPanel } from './parts-panel.tsx'
import { ExportPanel, ReviewPanel } from './reports.tsx'
import { SelectionCard } from './selection-card.tsx'
import { ViewTools } from './stage-tools.tsx'
import { TaskTools } from './task-tools.tsx'
import { useExpanded } from './use-expanded.ts'
import { useWorkspace } from './use-workspace.ts'
import { handleKey } from './workspace-keys.ts'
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
  const { busy, error, loaded, session, sources } = assembly
  const rootRef = useRef<HTMLElement>(null)
  const chooserRef = useRef<HTMLInputElement>(null)
  const [formatsOpen, setFormatsOpen] = useState(false)
  const [expanded, setExpanded] = useExpanded()
  useAssistantSurface(isDesigning ? null : assemblySurface(workspace))
  /** A field that was confirmed, or a button that has gone, leaves the keys to the assembly. */
  const keepKeys = () => focusIfLost(() => rootRef.current)
  useEffect(keepKeys, [editable, current?.id])

  const { scene } = workspace
  useEffect(() => scene?.fit(), [scene, expanded])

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
                <NoModels projectId={projectId} addEntry={shown.addEntry} onImport={chooseFile} disabled={!editable} />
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
            </>
          )}
          <Foot workspace={workspace} onRetryStep={() => void retryStepPreview(importTarget)} />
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

/*
 * Ties one designer to the life of a React component. The designer holds the state; effects feed
 * it with project files, PCB models and the CAD runtime, and carry its state out to the callbacks,
 * the controller ref and the assistant. The boards in its state in turn decide which models are
 * loaded, and these go back into it.
 */
import { useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { useMechanicalCore } from '../../../data/accessors/mechanical.ts'
import { useProject } from '../../../data/accessors/projects.ts'
import { type PcbModels, usePcbModels } from '../../mechanical/models/pcb-models.ts'
import { useAssistantSurface } from '../../state/assistant.ts'
import type { EnclosureDesignerProps } from '../embed/designer.ts'
import { enclosureSurface } from './assistant.ts'
import { createEnclosureDesigner, type EnclosureDesigner } from './designer.ts'
import { mountingBoards } from './designer-state.ts'
import { controllerOf, reportTo } from './designer-reports.ts'
import { ProjectFiles } from './project-files.ts'

/** The designer of a project for as long as the workspace shows it, with everything that the workspace hears of it. */
export function useEnclosureDesigner(props: EnclosureDesignerProps): {
  designer: EnclosureDesigner
  models: PcbModels
} {
  const { projectId, active, controllerRef } = props
  const core = useMechanicalCore()
  // Made at the first render only, so it keeps its state through later ones. Another project needs
  // the component to be mounted anew.
  const [designer] = useState(() => createEnclosureDesigner({ core, projectId }))
  // What `open` returns closes the designer again, and serves as the cleanup.
  useEffect(() => designer.open(), [designer])

  const { onStatusChange, onContextChange, onReviewCountChange } = props
  const { onConnectionsChange, onHistoryChange, onViewChange } = props
  // The callbacks are listed one by one, because the props object itself can be a new one at each
  // render.
  useEffect(
    () =>
      reportTo(designer, {
        onStatusChange,
        onContextChange,
        onReviewCountChange,
        onConnectionsChange,
        onHistoryChange,
        onViewChange,
      }),
    [
      designer,
      onStatusChange,
      onContextChange,
      onReviewCountChange,
      onConnectionsChange,
      onHistoryChange,
      onViewChange,
    ],
  )
  useEffect(() => {
    controllerRef.current = controllerOf(designer)
    return () => {
      controllerRef.current = null
    }
  }, [designer, controllerRef])

  const state = useStore(designer.view)
  const [files] = useState(() => new ProjectFiles(designer))
  // Not read by the effect below, but one of its dependencies: `follow` takes nothing in during an
  // operation, so it has to run again when that ends. The unchanged time then tells it that the
  // project wasn't read anew.
  const isBusy = state.busy !== ''
  const { data: project, dataUpdatedAt } = useProject(projectId)
  useEffect(() => {
    if (project) void files.follow(project, dataUpdatedAt)
  }, [files, project, dataUpdatedAt, isBusy])

  const boards = mountingBoards(state).map(({ placement, features }) => ({
    path: placement.path,
    pcbRevision: features.pcbRevision,
  }))
  const models = usePcbModels(projectId, boards)
  // Taken apart so that the effect depends on the single values and not on the identity of the
  // object around them.
  const { loading, error, requested, readiness, setupError } = models
  useEffect(
    () => designer.setModels({ models: models.models, loading, error, requested, readiness, setupError }),
    [designer, models.models, loading, error, requested, readiness, setupError],
  )

  // Remembers the view on mounting and whenever `active` changes, and once more when the page goes
  // away, which runs no cleanup of React.
  useEffect(() => {
    designer.remember()
    addEventListener('pagehide', designer.remember)
    return () => removeEventListener('pagehide', designer.remember)
  }, [designer, active])

  const { cadRuntime } = props
  useEffect(() => designer.update({ cadRuntime }), [designer, cadRuntime])

  // An inactive designer offers the assistant no surface.
  const surface = useMemo(() => (active ? enclosureSurface(projectId, state) : null), [active, projectId, state])
  useAssistantSurface(surface)
  return { designer, models }
}

/*
 * Gathers what the enclosure designer reports through callbacks into one React state object and
 * hands it back beside the component to render. Calls go the other way through `controllerRef`:
 * `lent` forwards board moves and undo to whatever controller is attached at that moment. Without
 * a component the hooks still run, and the result is null.
 */
import { type ComponentType, useMemo, useRef, useState } from 'react'
import type { EnclosureController, EnclosureDesignerProps, EnclosureView } from '../../enclosure/embed/designer.ts'
import type { AssemblyDesigner } from '../assembly/designer-boards.ts'
import type { MechanicalModelSource } from '../scene/model-source.ts'

/** What the enclosure designer has told of itself. */
interface Reports {
  status: string
  models: MechanicalModelSource[]
  context: string | null
  reviewCount: number
  history: { canUndo: boolean; canRedo: boolean }
  view: EnclosureView
}

const SILENT: Reports = {
  status: 'Loading enclosure…',
  models: [],
  context: null,
  reviewCount: 0,
  history: { canUndo: false, canRedo: false },
  view: { panel: 'generator', preview: 'none', busy: false, saved: false },
}

/** The enclosure designer beside the assembly; null in an application without one. */
export function useDesigner(
  Component: ComponentType<EnclosureDesignerProps> | undefined,
  onConnectionsChange: (open: boolean) => void,
) {
  const controllerRef = useRef<EnclosureController>(null)
  const [reports, setReports] = useState(SILENT)
  const { models, history } = reports
  const lent = useMemo(
    (): AssemblyDesigner => ({
      models,
      history,
      // The ref is read at the time of the call, so `lent` needn't be rebuilt when a controller
      // attaches. Until then a move does nothing.
      transformBoard: (...move) => controllerRef.current?.transformBoard(...move),
      undo: (redo) => controllerRef.current?.undo(redo),
    }),
    [models, history],
  )
  // The initializer runs once, so the callbacks keep their identity across renders, and with them
  // the `onConnectionsChange` of the first render.
  const [callbacks] = useState(() => {
    // Merges into the latest state, so several reports before one render don't overwrite each
    // other.
    const report = (change: Partial<Reports>) => setReports((before) => ({ ...before, ...change }))
    return {
      onStatusChange: (status: string) => report({ status }),
      onAssemblyModelsChange: (lentModels: MechanicalModelSource[]) => report({ models: lentModels }),
      onContextChange: (context: string | null) => report({ context }),
      onReviewCountChange: (reviewCount: number) => report({ reviewCount }),
      onHistoryChange: (steps: Reports['history']) => report({ history: steps }),
      onViewChange: (view: EnclosureView) => report({ view }),
      onConnectionsChange,
    }
  })
  return Component ? { Component, controllerRef, callbacks, lent, ...reports } : null
}

/*
 * Three effects that run as a project opens on the canvas. One picks the area a project starts in,
 * one records the visit under a key for the connected core, and one describes the planning stage
 * to the assistant. They return nothing and work through the UI store or the assistant surface, so
 * the workspace only has to call them with the current canvas.
 */
import { PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { useEffect } from 'react'
import { certain } from '../../../data/accessors/certain.ts'
import { recentProjectsKey } from '../../../data/accessors/project-threads.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { useCoreIdentity } from '../../../data/accessors/service.ts'
import { designFacts } from '../../overview/summary/overview-facts.ts'
import { useAssistantSurface } from '../../state/assistant.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { Canvas } from './use-canvas.ts'

/** A project that is opened for the first time begins with the view that shows most of it. */
export function useFirstArea({ projectId, record, sources }: Canvas): void {
  const files = certain(record)?.files
  const mode = certain(sources)?.mode
  useEffect(() => {
    // Files and mode arrive from separate queries, and the choice below needs both.
    if (!projectId || !files || !mode) return
    const { workspaceByProject, setWorkspaceArea, setBoardTab } = useUiStore.getState()
    // A project with an area on record keeps it, so a later change to its files doesn't move the
    // user.
    if (workspaceByProject[projectId]) return
    const has = (name: string) => files.some(({ path }) => path === name)
    const { boardFiles } = designFacts(files)
    // An assembly or a project with board files starts in the overview. With a schematic but no
    // PCB it starts on the schematic tab, and with no files at all in the boards area.
    if (mode === 'assembly' || boardFiles.length > 0) setWorkspaceArea('overview')
    else if (has(SCHEMATIC_PATH) && !has(PCB_PATH)) setBoardTab('schematic')
    else setWorkspaceArea('boards')
    // Has to follow the moves above, so that any step they add to the history is dropped as well.
    useUiStore.setState({ navigationHistory: [] }) // the user hasn't been anywhere else
  }, [projectId, files, mode])
}

/** Keeps the list of the projects opened last. */
export function useProjectVisit({ projectId, record }: Canvas): void {
  const { baseUrl } = useCore()
  const { data: coreId, isPending } = useCoreIdentity()
  // The ids are compared so that a record of another project can't count as a visit to this one.
  // Waiting for the core's identity avoids a key that is built before it is known.
  const visited = certain(record)?.id === projectId && !isPending
  useEffect(() => {
    if (visited) useUiStore.getState().recordProjectVisit(recentProjectsKey(coreId, baseUrl), projectId)
  }, [visited, coreId, baseUrl, projectId])
}

/**
 * Bounds the text handed to the agent: of 25 saved sketches, the first 20 are listed.
 */
const SKETCHES_TOLD = 20

/** Tells the agent what there is before there is a board, so that it takes no sketch for one. */
export function usePlanningContext(canvas: Canvas): void {
  const { projectId, isDraft, fresh, sketchReference, sketches, conversationOnly } = canvas
  // A saved reference is enough to count as planning, even if the project is neither a draft nor
  // fresh. Otherwise null is passed below and no surface is described.
  const isPlanning = isDraft || fresh || sketchReference !== null
  const showsSketch = sketchReference !== null && !conversationOnly
  const label = isDraft
    ? `Idea draft / ${showsSketch ? 'Sketch' : 'Conversation'}`
    : sketchReference
      ? 'Project sketch'
      : 'Project idea'
  useAssistantSurface(
    projectId && isPlanning
      ? {
          projectId,
          priority: 5,
          label,
          details: JSON.stringify({
            stage: 'Planning before a native board exists',
            savedReference: sketchReference,
            savedSketches: sketches.slice(0, SKETCHES_TOLD),
            instruction:
              'Use the actual saved references and project notes. A planning sketch is not a native schematic, PCB, checked circuit or generated board.',
          }),
        }
      : null,
  )
}

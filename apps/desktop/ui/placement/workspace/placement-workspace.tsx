/*
 * Ties one controller to one saved board and puts the screen and the assistant's view of the draft
 * on top of it. The outer component picks the key, and the inner one creates the controller, opens
 * it and hands it the project once that is loaded.
 */
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { type PlacementCore, usePlacementCore } from '../../../data/accessors/placement.ts'
import { useProject } from '../../../data/accessors/projects.ts'
import { useAssistantSurface } from '../../state/assistant.ts'
import { guardDrafts } from '../drafts/kept-drafts.ts'
import { type PlacementSource, placementSourceKey } from '../drafts/placement-source.ts'
import { loadPlacementExamples } from '../library/placement-examples.ts'
import { PlacementScreen } from '../screen/placement-screen.tsx'
import type { PlacementController } from './controller.ts'
import { createPlacementController } from './create-controller.ts'
import { placementJob } from './placement-jobs.ts'
import { placementSurface } from './surface.ts'

interface Props {
  baseline: PlacementSource
  canvas: boolean
}

/** The editor for one revision of a saved board. The next revision gets an editor of its own. */
export function PlacementWorkspace(props: Props) {
  const core = usePlacementCore()
  // Another core address or board source changes the key, which unmounts the old editor and runs
  // its cleanup before a new one opens.
  return <OpenWorkspace key={placementSourceKey(core.baseUrl, props.baseline)} core={core} {...props} />
}

function OpenWorkspace({ core, baseline, canvas }: Props & { core: PlacementCore }) {
  // The initializer runs once per mount, so rendering again keeps the controller and the draft it
  // holds.
  const [controller] = useState(() =>
    createPlacementController({ core, baseline, canvas, run: placementJob, examples: loadPlacementExamples }),
  )
  // What open() returns is the effect's cleanup and runs on unmount.
  useEffect(() => {
    guardDrafts()
    return controller.open()
  }, [controller])

  const { data: project } = useProject(baseline.projectId)
  useEffect(() => {
    if (project) controller.setProject(project)
  }, [controller, project])

  return (
    <>
      <DraftSurface controller={controller} />
      <PlacementScreen workspace={controller} />
    </>
  )
}

/**
 * Subscribes to the whole view in a component of its own that draws nothing, so a change of state
 * doesn't render the screen's parent again.
 */
function DraftSurface({ controller }: { controller: PlacementController }) {
  useAssistantSurface(placementSurface(controller, useStore(controller.view)))
  return null
}

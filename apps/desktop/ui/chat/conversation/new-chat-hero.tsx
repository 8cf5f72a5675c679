/*
 * Fills an empty chat with a logo, a heading, a description and, outside the start view and idea
 * projects, two buttons that open the sketch view for drawing or uploading. The active project
 * from the UI store and its manifest settle which case applies. invitation turns that case into
 * words, while the component itself decides on the buttons and the hint about saving.
 */
import { useProject } from '../../../data/accessors/projects.ts'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { CircuitLogo } from '../../kit/pictures.tsx'
import { useUiStore } from '../../state/ui-store.ts'

/** What a chat shows before its first message. */
export function NewChatHero({ start }: { start: boolean }) {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  const { data: project } = useProject(projectId)
  const setSketchOpen = useUiStore((ui) => ui.setSketchOpen)
  // Only undefined means that there is no draft, so an empty one still makes the project an idea.
  // Without a loaded project this is false.
  const isIdea = project?.manifest.ideaDraft !== undefined
  // inProject goes by the id and not by the loaded data, so an idea project reads like an ordinary
  // one until its manifest arrives.
  const { heading, description } = invitation({ start, isIdea, inProject: projectId !== null })
  return (
    <div
      className={cn(
        'flex min-h-0 flex-col items-center justify-center-safe gap-1.5 overflow-y-auto p-6 text-center',
        !start && 'flex-1',
      )}
    >
      <CircuitLogo className="text-accent [@media(height<=720px)]:hidden" />
      <p className="text-sm text-muted">Your PCB workspace</p>
      <h2 className={start ? 'text-2xl' : 'text-xl'}>{heading}</h2>
      <p className="max-w-96 text-pretty text-muted">{description}</p>
      {!start && !isIdea && (
        <div role="group" aria-label="Start from a sketch" className="mt-3 flex flex-wrap justify-center gap-2">
          <Button size="sm" onClick={() => setSketchOpen(true, 'draw')}>
            Draw a sketch
          </Button>
          <Button size="sm" onClick={() => setSketchOpen(true, 'upload')}>
            Upload an image
          </Button>
        </div>
      )}
      {!start && !projectId && <p className="zq-hint mt-1">Saving a sketch creates a project automatically.</p>}
    </div>
  )
}

function invitation({ start, isIdea, inProject }: { start: boolean; isIdea: boolean; inProject: boolean }) {
  if (start) {
    return {
      heading: 'What would you like to make?',
      description: 'Start with an idea, a sketch, or an existing design.',
    }
  }
  // Has to come before inProject: an idea belongs to an open project too, and its own words would
  // never be reached otherwise.
  if (isIdea) {
    return {
      heading: 'Explore your idea',
      description: 'Discuss your plan or ask to build it. We’ll create a project before generating engineering files.',
    }
  }
  if (inProject) {
    return {
      heading: 'What would you like to work on?',
      description: 'Ask about this project, describe a change, or attach a reference.',
    }
  }
  return {
    heading: 'How can I help with your board?',
    description: 'Describe your circuit, ask a question or attach a sketch.',
  }
}

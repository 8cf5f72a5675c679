/*
 * Shows one saved sketch as a picture that can be selected, with a toolbar while it is selected
 * and a caption that offers the others. `SketchStartReference` holds all the state: the user's
 * choice and a newly attached sketch both end up in `chosen`, and the last one wins. The toolbar
 * acts on the message and the UI store, and the caption only reports a choice back.
 */
import { useRef, useState } from 'react'
import { useProject } from '../../data/accessors/projects.ts'
import { Button } from '../kit/button.tsx'
import { cn } from '../kit/cn.ts'
import { Select } from '../kit/fields/field.tsx'
import { basename } from '../kit/file-kinds.ts'
import { Icon } from '../kit/icon.tsx'
import { Tooltip } from '../kit/popups/tooltip.tsx'
import { ProjectImage } from '../widgets/project-image.tsx'
import { attachPicture } from '../chat/composer/attach-picture.ts'
import { editableSketchPaths } from '../projects/sketches/sketch-files.ts'
import { isActiveProject } from '../state/navigation.ts'
import { useUiStore } from '../state/ui-store.ts'

interface Props {
  projectId: string
  /** The project's saved sketches, newest first; never empty. */
  paths: string[]
  /** The one to show first. */
  preferred: string
  /** Whether the list is being fetched, or couldn't be. */
  checking: boolean
  /**
   * Wins over `checking` in the caption when both are true.
   */
  failed: boolean
  /** Whether a conversation is beside it, and whether the assistant covers the right side. */
  conversation: boolean
  /**
   * In windows up to 780 pixels wide the reference fades and takes no clicks while this is true.
   * In wider ones it only moves aside, and only if there is a conversation as well.
   */
  assistantOpen: boolean
  /** The newest sketch among the attachments of the message being written. */
  attached?: string | null
}

/** A saved sketch in the place where the board will be. Mount it afresh for each project. */
export function SketchStartReference(props: Props) {
  const { projectId, paths, preferred, conversation, assistantOpen, attached } = props
  // False while the project is still loading. It only affects the space below, and only beside a
  // conversation.
  const isDraft = useProject(projectId).data?.manifest.ideaDraft !== undefined
  const image = useRef<HTMLButtonElement>(null)
  // `preferred` is read at mount only. A choice made in one project would otherwise live on in the
  // next, hence the fresh mount.
  const [chosen, setChosen] = useState(preferred)
  // A path instead of a flag: if an attachment puts another sketch on show, the two no longer
  // match and the tools go away by themselves.
  const [selected, setSelected] = useState<string | null>(null)
  const [lastAttached, setLastAttached] = useState(attached)
  // Setting state during the render makes React start over before it draws the children, and
  // remembering `attached` first is what ends the repetition. Each change counts once: after a
  // photo has taken over, the user can pick the drawing and keep it while the photo stays
  // attached. Removing the attachment leaves the choice alone, and one that is there at mount
  // doesn't displace `preferred`.
  if (attached !== lastAttached) {
    setLastAttached(attached)
    if (attached) setChosen(attached)
  }

  // A chosen sketch may be missing from the list, for instance when it was attached before the
  // list was fetched again. `preferred` fills in until it appears, since `chosen` is kept.
  const shown = paths.includes(chosen) ? chosen : preferred
  const isSelected = selected === shown
  const deselect = () => {
    setSelected(null)
    // The toolbar goes away together with the button that may have the focus. A frame later it is
    // gone and the picture can take over; by then the component may be unmounted too, hence the
    // `?.`.
    requestAnimationFrame(() => image.current?.focus())
  }
  return (
    <section
      aria-label="Saved design reference"
      data-testid="sketch-reference"
      className={cn(
        'absolute inset-0 flex flex-col items-center justify-center gap-3 px-6 pt-20',
        conversation ? (isDraft ? 'pb-28' : 'pb-[42px]') : 'pb-[280px] max-[1050.01px]:pb-[270px]',
        assistantOpen && 'max-[780.01px]:pointer-events-none max-[780.01px]:opacity-25',
        conversation && assistantOpen && 'pr-[408px] max-[780.01px]:pr-6',
      )}
      onKeyDown={(event) => {
        // Without a selection, Escape is left to whoever listens further out.
        if (event.key !== 'Escape' || !isSelected) return
        event.stopPropagation()
        deselect()
      }}
    >
      {isSelected ? (
        <SketchTools projectId={projectId} path={shown} onDeselect={deselect} />
      ) : (
        <p className="zq-hint">Select your sketch to see its tools</p>
      )}
      <button
        ref={image}
        type="button"
        aria-label="Select saved sketch to show tools"
        aria-pressed={isSelected}
        className="flex min-h-0 justify-center rounded-lg outline-offset-4 aria-pressed:outline-2 aria-pressed:outline-accent/60"
        onClick={() => setSelected(isSelected ? null : shown)}
      >
        <ProjectImage
          projectId={projectId}
          path={shown}
          alt="Saved project sketch reference"
          className="max-h-full max-w-full object-contain"
        />
      </button>
      <Caption
        {...props}
        shown={shown}
        onChoose={(path) => {
          setChosen(path)
          // Otherwise choosing B and then A again would bring back the tools of A without a click
          // on it.
          setSelected(null)
        }}
      />
    </section>
  )
}

function SketchTools({ projectId, path, onDeselect }: { projectId: string; path: string; onDeselect: () => void }) {
  // An empty result means that the file can't be drawn on, as with a photo. The sketch pad is then
  // opened with null in place of a path.
  const isDrawing = editableSketchPaths([{ path }]).length > 0
  // Asked at the click and not at the render, because the tools change the shared UI store and the
  // user may have gone to another project meanwhile.
  const tool = (label: string, run: () => void) => (
    <Button variant="ghost" size="sm" onClick={() => isActiveProject(projectId) && run()}>
      {label}
    </Button>
  )
  return (
    <div role="toolbar" aria-label="Sketch actions" className="zq-float zq-toolbar">
      <span className="flex items-center gap-1.5 px-2 text-sm font-medium max-[1050.01px]:hidden">
        <Icon name="image" size={16} aria-hidden />
        Sketch
      </span>
      {tool('Use in message', () => attachPicture(projectId, path))}
      {tool(isDrawing ? 'Open drawing copy' : 'Sketch tools', () =>
        useUiStore.getState().setSketchOpen(true, 'draw', isDrawing ? path : null),
      )}
      {tool('View file', () => {
        useUiStore.getState().openProjectFile(path)
        // The assistant would otherwise go on covering the right side.
        useUiStore.getState().setAssistantOpen(false)
      })}
      {tool('Deselect', onDeselect)}
    </div>
  )
}

type CaptionProps = Pick<Props, 'paths' | 'checking' | 'failed'> & { shown: string; onChoose: (path: string) => void }

/**
 * Options carry the full path but show only the file name, so sketches of the same name in
 * different folders look alike yet stay distinct. A single sketch gets no picker, just its name
 * with the path as a tooltip.
 */
function Caption({ paths, checking, failed, shown, onChoose }: CaptionProps) {
  const state = checking ? 'Checking saved references…' : 'Saved reference · No PCB yet'
  return (
    <div className="flex max-w-full flex-col items-center gap-1 text-sm">
      {paths.length > 1 ? (
        <label className="flex max-w-full items-center gap-2">
          Reference
          <Select
            aria-label="Choose project sketch reference"
            className="h-8 min-w-0 text-sm"
            value={shown}
            onChange={(event) => onChoose(event.target.value)}
          >
            {paths.map((path) => (
              <option key={path} value={path}>
                {basename(path)}
              </option>
            ))}
          </Select>
        </label>
      ) : (
        <Tooltip text={shown} className="block max-w-full truncate">
          {basename(shown)}
        </Tooltip>
      )}
      <span role="status" className="zq-hint">
        {failed ? 'Saved references could not be refreshed' : state}
      </span>
    </div>
  )
}

import { attachPicture } from '../../chat/composer/attach-picture.ts'
import { Button } from '../../kit/button.tsx'
import { Select } from '../../kit/fields/field.tsx'
import { basename } from '../../kit/file-kinds.ts'
import { Toolbar } from '../../kit/bars/toolbar.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ProjectImage } from '../../widgets/project-image.tsx'

interface Props {
  projectId: string
  /** The sketch that is shown. */
  reference: string
  references: readonly string[]
  /** Whether the sketch pad can go on with it. */
  isEditable: boolean
  selected: boolean
  onToggle: () => void
  onChoose: (path: string) => void
}

/** A saved sketch, as long as there is no design. */
export function ReferenceCard(props: Props) {
  const { projectId, reference, references, isEditable, selected, onToggle, onChoose } = props
  const { openProjectFile, setSketchOpen } = useUiStore.getState()
  return (
    <figure className="flex h-full min-h-72 flex-col items-center gap-3">
      <div className="relative min-h-0 w-full max-w-4xl flex-1">
        <button
          type="button"
          data-main-card
          aria-pressed={selected}
          aria-label="Select saved reference to show tools"
          className="zq-card grid size-full place-items-center p-4"
          onClick={onToggle}
        >
          <ProjectImage
            projectId={projectId}
            path={reference}
            alt="Saved project reference"
            className="max-h-full max-w-full object-contain"
          />
        </button>
        {selected && (
          <Toolbar
            label="Reference actions"
            groups={[]}
            className="zq-float absolute top-3 left-1/2 -translate-x-1/2 whitespace-nowrap"
          >
            <b className="px-2">Reference</b>
            <Button variant="primary" size="sm" onClick={() => attachPicture(projectId, reference)}>
              Use in conversation
            </Button>
            <Button variant="ghost" size="sm" onClick={() => openProjectFile(reference)}>
              Open file
            </Button>
          </Toolbar>
        )}
      </div>
      <figcaption className="flex flex-wrap items-center justify-center gap-x-3 gap-y-2 text-sm text-muted">
        <b className="text-fg">Design reference</b>
        <span>Saved image · No saved PCB</span>
        {references.length > 1 ? (
          <label className="flex items-center gap-2">
            Reference
            <Select
              size="sm"
              aria-label="Saved project reference"
              value={reference}
              onChange={({ target }) => onChoose(target.value)}
            >
              {references.map((path) => (
                <option key={path} value={path}>
                  {basename(path)}
                </option>
              ))}
            </Select>
          </label>
        ) : (
          <span className="zq-ref">{basename(reference)}</span>
        )}
        <Button size="sm" onClick={() => setSketchOpen(true, 'draw', isEditable ? reference : undefined)}>
          {isEditable ? 'Open drawing copy' : 'Draw or open a sketch'}
        </Button>
      </figcaption>
    </figure>
  )
}

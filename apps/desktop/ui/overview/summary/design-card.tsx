/*
 * Shows the project's main picture as a card that can be selected, with a caption on which sources
 * exist. A click reports to the parent, which owns the selection; once selected, the card gets a
 * floating toolbar for opening the design, asking the assistant or going to another view. A double
 * click opens the design directly. Moves between views go through the UI store, and both the card
 * and its toolbar use the same function to open.
 */
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Icon } from '../../kit/icon.tsx'
import { Toolbar } from '../../kit/bars/toolbar.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { askAboutSurface } from '../../state/assistant.ts'
import { BOARD_SCREENS } from '../../state/board-views.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { BoardTab } from '../../state/view-facts.ts'
import type { DesignFacts } from './overview-facts.ts'
import type { useOverviewImage } from './overview-image.ts'

interface Props {
  projectId: string
  /** The project's. */
  name: string
  design: DesignFacts
  /**
   * Tied to the hook's result, so a change there shows up here as a type error.
   */
  image: ReturnType<typeof useOverviewImage>
  /** How far the picture can be trusted. */
  status: string | undefined
  /** What a question is about. */
  surface: { projectId: string; label: string; details: string }
  selected: boolean
  /**
   * Called on each click, and so twice before a double click opens the design.
   */
  onToggle: () => void
}

/** The project's board, or its schematic while there is no board. Selected, it shows its tools. */
export function DesignCard({ projectId, name, design, image, status, surface, selected, onToggle }: Props) {
  const { hasPcb, hasSchematic, view, label } = design
  const { setBoardTab } = useUiStore.getState()
  // With neither a PCB nor a schematic there is no view to open, so the project's files are shown
  // instead.
  const target: BoardTab = hasPcb || hasSchematic ? view : 'files'
  const open = () => setBoardTab(target)
  // Renamed with a capital letter because JSX takes a lower-case name for an HTML element. It may
  // be absent and is tested before it is rendered.
  const { importedBoard: ImportedBoard } = BOARD_SCREENS
  return (
    <figure className="flex h-full min-h-72 flex-col items-center gap-3">
      <div className="relative min-h-0 w-full max-w-4xl flex-1">
        <button
          type="button"
          data-main-card
          aria-pressed={selected}
          aria-label={`Select ${label.toLowerCase()} to show tools`}
          className="zq-card zq-thumb aspect-auto size-full"
          onClick={onToggle}
          onDoubleClick={open}
        >
          {image.url ? (
            <img
              src={image.url}
              alt={`${name} ${image.candidate?.kind === 'top' ? 'saved top render' : 'saved board preview'}`}
              draggable={false}
              className={cn('p-6', image.candidate?.kind === 'schematic' && 'bg-(--zq-paper)')}
              onError={image.onError}
            />
          ) : (
            <span className="flex flex-col items-center gap-3">
              <Icon name={view} width={40} height={40} aria-hidden />
              {image.loading
                ? 'Loading preview…'
                : `Open the ${view === 'pcb' ? 'PCB to render its preview' : 'schematic to create its preview'}`}
            </span>
          )}
        </button>
        {selected && <Tools {...{ design, surface, open }} />}
      </div>
      <figcaption className="flex flex-wrap items-center justify-center gap-x-3 text-sm text-muted">
        <b className="text-fg">{label}</b>
        {ImportedBoard && <ImportedBoard projectId={projectId} />}
        {status && <span role="status">{status}</span>}
        <span>{hasSchematic ? 'Schematic available' : 'No schematic source'}</span>
        {!hasPcb && <span>No saved PCB</span>}
      </figcaption>
    </figure>
  )
}

/**
 * Placed beside the card's button and not inside it, as HTML allows no button within a button.
 * Clicks on the tools therefore don't reach the card's onToggle.
 */
function Tools({ design, surface, open }: Pick<Props, 'design' | 'surface'> & { open: () => void }) {
  const { hasPcb, hasSchematic, view, label } = design
  const { setBoardTab, setWorkspaceArea } = useUiStore.getState()
  // The menu offers the view that the card isn't set to, whether or not the project has a file for
  // it: with a schematic view this is the PCB, otherwise the schematic.
  const other = view === 'schematic' ? 'pcb' : 'schematic'
  // A plain function and not a component, so the menu receives the buttons themselves as its
  // children, like the one for the enclosure, which leads to a workspace area and not to a tab.
  const entry = (tab: BoardTab, text: string) => (
    <button type="button" onClick={() => setBoardTab(tab)}>
      {text}
    </button>
  )
  return (
    <Toolbar
      label="Board actions"
      groups={[]}
      className="zq-float absolute top-3 left-1/2 -translate-x-1/2 whitespace-nowrap"
    >
      <b className="px-2">{label}</b>
      <Button variant="primary" size="sm" onClick={open}>
        {hasPcb ? 'Open board' : hasSchematic ? 'Open schematic' : 'Open project files'}
      </Button>
      <Button
        variant="ghost"
        size="sm"
        onClick={() =>
          askAboutSurface(
            surface,
            'Review this design’s available saved schematic and PCB sources. Explain its purpose and any changes that need attention before proposing edits.',
          )
        }
      >
        <Icon name="sparkles" width={16} height={16} aria-hidden />
        Ask
      </Button>
      <WorkspaceMenu
        align="end"
        ariaLabel="More board actions"
        label={<Icon name="more" width={16} height={16} aria-hidden />}
      >
        {entry(other, other === 'pcb' ? 'PCB' : 'Schematic')}
        {entry('3d', '3D model')}
        <button type="button" onClick={() => setWorkspaceArea('mechanical')}>
          Enclosure
        </button>
        {entry('drc', 'Checks')}
      </WorkspaceMenu>
    </Toolbar>
  )
}

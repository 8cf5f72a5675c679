import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { type Ref, useImperativeHandle, useRef, useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/tooltip.tsx'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { BOARD_VIEWS } from '../../state/board-views.ts'
import { useProjectExitGuard } from '../../state/navigation.ts'
import type { PartToolsHandle } from '../positioning/chosen-place.ts'
import { NativePartTarget, type TargetHandle } from '../positioning/native-part-target.tsx'
import { usePartEditing } from '../positioning/part-editing.ts'
import { EditOutcome, PartEditor } from '../positioning/part-editor.tsx'
import { partSurface, unfinishedEdit } from '../positioning/part-surface.ts'
import { openPlacementDraft } from '../positioning/placement-entry.ts'
import { ToolsPopover } from '../positioning/tools-popover.tsx'
import { type DrawingBox, type Point, svgPointToPercent } from '../viewer/svg-geometry.ts'

interface Props {
  ref?: Ref<PartToolsHandle>
  projectId: string
  /** A member board of an assembly. */
  board?: BoardSourceSelection | undefined
  /** The chosen place, in the board's millimetres. */
  point: Point
  box: DrawingBox | null
  /** Whether the drawing shows the saved board, in its own millimetres. */
  canPosition: boolean
  /** The place is in the lower half of the drawing. */
  openAbove: boolean
  /** Takes the chosen place along with the part that was moved. */
  onMoved: (point: Point) => void
  onMutationBusyChange: (busy: boolean) => void
  /** Off while the drawing isn't on show. */
  visible?: boolean
}

/** Shows and moves the parts of the saved board near a place of its drawing. They stand in the place's own tool bar. */
export function NativePartTools(props: Props) {
  const { projectId, board, point, box, canPosition, openAbove, onMoved, onMutationBusyChange, visible = true } = props
  const [mode, setMode] = useState<'parts' | 'outline'>('parts')
  const [isOpen, setOpen] = useState(false)
  const openers = { parts: useRef<HTMLButtonElement>(null), outline: useRef<HTMLButtonElement>(null) }
  const target = useRef<TargetHandle>(null)
  const [host, setHost] = useState<HTMLElement | null>(null)
  const [isHeld, setHeld] = useState(false)
  /** Where a part was let go, and the chosen place from which it came. */
  const [drop, setDrop] = useState<{ at: Point; from: Point } | null>(null)
  const isLooking = isOpen && mode === 'parts'
  const editing = usePartEditing({ projectId, board, point, isLooking, canPosition, onMoved, onMutationBusyChange })
  const { part, position, busy, isProposal } = editing

  const surface = partSurface({ projectId, board, point, editor: isOpen ? mode : 'location', editing })
  useAssistantSurface(visible ? surface : null)
  useProjectExitGuard(projectId, unfinishedEdit(editing))

  const show = (wanted: typeof mode) => {
    setOpen(true)
    setMode(wanted)
    setHost(openers[wanted].current?.closest<HTMLElement>('.zq-svg-host') ?? null)
  }
  const toggle = (wanted: typeof mode) => (isOpen && mode === wanted ? setOpen(false) : show(wanted))
  useImperativeHandle(props.ref, () => ({
    remind() {
      if (busy) return
      show('parts')
      editing.remind()
    },
  }))
  const close = (reason: string) => {
    if (reason === 'escape' && target.current?.cancelDrag()) return
    if (editing.isApplying) requestAnimationFrame(() => openers[mode].current?.focus())
    else setOpen(false)
  }
  const ask = () => {
    if (!part) return
    askAboutSurface(
      surface,
      `Explain ${part.ref}, its connections and its purpose in this board. Check the saved source before proposing changes.`,
    )
    setOpen(false)
  }
  const isOpenIn = (wanted: typeof mode) => isOpen && mode === wanted
  const canDrag =
    editing.canEdit && !editing.isSourceChanged && ((editing.canPosition && !editing.near.isError) || isHeld)
  const showsTarget = visible && isLooking && canDrag && part && position && host && box
  return (
    <>
      <Tooltip
        text={
          editing.canPosition
            ? 'Inspect and position native PCB parts'
            : 'Waiting for the preview to match the saved PCB before positioning parts'
        }
      >
        <Button
          ref={openers.parts}
          variant="ghost"
          size="sm"
          aria-haspopup="dialog"
          aria-expanded={isOpenIn('parts')}
          disabled={busy || (!editing.canPosition && !isOpen)}
          onClick={() => toggle('parts')}
        >
          <Icon name="pcb" width={16} height={16} aria-hidden />
          {part?.ref ?? 'Parts'}
          <Icon name="chevronDown" width={14} height={14} aria-hidden />
        </Button>
      </Tooltip>
      {BOARD_VIEWS.placement && (
        <Tooltip text="Preview a resize in a separate placement draft">
          <Button
            ref={openers.outline}
            variant="ghost"
            size="sm"
            aria-haspopup="dialog"
            aria-expanded={isOpenIn('outline')}
            disabled={busy}
            onClick={() => toggle('outline')}
          >
            Board size
          </Button>
        </Tooltip>
      )}
      {isOpen && (
        <ToolsPopover
          {...{ mode, openAbove, busy, visible }}
          marker={box && svgPointToPercent(box, isProposal && drop?.from === point ? drop.at : point)}
          openerRef={openers[mode]}
          isOwn={(node) =>
            target.current?.element?.contains(node) === true ||
            // The way to the part's new place may lead over other parts of the drawing.
            (isProposal && host?.closest('.zq-svg-viewer')?.contains(node) === true)
          }
          title={mode === 'outline' ? 'Board size' : part ? nameOf(part) : 'Components near this point'}
          subject={`${mode}/${part?.ref}`}
          onClose={close}
          footer={editing.hasNews && <EditOutcome {...{ projectId, board, editing }} />}
        >
          {mode === 'parts' ? (
            <PartEditor {...{ projectId, board, point, editing }} onAsk={ask} />
          ) : (
            <>
              <p className="zq-hint">
                Resize in a separate placement draft, review the new outline and export an unrouted copy. Your saved PCB
                stays unchanged.
              </p>
              <Button
                variant="primary"
                size="sm"
                disabled={busy || isProposal}
                onClick={() => openPlacementDraft({ projectId, tool: 'resize', sourceId: board?.sourceId })}
              >
                Open resize draft
              </Button>
              {isProposal && <p className="zq-hint">Apply or discard your saved-PCB position preview first.</p>}
            </>
          )}
        </ToolsPopover>
      )}
      {showsTarget && (
        <NativePartTarget
          ref={target}
          {...{ host, box }}
          point={position}
          reference={part.ref}
          changed={position.x !== part.x || position.y !== part.y}
          onMove={({ x, y }) => editing.write({ x: String(x), y: String(y) })}
          onDrop={(at) => setDrop({ at, from: point })}
          onHold={setHeld}
        />
      )}
    </>
  )
}

const nameOf = ({ ref, value }: { ref: string; value: string }) => (value ? `${ref} · ${value}` : ref)

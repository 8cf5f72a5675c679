/*
 * Puts two buttons in the tool bar of a chosen place, one for nearby parts and one for the board
 * size, and opens a shared popover for whichever is active. The state lives in `editing`: `tools`
 * says which popover is open, and a proposal there changes what may be closed, clicked or started.
 * Part moves are handed to `PartEditor`, while a resize leaves for a separate placement draft and
 * is held back as long as a position preview is pending. The selected part is also offered to the
 * assistant, which `ask` uses for its question.
 */
import { useRef } from 'react'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import type { PartEditing } from '../positioning/part-editing.ts'
import { EditOutcome, PartEditor } from '../positioning/part-editor.tsx'
import { partSurface } from '../positioning/part-surface.ts'
import { openPlacementDraft } from '../positioning/placement-entry.ts'
import { ToolsPopover } from '../positioning/tools-popover.tsx'
import { type DrawingBox, svgPointToPercent } from '../viewer/svg-geometry.ts'

interface Props {
  editing: PartEditing
  box: DrawingBox | null
  /** The place is in the lower half of the drawing. */
  openAbove: boolean
  /** Off while the drawing isn't on show. */
  visible?: boolean
}

/** Shows and moves the parts of the saved board near the chosen place of its drawing. They stand in the place's own tool bar. */
export function NativePartTools({ editing, box, openAbove, visible = true }: Props) {
  // `place` is the chosen point and `droppedAt` where a dragged part was let go. During a proposal
  // the popover is anchored to the latter if there is one.
  const { edit, projectId, board, place, tools, part, busy, isProposal, canPosition, droppedAt } = editing
  // Keyed by the values of `tools`, so `openers[tools]` is the button that belongs to the open
  // popover. Both refs are created on each render, as hooks require.
  const openers = { parts: useRef<HTMLButtonElement>(null), outline: useRef<HTMLButtonElement>(null) }
  const surface = partSurface(editing)
  // A drawing that isn't on show passes null, so it doesn't offer its part to the assistant.
  useAssistantSurface(visible ? surface : null)

  // The button of the open popover closes it, the other one switches: with "parts" open, "parts"
  // gives null and "outline" gives "outline".
  const toggle = (wanted: 'parts' | 'outline') => edit.showTools(tools === wanted ? null : wanted)
  const close = (reason: string) => {
    // Escape first takes back a drag, and if there was one the popover stays open for a second
    // Escape. The reason is tested first, so closing in another way leaves the drag alone.
    if (!tools || (reason === 'escape' && edit.takeBackDrag())) return
    // While a position is being applied `tools` isn't cleared, so the popover stays to show the
    // outcome; the focus is sent to its button in the next frame.
    if (editing.isApplying) requestAnimationFrame(() => openers[tools].current?.focus())
    else edit.showTools(null)
  }
  const ask = () => {
    if (!part) return
    askAboutSurface(
      surface,
      `Explain ${part.ref}, its connections and its purpose in this board. Check the saved source before proposing changes.`,
    )
    // Closes directly instead of through `close`, so neither a drag nor a running apply is
    // considered here.
    edit.showTools(null)
  }
  /** What is worked with: the popover stays beside it. */
  const subject = isProposal && droppedAt ? droppedAt : place
  return (
    <>
      <Tooltip
        text={
          canPosition
            ? 'Inspect and position native PCB parts'
            : 'Waiting for the preview to match the saved PCB before positioning parts'
        }
      >
        <Button
          ref={openers.parts}
          variant="ghost"
          size="sm"
          aria-haspopup="dialog"
          aria-expanded={tools === 'parts'}
          disabled={busy || (!canPosition && !tools)}
          onClick={() => toggle('parts')}
        >
          <Icon name="pcb" width={16} height={16} aria-hidden />
          {part?.ref ?? 'Parts'}
          <Icon name="chevronDown" width={14} height={14} aria-hidden />
        </Button>
      </Tooltip>
      <Tooltip text="Preview a resize in a separate placement draft">
        <Button
          ref={openers.outline}
          variant="ghost"
          size="sm"
          aria-haspopup="dialog"
          aria-expanded={tools === 'outline'}
          disabled={busy}
          onClick={() => toggle('outline')}
        >
          Board size
        </Button>
      </Tooltip>
      {tools && (
        <ToolsPopover
          {...{ mode: tools, openAbove, busy, visible }}
          hasProposal={isProposal}
          marker={box && subject && svgPointToPercent(box, subject)}
          openerRef={openers[tools]}
          isOwn={(node) =>
            // The way to the part's new place may lead over other parts of the drawing.
            (node instanceof Element && node.closest('[data-part-target]') !== null) ||
            (isProposal && openers[tools].current?.closest('.zq-svg-viewer')?.contains(node) === true)
          }
          title={tools === 'outline' ? 'Board size' : part ? nameOf(part) : 'Components near this point'}
          subject={`${tools}/${part?.ref}`}
          onClose={close}
          footer={editing.hasNews && <EditOutcome editing={editing} />}
        >
          {tools === 'parts' ? (
            <PartEditor editing={editing} onAsk={ask} />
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
    </>
  )
}

/**
 * A part without a value is named by its reference alone: "C1" with "100n" gives "C1 · 100n", with
 * no value just "C1".
 */
const nameOf = ({ ref, value }: { ref: string; value: string }) => (value ? `${ref} · ${value}` : ref)

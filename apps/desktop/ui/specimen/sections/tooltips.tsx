/*
 * Renders the specimen section for tooltips: on an icon button, on a button with a shortcut, on a
 * disabled button and on a path cut to fit.
 */
import { Button, IconButton } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { Section } from '../section.tsx'

/**
 * Serves as both the visible text and the tooltip, so the end that truncation hides can still be
 * read.
 */
const PATH = 'boards/controller/revision-4/controller-main.kicad_pcb'

export default function Tooltips() {
  return (
    <Section
      title="Tooltips"
      note="What a word doesn't say. They come for the pointer and for the keyboard, and tell why a control is off."
    >
      <div className="flex gap-2">
        <IconButton title="Zoom in">
          <Icon name="plus" aria-hidden />
        </IconButton>
        <Tooltip text="Undo: move R1" keys="Ctrl + Z">
          <Button>Undo</Button>
        </Tooltip>
        <Tooltip text="Save a schematic before running ERC">
          <Button disabled>Run ERC</Button>
        </Tooltip>
      </div>
      <Tooltip cut text={PATH} className="zq-ref block max-w-60 truncate">
        {PATH}
      </Tooltip>
    </Section>
  )
}

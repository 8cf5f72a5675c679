/*
 * Draws the button that starts a Finish it run, either directly in the composer or inside an
 * "Assistant tools" menu. Whether it can be pressed and what pressing does come from the run
 * object of finish-it-run.ts; only the menu's open state is kept here.
 */
import { useRef, useState } from 'react'
import { AnchoredMenu } from '../../kit/popups/anchored-menu.tsx'
import { Button, IconButton } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import type { FinishItRun } from './finish-it-run.ts'

interface Props {
  run: FinishItRun
  /** Puts the button into a menu: a new piece of work seldom begins with it. */
  inMenu: boolean
}

export function FinishItButton({ run, inMenu }: Props) {
  // Used only with inMenu, but hooks have to run in the same order on every render, so it stands
  // before the early return. That lets inMenu change while the component is mounted.
  const [isOpen, setOpen] = useState(false)
  const anchorRef = useRef<HTMLSpanElement>(null)
  // Built once for both places, so that label, disabled state and action can't drift apart. Only
  // the role and the layout depend on inMenu.
  const button = (
    <Tooltip
      className={cn(inMenu && 'flex')}
      text={
        run.isFinished
          ? 'Board already finished. Make changes to enable Finish it again.'
          : 'Finish schematic, place, route and verify without step-by-step prompts'
      }
    >
      <Button
        size="sm"
        variant="ghost"
        role={inMenu ? 'menuitem' : undefined}
        className={cn('px-2', inMenu ? 'w-full justify-start' : 'text-muted')}
        data-testid="finish-it"
        aria-label="Finish it"
        disabled={!run.canBegin}
        onClick={() => {
          // Closes the menu before the run starts; outside a menu it is closed already and this
          // changes nothing.
          setOpen(false)
          // The promise can be dropped because begin catches a failed start and reports it as the
          // composer's error.
          void run.begin()
        }}
      >
        <Icon name="play" width={16} height={16} aria-hidden />
        <span className="zq-composer-label">Finish it</span>
      </Button>
    </Tooltip>
  )
  if (!inMenu) return button
  return (
    <span ref={anchorRef}>
      <IconButton
        title="Assistant tools"
        className="size-8 text-muted"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <Icon name="more" width={16} height={16} aria-hidden />
      </IconButton>
      {isOpen && (
        <AnchoredMenu
          anchorRef={anchorRef}
          label="Assistant tools"
          className="w-[260px]"
          align="start"
          reserve={12}
          maxHeight={300}
          onClose={() => setOpen(false)}
        >
          <p className="zq-menu-caption">Automation</p>
          {button}
          <p className="zq-menu-caption">Finish schematic, placement, routing and checks with the agent.</p>
        </AnchoredMenu>
      )}
    </span>
  )
}

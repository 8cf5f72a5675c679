/*
 * Lets the user choose the colors of printed artwork and reports each choice through callbacks, as
 * the values belong to the parent. The mode decides what appears: monotone offers the solder masks
 * and an ink preview, while multicolor shows a fixed white mask, the recoloring controls and an
 * optional printed background.
 */
import { COLOR_SILKSCREEN_HELP_URL } from '@orvenix/common/addresses'
import type { CSSProperties, ReactNode } from 'react'
import { Disclosure } from '../../kit/disclosure.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Segment } from '../../kit/fields/segment.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { BOARD_COLORS, BOARD_FINISH, type BoardColor, type ColorMode } from '@orvenix/model/artwork/options'
import { HexColor } from './hex-color.tsx'
import { Swatches } from './swatches.tsx'

/**
 * `satisfies` checks the ids against ColorMode but keeps their literal types. A misspelt mode
 * fails to compile; one that is missing from the list does not.
 */
const MODES = [
  { id: 'monotone', label: 'Monotone' },
  { id: 'multicolor', label: 'Multicolor' },
] as const satisfies { id: ColorMode; label: string }[]

/**
 * `name` holds the id itself, and onChoose casts it back to BoardColor. A display text in its
 * place would still compile and pass on a wrong value. For `green` the label is `green solder
 * mask`.
 */
const MASKS = BOARD_COLORS.map((id) => ({ id, name: id, label: `${id} solder mask`, color: BOARD_FINISH[id].mask }))

interface Props {
  mode: ColorMode
  onMode: (mode: ColorMode) => void
  /**
   * Ignored while the mode is multicolor, but not overwritten, so going back to monotone shows the
   * earlier choice again.
   */
  mask: BoardColor
  onMask: (mask: BoardColor) => void
  /**
   * Null means that no background is printed and the board's own color shows.
   */
  background: string | null
  onBackground: (color: string | null) => void
  /**
   * Unlike the background this is never null, and so its field gets no `onClear`.
   */
  ink: string
  onInk: (color: string) => void
  /** How a print in several colours changes those of the image. */
  recolorControls: ReactNode
}

/** In which colours the artwork is printed, and on which. */
export function ArtColorControls(props: Props) {
  const { mode, onMode, mask, onMask, background, onBackground, ink, onInk, recolorControls } = props
  // The mode is asked twice, because the heading of the mask block stays in both modes while its
  // content and the fields below change. A switch unmounts the fields of the other mode; what the
  // parent holds survives that.
  return (
    <>
      <div className="zq-labelled">
        <span className="zq-label">Artwork colors</span>
        <Segment label="Artwork color mode" options={MODES} value={mode} onChange={onMode} />
      </div>
      <div className="zq-labelled">
        <span className="zq-label">Physical board · solder mask</span>
        {mode === 'multicolor' ? (
          <FixedMask />
        ) : (
          <>
            <Swatches
              label="Physical solder mask color"
              swatches={MASKS}
              value={mask}
              onChoose={({ name }) => onMask(name as BoardColor)}
            />
            <span className="zq-hint">{mask} · approximate JLCPCB finish</span>
          </>
        )}
      </div>
      {mode === 'multicolor' ? (
        <>
          {recolorControls}
          <HexColor
            label="Printed background"
            value={background}
            onChange={onBackground}
            onClear={() => onBackground(null)}
          />
          <ColorProduction />
        </>
      ) : (
        <div className="grid gap-2">
          <HexColor label="Monotone ink preview" value={ink} onChange={onInk} />
          <p className="zq-hint">Select ink and mask colors when ordering. Gerber contains geometry only.</p>
        </div>
      )}
    </>
  )
}

/**
 * Takes the white finish directly instead of the current mask, which may hold another color from
 * monotone. The icon repeats the tooltip's text as its label, so the reason can be read without
 * hovering.
 */
const FixedMask = () => (
  <div className="flex items-center gap-2">
    <i className="zq-swatch size-5 rounded-2xl" style={{ '--swatch': BOARD_FINISH.white.mask } as CSSProperties} />
    <span>White</span>
    <span className="zq-hint min-w-0 flex-1">Required for JLCPCB multicolor</span>
    <Tooltip text="Fixed by manufacturing process">
      <Icon
        name="lock"
        width={14}
        height={14}
        role="img"
        aria-label="Fixed by manufacturing process"
        className="text-muted"
      />
    </Tooltip>
  </div>
)

/**
 * Plain help for steps that take place outside the editor. `noreferrer` keeps the opened page from
 * getting a referrer or a handle to this window.
 */
const ColorProduction = () => (
  <div className="grid gap-2">
    <p className="zq-hint">Color export is an SVG reference.</p>
    <Disclosure label="Manufacturing & export" variant="compact" className="zq-hint">
      <p>
        JLCPCB multicolor uses white physical solder mask. A printed background changes its visible color. Switch to
        Monotone to choose another physical mask color.
      </p>
      <p>
        Generate the final color-production files in EasyEDA Pro and check feature sizes and pad clearances before
        ordering.
      </p>
    </Disclosure>
    <a href={COLOR_SILKSCREEN_HELP_URL} target="_blank" rel="noreferrer" className="text-sm text-accent underline">
      JLCPCB process guide ↗
    </a>
  </div>
)

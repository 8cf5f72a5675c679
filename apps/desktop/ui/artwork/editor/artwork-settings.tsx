/*
 * Renders the form that turns the source image into board artwork: placement, colours, style,
 * board size and layers. A control shows a value from the workspace's view and reports changes
 * through set, or through a workspace method, and the new state comes back as its next value. A
 * single fieldset surrounds the form, so one flag turns off the fields inside it together. Some
 * controls are there only for one colour mode or one style.
 */
import { useRef } from 'react'
import { useStore } from 'zustand'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { Field, FieldGroup, Select } from '../../kit/fields/field.tsx'
import { Segment } from '../../kit/fields/segment.tsx'
import { Slider } from '../../kit/fields/slider.tsx'
import { useKeptFocus } from '../../kit/focus/use-kept-focus.ts'
import { ART_LAYERS, type ArtLayer, type ImageCrop, type OutlineKind } from '@orvenix/model/artwork/options'
import type { ArtworkWorkspace } from '../workspace/artwork-workspace.ts'
import { STYLE_HELP, STYLES } from './art-styles.ts'
import { BoardDimensions } from './board-dimensions.tsx'
import { ArtColorControls } from './art-color-controls.tsx'
import { ArtPlacementControls } from './art-placement-controls.tsx'
import { ArtRecolorControls } from './art-recolor-controls.tsx'

/**
 * The Record type makes the compiler ask for a label for each kind of crop. The order of the keys
 * is the order on the screen, as Choice lists the entries as they stand.
 */
const CROPS: Record<ImageCrop, string> = {
  none: 'None — full image',
  circle: 'Circle',
  rounded: 'Rounded rectangle',
}
/**
 * Shares the ids 'rounded' and 'circle' with CROPS, but these shape the board's edge and not the
 * image, so the two settings can differ.
 */
const OUTLINES: Record<OutlineKind, string> = {
  rectangle: 'Rectangle',
  rounded: 'Rounded rectangle',
  circle: 'Circle',
}
/**
 * Gives only the texts. Which layers are offered, and in what order, comes from ART_LAYERS in
 * Advanced.
 */
const LAYERS: Record<ArtLayer, string> = {
  silk: 'Silkscreen',
  mask: 'Solder mask openings',
  copper: 'Copper',
}

interface Props {
  workspace: ArtworkWorkspace
}

/** How the image becomes artwork. */
export function ArtworkSettings({ workspace }: Props) {
  const state = useStore(workspace.view)
  const { set } = workspace
  const { colorMode, invert, recolor } = state
  const boxRef = useRef<HTMLFieldSetElement>(null)
  // A restore that has failed locks the settings as well, so the draft on the screen cannot be
  // changed here before the saved artwork has been tried again.
  const isOff = state.busy || state.loading || state.restoreFailed
  // Disabling the fieldset can take the focus from the control in use, so the hook gets both the
  // box and the flag that turns it off.
  useKeptFocus(boxRef, isOff)
  return (
    <fieldset ref={boxRef} disabled={isOff} className="grid min-w-0 gap-4">
      {state.project.sketches.length > 0 && <OtherSketch workspace={workspace} />}
      <PositionAndSize workspace={workspace} />
      <ArtColorControls
        mode={colorMode}
        onMode={workspace.chooseColorMode}
        mask={state.color}
        onMask={workspace.chooseColor}
        background={state.printedBackground}
        onBackground={(printedBackground) => set({ printedBackground })}
        ink={state.inkColor}
        onInk={(inkColor) => set({ inkColor })}
        recolorControls={
          <ArtRecolorControls image={state.gray} value={recolor} onChange={(next) => set({ recolor: next })} />
        }
      />
      {colorMode === 'monotone' && (
        <div className="zq-labelled">
          <span className="zq-label">Art style</span>
          <Segment label="Art style" options={STYLES} value={state.style} onChange={(style) => set({ style })} />
          <span className="zq-hint">{STYLE_HELP[state.style]}</span>
        </div>
      )}
      <BoardSettings workspace={workspace} />
      <CheckLine label="Invert light and dark" checked={invert} onChange={(next) => set({ invert: next })} />
      <Advanced workspace={workspace} />
    </fieldset>
  )
}

/**
 * Acts at once instead of holding a choice: the select is controlled with an empty value, so it
 * falls back to its disabled prompt after each pick and the same sketch can be picked again. The
 * options have no value of their own, so the browser reports their text, and changing that text
 * would change what onSketch receives.
 */
function OtherSketch({ workspace }: Props) {
  const sketches = useStore(workspace.view, ({ project }) => project.sketches)
  return (
    <Disclosure label="Use another project sketch">
      <Field label="Existing sketch">
        <Select
          size="sm"
          className="w-full"
          value="" // what was chosen is the image above
          onChange={(event) => void workspace.onSketch(event.currentTarget.value)}
        >
          <option value="" disabled>
            Use a project sketch…
          </option>
          {sketches.map((path) => (
            <option key={path}>{path}</option>
          ))}
        </Select>
      </Field>
    </Disclosure>
  )
}

function PositionAndSize({ workspace }: Props) {
  // Two placements are at work here. The controls show resolvedPlacement and are left out while
  // there is none, but changes are written to placement. Reset therefore writes null to placement
  // and sets no numbers itself.
  const { crop, resolvedPlacement, lockProportions, widthMm, heightMm } = useStore(workspace.view)
  const { set } = workspace
  return (
    <Disclosure label="Position and size" lazy>
      <Choice label="Image crop" labels={CROPS} value={crop} onChange={workspace.chooseCrop} />
      {resolvedPlacement && (
        <ArtPlacementControls
          crop={crop}
          value={resolvedPlacement}
          onChange={(placement) => set({ placement })}
          lock={lockProportions}
          onLock={(lock) => set({ lockProportions: lock })}
          onFit={workspace.fitToBoard}
          onReset={() => set({ placement: null })}
          widthMm={widthMm}
          heightMm={heightMm}
        />
      )}
    </Disclosure>
  )
}

function BoardSettings({ workspace }: Props) {
  // Shape and size go through chooseOutline and resizeBoard, not through set, because a new size
  // also has to move and scale the artwork. For a circle BoardDimensions asks for one length and
  // reports it twice, so a diameter of 60 arrives as 60 and 60.
  const { outline, widthMm, heightMm } = useStore(workspace.view)
  return (
    <Disclosure label="Board settings">
      <Choice label="Board shape" labels={OUTLINES} value={outline} onChange={workspace.chooseOutline} />
      <BoardDimensions
        widthMm={widthMm}
        heightMm={heightMm}
        circular={outline === 'circle'}
        onChange={workspace.resizeBoard}
      />
      <p className="zq-hint">Changing board size scales and repositions the artwork to keep it visible.</p>
      <p className="zq-hint">Board shape changes the physical PCB edge, independently of the image crop.</p>
    </Disclosure>
  )
}

function Advanced({ workspace }: Props) {
  const { colorMode, layers, style, threshold } = useStore(workspace.view)
  // Silk is offered in either colour mode, the other layers only in monotone. This filter only
  // hides a choice: a layer that is no longer offered is not taken out of layers here.
  const offered = ART_LAYERS.filter((layer) => layer === 'silk' || colorMode === 'monotone')
  // The threshold slider depends on the style alone, whatever the colour mode. toFixed(2) hides
  // the tails of floating-point steps, so 0.1 + 0.05 reads 0.15 and not 0.15000000000000002.
  return (
    <Disclosure label="Advanced">
      <FieldGroup label="Artwork layer">
        {offered.map((layer) => (
          <CheckLine
            key={layer}
            label={LAYERS[layer]}
            checked={layers.includes(layer)}
            onChange={() => workspace.toggleLayer(layer)}
          />
        ))}
        <p className="zq-hint">Silkscreen is the default. Other layers change how the artwork is fabricated.</p>
      </FieldGroup>
      {style === 'poster' && (
        <Slider
          label="Threshold"
          min={0.1}
          max={0.9}
          step={0.05}
          value={threshold}
          valueText={threshold.toFixed(2)}
          onChange={(next) => workspace.set({ threshold: next })}
        />
      )}
    </Disclosure>
  )
}

interface ChoiceProps<Id extends string> {
  label: string
  labels: Record<Id, string>
  value: Id
  onChange: (id: Id) => void
}

/**
 * Generic over the ids, so that labels, value and onChange have to agree on one union. The cast is
 * sound only because the options are made from the keys of labels; an option added by hand would
 * get past the type check.
 */
const Choice = <Id extends string>({ label, labels, value, onChange }: ChoiceProps<Id>) => (
  <Field label={label}>
    <Select size="sm" className="w-full" value={value} onChange={(event) => onChange(event.currentTarget.value as Id)}>
      {Object.entries<string>(labels).map(([id, text]) => (
        <option key={id} value={id}>
          {text}
        </option>
      ))}
    </Select>
  </Field>
)
